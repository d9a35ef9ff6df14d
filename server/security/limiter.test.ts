/*
 * Checks how shares are spent, given back and renewed, how settings are read from the environment,
 * and which address a request counts for. The limiter is called directly, except in the last test,
 * which signs up through a running server. What an address uses counts for its network as well, so
 * two tests fill one /48 from several /56 blocks.
 */
import { IncomingMessage } from "node:http";
import { Socket } from "node:net";
import { startTestServer } from "@testing/network/server";
import { signUpRaw } from "@testing/raw/rawApi";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type { RateName } from "../limits";
import { LIMITS } from "../limits";
import { readSettings, unknownSettings } from "../settings";
import { DAY, HOUR } from "../time";
import { createAddressReader } from "./address";
import { createLimiter } from "./limiter";

// The first test moves the date, which would otherwise stay moved for those after it.
afterEach(() => vi.useRealTimers());

test("a share is one caller's, can be given back, and comes again after its time", () => {
  const limiter = createLimiter(readSettings({ YARVO_LIMIT_MISSED_LOOKUPS: "3" }));
  const spend = (key: string, amount: number) => limiter.spend("missedLookups", key, amount);
  spend("ada", 3)();
  spend("ada", 2);
  // 2 + 2 is more than 3. `spend` checks before it counts, so the refused amount isn't used up and
  // 1 is still left.
  expect(() => spend("ada", 2)).toThrow("Too many");
  spend("ada", 1);
  spend("bob", 3);
  vi.setSystemTime(Date.now() + HOUR);
  expect(() => spend("ada", 3)).not.toThrow();
  // A machine that started with a wrong clock.
  vi.setSystemTime(Date.now() - 30 * DAY);
  // The last window now has 30 days more left than its whole length, so `isOpen` takes it for
  // ended and a new one begins.
  expect(() => spend("ada", 3)).not.toThrow();
  expect(() => spend("ada", 1)).toThrow("Too many");
});

test.each([
  [{ YARVO_LIMIT_MAILS: "many" }, "YARVO_LIMIT_MAILS"],
  [{ YARVO_LIMIT_MALES: "3" }, "YARVO_LIMIT_MALES"],
  [{ YARVO_TRUSTED_PROXIES: "everybody" }, "YARVO_TRUSTED_PROXIES"],
])("%o keeps the server from starting", (environment, named) => {
  // The message must contain the variable's name, so that whoever runs the server can find it.
  expect(() => readSettings(environment)).toThrow(named);
});

test("a limit that an earlier release had is named, and keeps nothing from starting", () => {
  const environment = { YARVO_LIMIT_GREETING_MS: "5000", YARVO_LIMIT_MAILS: "3" };
  expect(readSettings(environment).limits).toEqual(readSettings({ YARVO_LIMIT_MAILS: "3" }).limits);
  // Unlike the misspelt name above, this one is only reported.
  expect(unknownSettings(environment)).toEqual(["YARVO_LIMIT_GREETING_MS"]);
});

// biome-ignore format: one case a line
test.each([
  ["a header that no proxy vouches for", [], "192.0.2.1", "198.51.100.7", "192.0.2.1"],
  ["a header from our proxy", ["loopback"], "127.0.0.1", "198.51.100.7", "198.51.100.7"],
  ["what the caller put before it", ["loopback"], "127.0.0.1", "10.0.0.1, 198.51.100.7", "198.51.100.7"],
  ["a header from somebody else", ["10.0.0.0/8"], "192.0.2.1", "198.51.100.7", "192.0.2.1"],
  ["nonsense from our proxy", ["loopback"], "127.0.0.1", "who knows", "127.0.0.1"],
  ["IPv4 on an IPv6 socket", [], "::ffff:192.0.2.1", "", "192.0.2.1"],
  ["IPv6", [], "2001:db8:1:2ff:aa:bb:cc:dd", "", "2001:db8:1:200::/56"],
])("the caller's address, given %s", (_, proxies, remoteAddress, forwarded, expected) => {
  // An own property hides the getter of `Socket`, so no connection is needed.
  const socket = Object.defineProperty(new Socket(), "remoteAddress", { value: remoteAddress });
  const request = new IncomingMessage(socket);
  request.headers = { "x-forwarded-for": forwarded };
  // A /56 keeps only the upper half of the fourth group, so `2ff` becomes `200`.
  expect(createAddressReader(proxies)(request)).toBe(expected);
});

/**
 * Taken from `LIMITS`, so a new rate by address is tested without being listed here.
 */
const BY_ADDRESS = Object.entries(LIMITS).flatMap(([name, limit]) =>
  limit.per === "address" && "within" in limit ? [name as RateName] : [],
);

test.each(BY_ADDRESS)("of %s, a network has twice the share of an address", (name) => {
  const limiter = createLimiter(readSettings({}));
  const homes = Array.from({ length: 3 }, (_, home) => `2001:db8:1:${home + 1}00::/56`);
  const spendAll = (key: string) => limiter.spend(name, key, limiter.most(name));
  const giveBack = homes.slice(0, 2).map(spendAll);
  // The third home has spent nothing, but `used` takes the larger of its own total and its
  // network's, which two full shares have filled.
  expect(limiter.hasLeft(name, homes[2] ?? "")).toBe(false);
  // The words before the address stay part of both keys, so this share is a separate one.
  expect(() => limiter.spend(name, `crash ${homes[2]}`)).not.toThrow();
  expect(() => spendAll("2001:db8:2:100::/56")).not.toThrow();
  giveBack[0]?.();
  expect(limiter.hasLeft(name, homes[2] ?? "")).toBe(true);
});

test("all who call somebody from one network leave others a place", () => {
  const limiter = createLimiter(readSettings({}));
  for (let home = 0; home < 256; home++) {
    const address = `ada 2001:db8:1:${home.toString(16)}00::/56`;
    // Ends only while the limit is finite. Once the network's share is spent, the remaining homes
    // don't enter the loop at all.
    while (limiter.hasLeft("callsUnansweredByAddress", address)) {
      limiter.count("callsUnansweredByAddress", address);
      limiter.count("callsUnanswered", "ada");
    }
  }
  expect(limiter.hasLeft("callsUnanswered", "ada")).toBe(true);
});

test("one address makes only so many accounts, then a few in an hour, and the next one is not held to that", async () => {
  const server = await startTestServer({ limits: { accountsByAddress: 2, accountsOnceSpent: 1 } });
  onTestFinished(server.stop);
  const home = { url: server.url, address: "192.0.2.1" };
  const tries = await Promise.allSettled([1, 2, 3, 4].map(() => signUpRaw(home)));
  // Two from the address's share and one from what is left once that is spent.
  expect(tries.filter(({ status }) => status === "fulfilled")).toHaveLength(3);
  await expect(signUpRaw(home)).rejects.toThrow("Too many accounts");
  await expect(signUpRaw({ ...home, address: "192.0.2.2" })).resolves.toBeDefined();
});
