import { setTimeout as delay } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { SECOND } from "../time";
import { createRanks } from "./ranks";

test("whoever needs little, but all day, never stands with those who never stop", async () => {
  const now = performance.now.bind(performance);
  let later = 0;
  vi.spyOn(performance, "now").mockImplementation(() => now() + later);
  const rankOf = createRanks();
  const ranks = new Set<string>();
  for (let times = 0; times < 64; times++) {
    ranks.add(rankOf("home", 1));
    later += 25 * SECOND;
    // The cache reads the clock once a millisecond.
    await delay(2);
  }
  expect([...ranks]).toEqual(["0", "1"]);
  for (let times = 0; times < 64; times++) rankOf("crowd", 1);
  expect(Number(rankOf("crowd", 1))).toBeGreaterThan(5);
});
