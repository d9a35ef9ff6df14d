/*
 * Checks with a shifted clock that small needs keep a low rank, and with fixed ranks how turns are
 * shared out.
 */
import { setTimeout as delay } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { SECOND } from "../time";
import { createRanks } from "./ranks";

test("whoever needs little, but all day, never stands with those who never stop", async () => {
  const now = performance.now.bind(performance);
  let later = 0;
  vi.spyOn(performance, "now").mockImplementation(() => now() + later);
  const ranks = createRanks();
  const seen = new Set<number>();
  for (let times = 0; times < 64; times++) {
    ranks.add("home", 1);
    seen.add(ranks.rankOf("home"));
    later += 25 * SECOND;
    // The cache reads the clock once a millisecond.
    await delay(2);
  }
  // At 0, 25 and 50 seconds the count is 1, 2 and 3, so the rank is 0, 1 and 1; at 75 it starts
  // anew. If each `add` renewed the minute, 64 would make rank 6.
  expect([...seen]).toEqual([0, 1]);
  for (let times = 0; times < 64; times++) ranks.add("crowd", 1);
  expect(ranks.rankOf("crowd")).toBeGreaterThan(5);
});

test("a school that signs up has its turns, though a hundred who need less never stop", () => {
  const ranks = createRanks();
  const crowd = Array.from({ length: 100 }, (_, index) => `eve ${index}`);
  for (const name of crowd) ranks.add(name, 1);
  ranks.add("flood", 1000);
  ranks.add("school", 90);
  const served = Array.from({ length: 480 }, () => ranks.next([...crowd, "flood", "school"]));
  // The ranks are 0, 6 and 9. Of 480 turns 60 go round these three, 20 to each.
  expect(served.filter((name) => name === "school")).toHaveLength(20);
  expect(served.filter((name) => name === "flood")).toHaveLength(20);
});
