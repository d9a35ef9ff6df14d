/*
 * Fills a single lane with failing tasks that note their key: eve's first runs at once, and then
 * the two keys take turns.
 */
import { expect, test } from "vitest";
import { createFairQueue } from "./fairQueue";

test("a newcomer doesn't wait for a crowd, and a task that fails frees its lane", async () => {
  const queue = createFairQueue(1);
  const served: string[] = [];
  await Promise.allSettled(
    ["eve", "eve", "eve", "eve", "ada"].map((key) =>
      queue.run([key], () => Promise.reject(served.push(key))),
    ),
  );
  expect(served).toEqual(["eve", "eve", "ada", "eve", "eve"]);
});
