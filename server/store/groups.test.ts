import { startTestServer } from "@testing/network/server";
import { expect, onTestFinished, test } from "vitest";

const GROUP = "1700000000000";
const OUTSIDERS = 5500;

test("of a group that thousands have left, its people are read, the newest of the others, and whoever asks", async () => {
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
    for (const number of [first, ...others]) groups.setMember(GROUP, number, { standing: "left" });
  });
  const listed = groups.membersOf(GROUP).map(({ account }) => account);
  expect(listed).toEqual([founder, ...others.slice(-listed.length + 1)]);
  expect(listed.length).toBeLessThan(OUTSIDERS);
  const known = groups.membersWith(GROUP, first).map(({ account }) => account);
  expect(known).toEqual([first, ...listed]);
});
