import { expect, test } from "vitest";
import { createHasher } from "./hashing";
import { createLimiter } from "./limiter";
import { createWaits } from "./waits";

const home = (part: number) => `2001:db8:1:${part.toString(16)}00::/56`;

test.each([
  ["another network", "all homes of a /48", (turn: number) => home(turn)],
  ["the same address", "one account", () => "198.51.100.7"],
])("somebody at %s is served while %s fills the queue", async (_, _from, addressOf) => {
  const limits = { hashesWaiting: 40 };
  const hasher = createHasher(4, createLimiter({ limits, limitsOff: null }));
  const waits = createWaits();
  const flood = Promise.allSettled(
    Array.from({ length: 250 }, (_, turn) =>
      hasher.hash({ address: addressOf(turn), account: "eve", waits }, "secret"),
    ),
  );
  const others = ["ada", "ben", "cleo"].map((account) =>
    hasher.hash({ address: "198.51.100.7", account, waits }, "secret"),
  );
  await expect(Promise.all(others)).resolves.toHaveLength(3);
  expect((await flood).map(({ status }) => status)).toContain("rejected");
});
