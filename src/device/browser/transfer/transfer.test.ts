/*
 * Hands a decryption and a download to a fake worker that starts but never answers, and runs fake
 * timers until each job rejects as stalled.
 */
import { afterEach, expect, test, vi } from "vitest";
import { isTransferError } from "../../transfer/types";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each(["decryptFile", "downloadFile"] as const)(
  "%s whose worker falls silent is given up, so that its message can be opened again",
  async (work) => {
    vi.useFakeTimers();
    const terminate = vi.fn();
    class Hanging {
      onmessage?: (event: object) => void;
      postMessage = vi.fn();
      terminate = terminate;
      constructor() {
        // Deferred, since onmessage is set only after construction. "started" clears the 30-second
        // start deadline, so the 60-second silence timer has to end the job.
        setTimeout(() => this.onmessage?.({ data: "started" }));
      }
    }
    vi.stubGlobal("Worker", Hanging);
    const { browserTransfers } = await import(".");
    const sealed = { content: new Blob(["sealed"]), key: "", salt: "" };
    const job = { ...sealed, url: "http://phone.localhost/sealed", to: "/documents/photo.jpg" };
    // The catch is attached before the timers run, so the rejection never goes unhandled.
    const failing = browserTransfers[work](job, {
      signal: new AbortController().signal,
      onProgress() {},
    }).catch((error: unknown) => isTransferError(error, "stalled"));
    await vi.runAllTimersAsync();
    expect(await failing).toBe(true);
    expect(terminate).toHaveBeenCalled();
  },
);
