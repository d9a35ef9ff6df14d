/*
 * Checks the two limits on a call log, by count and by age, as the receiver sees it. Each test
 * opens a fresh store with two accounts, adds the same missed call repeatedly and reads back the
 * ids, newest first.
 */
import { newStore } from "@testing/store";
import { expect, test, vi } from "vitest";
import { ECallType } from "@/wire/enums";
import { DAY } from "../time";

const [caller, receiver] = ["100000001", "100000002"];

async function openLog() {
  const store = await newStore();
  for (const account of [caller, receiver]) store.accounts.create(account, "key", {});
  const names = { callerName: "Ada", receiverName: "Ben" };
  const call = { caller, receiver, pushId: "", isAudioCall: true, status: ECallType.MISSED };
  const add = () => store.calls.add({ ...call, ...names });
  const kept = (offset = 0) => store.calls.latest(receiver, 9, offset).map(({ id }) => id);
  return { store, add, kept };
}

test("whoever is called without end keeps his latest calls", async () => {
  const { store, add, kept } = await openLog();
  // One call more than the 5000 that a log keeps, so the first drops out: offset 4999 still finds
  // one, offset 5000 none.
  const [first] = store.transaction(() => Array.from({ length: 5001 }, add));
  expect(kept(4999)).toHaveLength(1);
  expect(kept(5000)).toEqual([]);
  expect(store.calls.find(receiver, first ?? "")).toBeNull();
});

test("who called whom is forgotten after a while, though nobody deletes it", async () => {
  const { store, add, kept } = await openLog();
  const [old, now] = [add(), Date.now()];
  vi.spyOn(Date, "now").mockReturnValue(now + 60 * DAY);
  const recent = add();
  store.sweep();
  expect(kept()).toEqual([recent, old]);
  // The old call is now past its 90 days; the recent one is 31 days old.
  vi.spyOn(Date, "now").mockReturnValue(now + 91 * DAY);
  store.sweep();
  expect(kept()).toEqual([recent]);
});
