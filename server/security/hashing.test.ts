import { expect, test } from "vitest";
import { createHasher } from "./hashing";
import { createLimiter } from "./limiter";

test("a few addresses that fill the queue don't keep another one out", async () => {
  const hasher = createHasher(4, createLimiter({ limits: { hashesWaiting: 12 }, limitsOff: null }));
  const flood = Promise.allSettled(
    Array.from({ length: 60 }, (_, turn) => hasher.hash(`flooder ${turn % 3}`, "secret")),
  );
  await expect(hasher.hash("ada", "secret")).resolves.toMatch(/^scrypt/);
  expect((await flood).map(({ status }) => status)).toContain("rejected");
});
