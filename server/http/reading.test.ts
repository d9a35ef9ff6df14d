/*
 * Drives the turns and the splitting of a stream without a network: readers are plain objects, and
 * the line is a bare `Duplex`. Reads run in `setImmediate` rounds, so a test sees nothing until it
 * has let one pass. The last test collects the turns itself and decides when each is used.
 */
import { Duplex } from "node:stream";
import { setImmediate as nextRound } from "node:timers/promises";
import { eventually } from "@testing/raw/adaAndBob";
import { expect, test, vi } from "vitest";
import { createReadingTurns, passInPieces } from "./reading";

/**
 * Nobody wakes this wait, so it blocks the thread for the full time, as a slow read would.
 */
const work = (ms: number) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
const readerIn = (network: string, line = "") => ({ network, path: () => [line], cut: vi.fn() });

test("many lines that bring much at once leave time for all else, and turns to other networks", async () => {
  const take = createReadingTurns(expect.unreachable);
  const read: string[] = [];
  for (let line = 0; line < 20; line++) {
    take(readerIn("crowd", String(line)), () => {
      work(6);
      // An odd count queues the line again, which keeps enough waiting to reach the 41 reads
      // below. Each takes 6 ms, longer than a turn of 1 ms, so the crowd gets one read per turn.
      return read.push("crowd") % 2 === 1;
    });
  }
  take(readerIn("elsewhere"), () => read.push("elsewhere") === 0);
  let rounds = 0;
  for (; read.length < 41; rounds++) await nextRound();
  expect(read.indexOf("elsewhere")).toBeLessThan(3);
  expect(rounds).toBeGreaterThanOrEqual(20);
});

test("what throws as it is read cuts its own line, and the others are still read", async () => {
  const report = vi.fn();
  const take = createReadingTurns(report);
  const [broken, other] = [readerIn("a"), readerIn("b")];
  const isRead = vi.fn(() => false);
  // `unreachable` throws on purpose here. The turn catches it, so the test goes on.
  take(broken, () => expect.unreachable("a broken frame"));
  take(other, isRead);
  await eventually(() => isRead.mock.calls.length).toBe(1);
  expect(broken.cut).toHaveBeenCalledOnce();
  expect(other.cut).not.toHaveBeenCalled();
  expect(report).toHaveBeenCalledOnce();
});

test("a large piece passes in small ones, whole and in order, with nothing more asked for meanwhile", async () => {
  const asked = vi.fn();
  const line = new Duplex({ read: asked });
  const turns: (() => boolean)[] = [];
  passInPieces(line, (readSome) => turns.push(readSome));
  const pieces: Buffer[] = [];
  let hasEnded = false;
  line.on("data", (piece: Buffer) => pieces.push(piece)).on("end", () => (hasEnded = true));
  // Lets the first `_read` pass, which flowing sets off, so that only later ones count.
  await nextRound();
  asked.mockClear();
  const [first, second] = [Buffer.alloc(50_000, "ab"), Buffer.alloc(15_001, "cde")];
  expect(line.push(first)).toBe(false);
  line.push(second);
  line.push(null);
  await nextRound();
  expect([asked.mock.calls.length, pieces.length, turns.length]).toEqual([0, 0, 1]);
  // 65,001 bytes in pieces of 2048 take 32 calls, the last with 1513 bytes. The limit below leaves
  // room for two pieces joined, 4096.
  while (turns[0]?.()) await nextRound();
  await eventually(() => hasEnded).toBe(true);
  expect(Buffer.concat(pieces).equals(Buffer.concat([first, second]))).toBe(true);
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThan(5000);
});
