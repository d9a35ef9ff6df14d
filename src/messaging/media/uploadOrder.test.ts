/*
 * Starts uploads whose work ends only when the test says so, and reads from `going` which of them
 * `inTurn` has let begin.
 */
import { expect, test } from "vitest";
import { MEGABYTE } from "@/core/helpers/files";
import { inTurn } from "./uploadOrder";

test("a file waits for no larger ones that never end, and one that is ended holds up nobody", async () => {
  const going = new Map<string, () => void>();
  const ended = new AbortController();
  const { signal } = new AbortController();
  const upload = (name: string, size: number, end = signal) =>
    inTurn(size, end, async () => {
      await new Promise<void>((finish) => going.set(name, finish));
      going.delete(name);
    });
  // Names stand in the order of beginning, so the newest comes last.
  const isGoing = (...names: string[]) => expect.poll(() => [...going.keys()]).toEqual(names);

  const video = (name: string, end = signal) => upload(name, 50 * MEGABYTE, end);
  const videos = [video("first"), video("second", ended.signal), video("third")];
  const photos = ["photo", "another"].map((name) => upload(name, 2 * MEGABYTE));
  const notes = ["note", "reply"].map((name) => upload(name, MEGABYTE / 10));
  // The first video and the photo fill both places from 1 MB up, and the note takes the third of
  // all.
  await isGoing("first", "photo", "note");
  ended.abort(new Error("Erased"));
  await expect(videos[1]).rejects.toThrow("Erased");

  going.get("note")?.();
  await isGoing("first", "photo", "reply");
  going.get("photo")?.();
  await isGoing("first", "reply", "another");
  going.get("first")?.();
  // Only the end of the first video frees the single place from 10 MB up.
  await isGoing("reply", "another", "third");
  for (const finish of going.values()) finish();
  await Promise.all([...notes, ...photos, ...videos.toSpliced(1, 1)]);
});
