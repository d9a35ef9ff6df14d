/*
 * Checks that cropping a square and compressing a video take turns in separate queues, by watching
 * which requests reach a fake worker.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { Files } from "../../types";
import { createVideos } from "./videos";

test("a video note doesn't wait for a long video that is being compressed", async () => {
  const begun: { square?: number }[] = [];
  // It never answers, so the compression holds its turn until the test ends.
  class Worker {
    postMessage(request: { square?: number }) {
      begun.push(request);
    }
  }
  vi.stubGlobal("Worker", Worker);
  onTestFinished(() => void vi.unstubAllGlobals());
  const files: Partial<Files> = { read: async () => new Blob() };
  const videos = createVideos(files as Files);

  void videos.compressVideo("/long.mp4", "/smaller.mp4", { maxSize: 1280, bitrate: 3_000_000 });
  await expect.poll(() => begun).toHaveLength(1);
  void videos.cropToSquare(new Blob(), 720);
  await expect.poll(() => begun.at(-1)?.square).toBe(720);
});
