/*
 * Checks that a backlog is decrypted in order whatever becomes of the worker, since the page takes
 * over each time. Fake timers let the worker's silence pass at once.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createBrowserCiphers } from "./ciphers";

const KEY = "5a".repeat(32);

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ["is refused", { isRefused: true, starts: false }],
  ["never starts", { isRefused: false, starts: false }],
  ["dies with a lot in its hands", { isRefused: false, starts: true }],
])("a backlog opens though the worker %s", async (_, { isRefused, starts }) => {
  vi.useFakeTimers();
  class Failing {
    onmessage?: () => void;
    postMessage = vi.fn();
    terminate = vi.fn();
    constructor() {
      if (isRefused) throw new DOMException("Refused", "SecurityError");
      // Waits for a timer because `onmessage` is assigned after the constructor has returned.
      if (starts) setTimeout(() => this.onmessage?.());
    }
  }
  vi.stubGlobal("Worker", Failing);
  const ciphers = createBrowserCiphers();
  // 30 texts are above the 20 from which a worker is tried.
  const texts = Array.from({ length: 30 }, (_, index) => `text ${index}`);
  const sealed = await Promise.all(
    texts.map(async (text) => (await ciphers.encryptText(KEY, text)).data),
  );

  // The names fit the worker that dies: it isn't ready in the first round, keeps silent in the
  // second and is dropped, and its successor isn't ready in the third.
  for (const _ of ["starts the worker", "goes to it", "goes to none"]) {
    const opened = ciphers.decryptTexts(KEY, sealed);
    await vi.runAllTimersAsync();
    expect(await opened).toEqual(texts);
  }
});
