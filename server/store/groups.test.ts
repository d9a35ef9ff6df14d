/*
 * Fills a group with one member and 5501 accounts that have left, then checks what is read of it
 * and what is forgotten. Reading must stay bounded but still find whoever is named. After closing,
 * the leavers go in rounds, while the remaining four go together once the clock has moved on by 32
 * days.
 */
import { startTestServer } from "@testing/network/server";
import { expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { DAY } from "../time";

const GROUP = "1700000000000";
const OUTSIDERS = 5500;

/**
 * The numbers ascend in the order of creation, and all leavers share one joinedAt, so `first` is
 * the oldest of them and the end of `others` the newest.
 */
async function openTown() {
  const { store, stop } = await startTestServer();
  onTestFinished(stop);
  const { accounts, groups, transaction } = store;
  const numbers = Array.from({ length: OUTSIDERS + 2 }, (_, at) => String(500_000_000 + at));
  const [founder = "", first = "", ...others] = numbers;
  transaction(() => {
    for (const number of numbers) accounts.create(number, "key", {});
    const keys = { publicKey: "key", sealedKey: "key" };
    groups.create({ id: GROUP, creator: founder, ...keys }, { groupName: "Town" });
    groups.setMember(GROUP, founder, { standing: "joined" });
    for (const number of [first, ...others]) {
      groups.setMember(GROUP, number, { standing: "left", joinedAt: 1 });
    }
  });
  return { ...store, founder, first, others };
}

test("of a group that thousands have left, its people are read, the newest of the others, and whoever is named", async () => {
  const { groups, founder, first, others } = await openTown();
  const listed = groups.membersOf(GROUP).map(({ account }) => account);
  // The founder takes one place of the list, so the other places must be the last listed.length -
  // 1 of the leavers, in ascending order.
  expect(listed).toEqual([founder, ...others.slice(-listed.length + 1)]);
  expect(listed.length).toBeLessThan(OUTSIDERS);
  const known = groups.membersWith(GROUP, first).map(({ account }) => account);
  expect(known).toEqual([first, ...listed]);
  // An account without a row in the group is left out, as toMatchObject also compares the length
  // of the array.
  expect(groups.membersAmong(GROUP, [first, "another"])).toMatchObject([{ account: first }]);
});

test("once it is closed, those who had left go a little at a time, and all others are named for a month", async () => {
  const { groups, db, founder, first, others } = await openTown();
  const [second = "", third = ""] = others;
  groups.setMember(GROUP, first, { request: "pending" });
  groups.setMember(GROUP, second, { standing: "deleted", forgottenAt: 1 });
  groups.setMember(GROUP, third, { standing: "deleted", forgottenAt: Date.now() + DAY });
  const named = () =>
    db
      .all(z.object({ account: z.string() }), "SELECT account FROM groupMembers")
      .map(({ account }) => account);
  groups.close(GROUP);
  for (const account of [founder, first]) expect(groups.listLengthOf(account).all).toBe(0);
  // Closing may remove some leavers at once, but more than 2750 rows must remain for the later
  // rounds.
  expect(named().length).toBeGreaterThan(OUTSIDERS / 2);
  for (let round = 0; round < 20; round++) groups.forgetLeavers();
  expect(named().sort()).toEqual([founder, first, second, third]);
  groups.forgetOld();
  // Even `second` stays, though its forgottenAt of 1 had passed before the group was closed.
  expect(named()).toHaveLength(4);
  onTestFinished(() => void vi.useRealTimers());
  // Only Date is faked, so real timers go on working for the running server.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 32 * DAY });
  groups.forgetOld();
  expect(named()).toEqual([]);
});
