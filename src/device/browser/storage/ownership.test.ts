import { setTimeout as delay } from "node:timers/promises";
import { onTestFinished, test, vi } from "vitest";
import { holdLock } from "./ownership";

const ANSWER_MS = 60;

/** Nobody has any of them, and the browser says so late, as on an overloaded phone. */
const locks = {
  query: () => delay(ANSWER_MS),
  async request(_name: string, { signal }: LockOptions, work: () => unknown) {
    await delay(ANSWER_MS);
    signal?.throwIfAborted();
    return work();
  },
};

test("a browser that answers late isn't taken for another tab", async () => {
  vi.stubGlobal("navigator", { locks });
  onTestFinished(() => void vi.unstubAllGlobals());
  await holdLock("lock", ANSWER_MS / 3);
});
