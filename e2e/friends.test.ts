/*
 * Registers two phones in one world and lets each add the other by number, taking a picture of
 * Ada's small, dark screen before Ben has added her, and of Ben's light one afterwards.
 */
import { expect, test } from "vitest";
import { openWorld } from "./harness";
import type { Phone } from "./harness/phone";
import { frontScreen, register, unlock } from "./steps/accounts";
import { addFriend, contactRow, openAddByNumber, openContacts, type Person, saveNumber } from "./steps/friends";

test("probe", async () => {
  const world = await openWorld();
  const [a, b] = await Promise.all([world.phone("phone-a", {theme:"dark", size:"small"}), world.phone("phone-b", {theme:"light"})]);
  const [na, nb] = await Promise.all([register(a, "Ada"), register(b, "Ben")]);
  await addFriend(a, { name: "Ben", number: nb });
  await a.screenshot("c-home");
  await b.sees("Please add me");
  await addFriend(b, { name: "Ada", number: na });
  await b.screenshot("c-home");
});
