/*
 * Lets a stubbed `Worker` go silent under a write, which must reject with the error of its cause,
 * and checks that the next write succeeds through a new one.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createFileWriter, type WriterReport } from "./fileWriter";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ["whose script never comes", "the line's fault", []],
  ["that the phone has ended", "not the line's fault", ["started", "alive"]],
] as const)(
  "a writer %s, which is %s, holds up no write for good, and the next one starts another",
  async (_, fault, signs) => {
    vi.useFakeTimers();
    let isDead = true;
    class Writer {
      onmessage?: (event: { data: WriterReport }) => void;
      terminate = vi.fn();
      postMessage() {
        // With no report at all the start deadline ends the write; once "started" has cleared it,
        // the silence timer does.
        for (const data of isDead ? signs : (["started", "written"] as const)) {
          setTimeout(() => this.onmessage?.({ data }));
        }
      }
    }
    vi.stubGlobal("Worker", Writer);
    const writer = createFileWriter();
    const write = async () => writer.write({ path: "/documents/photo.jpg", content: new Blob() });
    const name = fault === "the line's fault" ? "UnreachableError" : "ExpectedError";
    // Expected before the clock runs: the write rejects while the timers run, and nobody would be
    // catching it yet.
    const failing = expect(write()).rejects.toMatchObject({ name });
    await vi.runAllTimersAsync();
    await failing;
    isDead = false;
    await Promise.all([write(), vi.runAllTimersAsync()]);
  },
);
