import { expect, test } from "vitest";
import { MEGABYTE } from "@/core/helpers/files";
import { inTurn } from "./uploadOrder";

test("small files pass the large ones that wait, and one that is ended holds up nobody", async () => {
  const going = new Map<string, () => void>();
  const ended = new AbortController();
  const { signal } = new AbortController();
  const upload = (name: string, size: number, end = signal) =>
    inTurn(size, end, async () => {
      await new Promise<void>((finish) => going.set(name, finish));
      going.delete(name);
    });
  const isGoing = (...names: string[]) => expect.poll(() => [...going.keys()]).toEqual(names);

  const videos = ["first", "second", "third", "fourth"].map((name) =>
    upload(name, 50 * MEGABYTE, name === "third" ? ended.signal : signal),
  );
  const notes = ["note", "reply"].map((name) => upload(name, MEGABYTE / 10));
  await isGoing("first", "second", "note");
  ended.abort(new Error("Erased"));
  await expect(videos[2]).rejects.toThrow("Erased");

  going.get("note")?.();
  await isGoing("first", "second", "reply");
  going.get("first")?.();
  await isGoing("second", "reply", "fourth");
  for (const finish of going.values()) finish();
  await Promise.all([...notes, ...videos.toSpliced(2, 1)]);
});
