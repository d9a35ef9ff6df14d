import { afterEach, expect, test, vi } from "vitest";
import { isTransferError } from "../../transfer/types";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a decryption that hangs is given up, so that its message can be opened again", async () => {
  vi.useFakeTimers();
  const terminate = vi.fn();
  class Hanging {
    onmessage?: (event: object) => void;
    postMessage = vi.fn();
    terminate = terminate;
    constructor() {
      setTimeout(() => this.onmessage?.({ data: "started" }));
    }
  }
  vi.stubGlobal("Worker", Hanging);
  const { browserTransfers } = await import(".");
  const job = { content: new Blob(["sealed"]), key: "", salt: "", to: "/documents/photo.jpg" };
  const failing = browserTransfers
    .decryptFile(job, { signal: new AbortController().signal, onProgress() {} })
    .catch((error: unknown) => isTransferError(error, "stalled"));
  await vi.runAllTimersAsync();
  expect(await failing).toBe(true);
  expect(terminate).toHaveBeenCalled();
});
