/*
 * Floods a hasher with more requests than it serves at once and checks who gets a turn and who is
 * refused. Floods are started without being awaited, so they queue up before the newcomers ask,
 * and low costs keep the real scrypt work short. Where callers never stop, loops ask again once
 * served: `served` measures how many turns pass while a newcomer waits, and `isOver` ends the
 * loops.
 */
import { expect, test, vi } from "vitest";
import { MINUTE, SECOND } from "../time";
import { createHasher } from "./hashing";
import { createLimiter } from "./limiter";
import { createWaits } from "./waits";

/**
 * A /56 block within one /48, for parts up to 255: 249 gives `2001:db8:1:f900::/56`.
 */
const home = (part: number) => `2001:db8:1:${part.toString(16)}00::/56`;

test.each([
  ["another network", "all homes of a /48", (turn: number) => home(turn)],
  ["the same address", "one account", () => "198.51.100.7"],
])("somebody at %s is served while %s fills the queue", async (_, _from, addressOf) => {
  const limits = { hashesWaiting: 40 };
  const hasher = createHasher(4, createLimiter({ limits, limitsOff: null }));
  const waits = createWaits();
  // `allSettled` takes in the refusals, which would otherwise go unhandled while the others are
  // awaited.
  const flood = Promise.allSettled(
    Array.from({ length: 250 }, (_, turn) =>
      hasher.hash({ address: addressOf(turn), account: "eve", waits }, "secret"),
    ),
  );
  const others = ["ada", "ben", "cleo"].map((account) =>
    hasher.hash({ address: "198.51.100.7", account, waits }, "secret"),
  );
  await expect(Promise.all(others)).resolves.toHaveLength(3);
  // Without a refusal the queue was never full, and the check above would prove nothing.
  expect((await flood).map(({ status }) => status)).toContain("rejected");
});

test("of hundreds who sign up at once, as many are served as may wait", async () => {
  const limits = { hashesWaiting: 40 };
  const hasher = createHasher(4, createLimiter({ limits, limitsOff: null }));
  const signUps = Array.from({ length: 250 }, (_, index) =>
    hasher.hashTogether(
      { address: `198.51.100.${index}`, account: "", waits: createWaits() },
      { pin: "1234", reversedPin: "4321", password: "secret" },
    ),
  );
  const served = (await Promise.allSettled(signUps)).filter(({ status }) => status === "fulfilled");
  // Those already being hashed don't wait, so more than 40 may be served.
  expect(served.length).toBeGreaterThanOrEqual(40);
});

test("whoever signs in now waits for none of the hundred networks that never stop", async () => {
  const hasher = createHasher(10, createLimiter({ limits: {}, limitsOff: null }));
  const waits = createWaits();
  let served = 0;
  let isOver = false;
  const crowd = Array.from({ length: 100 }, async (_, index) => {
    while (!isOver) {
      await hasher.hash({ address: `198.51.100.${index}`, account: "eve", waits }, "secret");
      served += 1;
    }
  });
  // By now each has had about three hashes, while a newcomer's first gives him rank log2(1) = 0.
  await expect.poll(() => served).toBeGreaterThan(300);
  const before = served;
  await hasher.hash({ address: "203.0.113.7", account: "ada", waits }, "secret");
  expect(served - before).toBeLessThan(30);
  isOver = true;
  await Promise.all(crowd);
});

test("where too much waits, it isn't the many who ask once that lose their turns", async () => {
  const limits = { hashesWaiting: 40 };
  const hasher = createHasher(4, createLimiter({ limits, limitsOff: null }));
  const ask = (address: string) =>
    hasher.hash({ address, account: "", waits: createWaits() }, "secret");
  const flood = Promise.allSettled(Array.from({ length: 20 }, () => ask("198.51.100.1")));
  // Of 55 requests three can be under way, so 52 wait and 12 must go: all from the first 20,
  // though these came earlier.
  const others = Array.from({ length: 35 }, (_, index) => ask(`203.0.113.${index}`));
  await expect(Promise.all(others)).resolves.toHaveLength(35);
  expect((await flood).map(({ status }) => status)).toContain("rejected");
});

test("where hundreds sign in at once, none of them waits for a few who never stop", async () => {
  const hasher = createHasher(4, createLimiter({ limits: {}, limitsOff: null }));
  const waits = createWaits();
  const ask = (address: string) => hasher.hash({ address, account: "", waits }, "secret");
  let served = 0;
  let isOver = false;
  const few = Array.from({ length: 8 }, async (_, index) => {
    // Head starts of 1, 2, 4 and so on up to 128 hashes spread the eight over different ranks.
    for (let times = 0; times < 2 ** index; times++) await ask(`198.51.100.${index}`);
    for (; !isOver; served++) await ask(`198.51.100.${index}`);
  });
  await expect.poll(() => served).toBeGreaterThan(100);
  const before = served;
  await Promise.all(Array.from({ length: 150 }, (_, index) => ask(`203.0.113.${index}`)));
  // One turn in eight goes round the ranks, so 150 newcomers need about 171 turns, and some 21 of
  // these may go to the few.
  expect(served - before).toBeLessThan(50);
  isOver = true;
  await Promise.all(few);
});

test("whoever shares an address with one who never stops waits for his turn there alone", async () => {
  // Taken before the spy is set, or the mock would call itself.
  const now = performance.now.bind(performance);
  let later = 0;
  vi.spyOn(performance, "now").mockImplementation(() => now() + later);
  const hasher = createHasher(4, createLimiter({ limits: {}, limitsOff: null }));
  const ask = (account: string) =>
    hasher.hash({ address: "198.51.100.1", account, waits: createWaits() }, "secret");
  let served = 0;
  let isOver = false;
  const flood = Array.from({ length: 100 }, async () => {
    for (; !isOver; served++) await ask("eve");
  });
  await expect.poll(() => served).toBeGreaterThan(2000);
  const before = served;
  // Asked before the clock jumps, while the address ranks at 10 or more. Ranks are looked up at
  // each turn, so her request isn't left behind at the old one.
  const ada = ask("ada");
  // What the address has had is forgotten, so what comes now has a low rank again.
  later += MINUTE + SECOND;
  await ada;
  expect(served - before).toBeLessThan(20);
  isOver = true;
  await Promise.all(flood);
});
