import { afterEach, expect, test, vi } from "vitest";
import { createFileWriter, type WriterReport } from "./fileWriter";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a writer whose script never comes holds up no write for good, and the next one starts another", async () => {
  vi.useFakeTimers();
  let isLineDead = true;
  class Writer {
    onmessage?: (event: { data: WriterReport }) => void;
    terminate = vi.fn();
    postMessage() {
      if (isLineDead) return;
      for (const data of ["started", "written"] as const) {
        setTimeout(() => this.onmessage?.({ data }));
      }
    }
  }
  vi.stubGlobal("Worker", Writer);
  const writer = createFileWriter();
  const write = async () => writer.write({ path: "/documents/photo.jpg", content: new Blob() });
  const failing = expect(write()).rejects.toThrow("couldn't be loaded");
  await vi.runAllTimersAsync();
  await failing;
  isLineDead = false;
  await Promise.all([write(), vi.runAllTimersAsync()]);
});
