/*
 * Checks the media ledger against real file text: how lines are parsed, how notes are batched, and
 * what clearing and compacting leave. The tests share one account, hence one file and one
 * in-memory list of unwritten lines.
 */
import { expect, test, vi } from "vitest";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { getMediaUploadedUntil } from "../uncalled";
import {
  appendMediaLedger,
  clearMediaLedger,
  compactMediaLedger,
  mediaLedgerPath,
  noteInMediaLedger,
  readMediaLedger,
} from "./ledger";

const ME = "111111111";
/**
 * Without the trim, the final newline would yield an empty last entry, on which `JSON.parse`
 * throws.
 */
const lines = async () => (await device.files.readText(mediaLedgerPath(ME))).trim().split("\n");

test("the last line of a name holds, and one that can't be read costs nothing else", async () => {
  const text = '{"n":"a"}\n{"n":"b","s":"done","t":1}\nga{rbage\n{"n":"b","s":"skipped","t":2}\n';
  await device.files.write(mediaLedgerPath(ME), text);
  expect(await readMediaLedger(ME)).toEqual({
    done: new Set(["a"]),
    blocked: new Set(["b"]),
    status: new Map([
      ["a", "done"],
      ["b", "skipped"],
    ]),
    seenAt: new Map([
      ["a", 0],
      ["b", 2],
    ]),
    lineCount: 4,
  });
});

// With 25 lines a write, 60 notes append at 25 and 50; the read flushes the other 10.
test("thousands of files write their ledger a few times, and whoever reads it finds every one", async () => {
  const append = vi.spyOn(device.files, "append");
  const names = Array.from({ length: 60 }, (_, index) => `photo ${index}`);
  for (const name of names) await noteInMediaLedger(ME, name, "done");
  expect(append.mock.calls.length).toBeLessThan(5);
  expect([...(await readMediaLedger(ME)).done]).toEqual(expect.arrayContaining(names));

  // A single note stays in memory, so clearing must drop it too, or the next read would write it
  // out.
  await noteInMediaLedger(ME, "of a backup that is gone", "done");
  await clearMediaLedger(ME);
  expect((await readMediaLedger(ME)).done).toEqual(new Set());
});

test("compacting keeps what is in use or young, and loses no line that is being added", async () => {
  const now = getAccurateTime();
  // Stamped 1, these are long past the keep time, so only `items` saves "used".
  const old = ["used", "forgotten", "used"].map((n) => JSON.stringify({ n, s: "done", t: 1 }));
  const young = JSON.stringify({ n: "young", s: "orphan", t: now });
  await device.files.write(mediaLedgerPath(ME), `${[...old, young].join("\n")}\n`);

  // "late" comes last whether compaction flushes it first or it's appended after the rewrite.
  const items = [{ remoteName: "used", created: 7 }];
  await Promise.all([compactMediaLedger(ME, items), appendMediaLedger(ME, ["late"], "done")]);
  expect((await lines()).map((line) => JSON.parse(line).n)).toEqual(["used", "young", "late"]);
  expect(getMediaUploadedUntil(ME)).toBe(7);
});
