/*
 * Runs `fetchAhead` against a made-up network under a fake clock, so that minutes of waiting pass
 * at once. `openLine` replaces `fetch` and records the paths asked for. The module's memory of
 * files lasts from one test to the next, so the tests use different paths where a remembered file
 * would matter.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { fetchAhead } from "./fetchAhead";

// One clock for all: it may not go back.
beforeAll(() => void vi.useFakeTimers());
afterAll(() => void vi.useRealTimers());
beforeEach(() => {
  // A hidden element counts as a splash that is gone; while one is shown, `fetchAhead` returns
  // without fetching.
  vi.stubGlobal("document", { getElementById: () => ({ style: { display: "none" } }) });
  vi.stubGlobal("navigator", {});
});
afterEach(() => vi.unstubAllGlobals());

/** One file's bytes come every few seconds for a minute; nothing comes of those that are `dead`. */
function openLine(dead: Set<string>) {
  const fetched: string[] = [];
  vi.stubGlobal("fetch", async (path: string, { signal }: { signal: AbortSignal }) => {
    fetched.push(path);
    // A dead path settles only when the caller aborts, so without a time limit in the code under
    // test it would hang.
    if (dead.has(path)) {
      await new Promise((_, reject) =>
        signal.addEventListener("abort", () => reject(signal.reason)),
      );
    }
    let parts = 0;
    return new Response(
      new ReadableStream({
        async pull(stream) {
          await new Promise((resolve) => setTimeout(resolve, 6000));
          // Nine pulls bring a byte each and the tenth closes the stream: 10 times 6 s is a
          // minute, with no silence longer than 6 s.
          if (++parts < 10) stream.enqueue(new Uint8Array(1));
          else stream.close();
        },
      }),
    );
  });
  return fetched;
}

test("code that never comes fails in time, and the next try fetches that alone anew", async () => {
  const dead = new Set(["/dead.js"]);
  const fetched = openLine(dead);
  // The expectation is attached before the clock moves, or the rejection would come while nobody
  // handles it.
  const failing = expect(fetchAhead(["/slow.js", "/dead.js"], /stage-/)).rejects.toThrow(
    "/dead.js",
  );
  await vi.advanceTimersByTimeAsync(90_000);
  await failing;
  // The dead file is asked for twice, which is the limit of tries; the slow one needs a single
  // request.
  expect(fetched).toEqual(["/slow.js", "/dead.js", "/dead.js"]);

  dead.clear();
  await Promise.all([
    fetchAhead(["/slow.js", "/dead.js"], /stage-/),
    vi.advanceTimersByTimeAsync(90_000),
  ]);
  // Past the first three requests there is only the failed file: `/slow.js` is remembered as
  // fetched.
  expect(fetched.slice(3)).toEqual(["/dead.js"]);
});

test("what others ask for on a dead line puts off nobody's answer", async () => {
  const others = Array.from({ length: 12 }, (_, place) => `/other-${place}.js`);
  openLine(new Set(["/wanted.js", ...others]));
  let isTold = false;
  const telling = fetchAhead(["/wanted.js"], /stage-/).catch(() => {
    isTold = true;
  });
  for (const path of others) {
    fetchAhead([path], /stage-/).catch(() => {});
    await vi.advanceTimersByTimeAsync(2000);
  }
  // By now 12 steps of 2 s have passed, 24 s in all, and the wanted file must have failed despite
  // the newer requests.
  expect(isTold).toBe(true);
  await Promise.all([telling, vi.advanceTimersByTimeAsync(30_000)]);
});
