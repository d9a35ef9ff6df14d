import { afterEach, expect, test, vi } from "vitest";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { fetchInto } from "@/device/transfer/fetchInto";
import type { Sink } from "@/device/transfer/fileFormat";
import type { Following } from "@/device/transfer/types";
import { withUploadStallTimeout } from "./stall";

// A fake clock or a stubbed `fetch` left behind would leak into the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// Columns: the share reported at each second, whether the network is usable, the second of the
// end, and the seconds at which the socket connects. Only a new share counts as movement: the
// third row last gains at 10 and ends at 40, despite the repeats at 20 and 35. The fourth gains a
// little each time, up to 70, and ends at 100.
test.each<[string, Record<number, number>, boolean, number, number[]?]>([
  ["without a network", {}, false, 30],
  ["that never begins", {}, true, 900, [2]],
  ["that repeats itself", { 1: 0, 10: 0.05, 20: 0.05, 35: 0.05 }, true, 40],
  ["that creeps and then gets no answer", { 20: 0.001, 45: 0.002, 70: 1 }, true, 100],
  ["that outlives one gap and not the next", { 1: 0, 10: 0.1, 22: 0.2 }, true, 36, [13, 20, 31]],
  ["that moved just before its line was found dead", { 1: 0, 10: 0.1 }, true, 23, [16]],
])("an upload %s is ended", async (_, reports, isUsable, endsAtSecond, connections = []) => {
  vi.useFakeTimers({ now: 0 });
  for (const second of connections) {
    setTimeout(() => emitLocalEvent(EListners.socketConnectionSuccessListner), second * 1000);
  }
  // Never resolves, so nothing but an abort through `signal` can end it.
  const upload = ({ signal, onProgress }: Following) =>
    new Promise((_, reject) => {
      signal.onabort = () => reject(new Error("aborted"));
      for (const [second, share] of Object.entries(reports)) {
        setTimeout(() => onProgress(share), Number(second) * 1000);
      }
    });
  const following = { signal: new AbortController().signal, onProgress() {} };
  // The upload itself rejects with a plain error that has no `reason`; "stalled" must therefore
  // come from the wrapper. The clock starts at 0, so `Date.now()` gives the time elapsed.
  const ended = withUploadStallTimeout(upload, following, async () => isUsable).catch(
    ({ reason }) => [reason, Date.now() / 1000],
  );
  await vi.runAllTimersAsync();
  expect(await ended).toEqual(["stalled", endsAtSecond]);
});

test("an upload whose phone was asleep goes on as that wakes", async () => {
  vi.useFakeTimers({ now: 0 });
  const upload = ({ signal, onProgress }: Following) =>
    new Promise((resolve, reject) => {
      signal.onabort = () => reject(new Error("aborted"));
      onProgress(0.5);
      setTimeout(resolve, 40_000, "sent");
    });
  const following = { signal: new AbortController().signal, onProgress() {} };
  const sent = withUploadStallTimeout(upload, following, async () => true).catch(String);
  // Moves the clock ten minutes on without firing a timer, as sleep does. The upload still needs
  // its 40 seconds after that.
  vi.setSystemTime(600_000);
  await vi.runAllTimersAsync();
  expect(await sent).toBe("sent");
});

const into = (write: Sink) => ({ write, async reserve() {} });

/**
 * Arrives as a successful answer, yet its text must not end up among the pieces.
 */
const SIGN_IN_PAGE = new Response("<html>", { headers: { "Content-Type": "text/html" } });

test.each<[string, number, number, Response?]>([
  ["slept", 20_000, 0],
  ["woke on a dead line", 0, 3],
  ["met a network's sign-in page", 0, 3, SIGN_IN_PAGE],
])("a download whose phone first %s still comes", async (_, delayMs, failures, page) => {
  vi.useFakeTimers({ now: 0 });
  let tries = 0;
  const answer = (_: string, { signal }: { signal: AbortSignal }) =>
    new Promise((resolve, reject) => {
      signal.addEventListener("abort", () => reject(signal.reason));
      // A promise settles once, so on a failing try the timer below has no effect. With 3
      // failures, the fourth try gets the file.
      if (tries++ < failures) resolve(page ?? Promise.reject(new TypeError("Failed to fetch")));
      setTimeout(resolve, delayMs, new Response("file"));
    });
  vi.stubGlobal("fetch", answer);
  const following = { signal: new AbortController().signal, onProgress() {} };
  const pieces: string[] = [];
  const take = (piece: Uint8Array) => void pieces.push(new TextDecoder().decode(piece));
  // Success gives undefined; a failure becomes its text, which the comparison below then shows.
  const fetched = fetchInto({ url: "https://files.test/a" }, into(take), following).catch(String);
  vi.setSystemTime(600_000);
  await vi.runAllTimersAsync();
  expect([await fetched, pieces]).toEqual([undefined, ["file"]]);
});

test("a download that can't go on where it stopped outlasts a gap in the line", async () => {
  vi.useFakeTimers({ now: 0 });
  // One stream serves every call, and a `Response` can't be built on a stream already in use. So
  // both pieces have to come over the first connection, across 20 silent seconds.
  const body = new ReadableStream({
    start(stream) {
      stream.enqueue(new TextEncoder().encode("back"));
      setTimeout(() => {
        stream.enqueue(new TextEncoder().encode("up"));
        stream.close();
      }, 20_000);
    },
  });
  vi.stubGlobal("fetch", async () => new Response(body));
  const following = { signal: new AbortController().signal, onProgress() {} };
  const pieces: string[] = [];
  const take = (piece: Uint8Array) => void pieces.push(new TextDecoder().decode(piece));
  const fetched = fetchInto({ url: "https://files.test/a" }, into(take), following).catch(String);
  await vi.runAllTimersAsync();
  expect([await fetched, pieces]).toEqual([undefined, ["back", "up"]]);
});
