/*
 * Floods one receiver's line and checks who may still send to him: a neighbour on the same
 * network, people elsewhere, his groups. The `may` calls ask and the `count` calls book what was
 * sent; of those that ask, only `mayFollow` books the attempt too.
 */
import { LIMITS } from "@server/limits";
import { createLimiter } from "@server/security/limiter";
import { createNetworks } from "@server/security/networks";
import { newStore } from "@testing/store";
import { expect, onTestFinished, test, vi } from "vitest";
import { countSent, countTold, mayFollow, mayTellAll } from "./pace";

const KB = 1024;
const ADDRESS = "203.0.113.1";
const READER = "300000000";

/**
 * Flows are kept by limiter, so a new one gives each test empty lines.
 */
const open = async () => ({
  store: await newStore(),
  limiter: createLimiter({ limits: {}, limitsOff: null }),
  networkFor: createNetworks(),
});

test("however many flood somebody, a neighbour of theirs still says a few words to him, and others elsewhere more", async () => {
  const context = await open();
  // Brackets and quotes add 4 characters to the JSON, so 1 KB comes to 1018 characters, just
  // within the kilobyte.
  const words = (kilobytes: number) => ["x".repeat(kilobytes * KB - 10)];
  const maySay = (kilobytes: number, sender = { account: "Ada", address: ADDRESS }) =>
    mayTellAll(context, sender, [READER], words(kilobytes));
  // 5 KB each stays within the 16 KB that are booked on the network's own line alone, so Ben finds
  // nothing ahead of him.
  for (let index = 0; index < 1000; index++) {
    countTold(context, { account: `Eve ${index}`, address: ADDRESS }, [READER], words(5));
  }
  expect([1, 3].map((kilobytes) => maySay(kilobytes))).toEqual([true, false]);
  expect(maySay(LIMITS.textKb.most, { account: "Ben", address: "198.51.100.1" })).toBe(true);
});

test("whoever is flooded from many networks silences none of his groups", async () => {
  const context = await open();
  const photo = ["x".repeat(50 * KB)];
  const others = ["300000001", "300000002"];
  const flood = (to: string[]) => {
    for (let index = 0; index < 20; index++) {
      countTold(context, { account: `Eve ${index}`, address: `198.51.${index}.1` }, to, photo);
    }
  };
  const mayPost = () =>
    mayTellAll(context, { account: "Ada", address: ADDRESS }, [READER, ...others], photo);
  // One full line of three leaves two free, which is at least half.
  flood([READER]);
  expect(mayPost()).toBe(true);
  flood(others);
  expect(mayPost()).toBe(false);
});

test("whoever writes into a group from many networks has no more of it than from one", async () => {
  const context = await open();
  const photo = ["x".repeat(50 * KB)];
  const writes = Array.from({ length: 40 }, (_, index) => {
    const eve = { account: "Eve", address: `198.51.${index}.1` };
    const isNext = mayTellAll(context, eve, [READER], photo);
    if (isNext) countTold(context, eve, [READER], photo);
    return isNext;
  });
  // Each network stands as another sender on the reader's line: at index 10, 10 × 50 = 500 KB are
  // ahead and still pass, while 550 KB don't.
  expect(writes.lastIndexOf(true)).toBe(10);
});

test("what hundreds send in vain holds up nobody else, and has an end for each of them", async () => {
  const context = await open();
  const text = ["x".repeat(50 * KB)];
  const maySay = (account: string) =>
    mayFollow(context, { account, address: ADDRESS }, READER, text);
  // Attempts are booked by account, apart from the network's line, so Ada meets none of them.
  for (let index = 0; index < 100; index++) maySay(`Eve ${index}`);
  expect(maySay("Ada")).toBe(true);
  expect(Array.from({ length: 20 }, () => maySay("Eve")).lastIndexOf(true)).toBe(10);
});

test("however long strangers flood somebody, a neighbour of theirs goes on writing into his groups", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const context = await open();
  const [ben, post] = [{ account: "Ben", address: ADDRESS }, ["x".repeat(6 * KB)]];
  for (let seconds = 0; seconds < 600; seconds += 2) {
    vi.advanceTimersByTime(2000);
    for (let index = 0; index < 100; index++) {
      // Nobody has answered these strangers, so they rank below a group post: only Ben's own
      // earlier posts count against him.
      countSent(context, { account: `Eve ${index}`, address: ADDRESS }, READER, 5);
    }
    expect(mayTellAll(context, ben, [READER], post), `after ${seconds} s`).toBe(true);
    countTold(context, ben, [READER], post);
  }
});
