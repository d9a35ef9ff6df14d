/*
 * Calls a phone that has been hidden and brought back with no PIN entered since, and takes a
 * picture of how the ringing looks there.
 */
import { test } from "vitest";
import { openWorld } from "./harness";
import { register } from "./steps/accounts";
import { addFriend } from "./steps/friends";
import { openChat } from "./steps/chats";
test("x", async () => {
  const world = await openWorld();
  const [ada, ben] = await Promise.all([world.phone("phone-a"), world.phone("phone-b")]);
  // Each registration returns the new number, which the other phone needs to add its friend.
  const [adas, number] = await Promise.all([register(ada, "Ada"), register(ben, "Ben")]);
  await addFriend(ada, { name: "Ben", number });
  await addFriend(ben, { name: "Ada", number: adas }, { askBack: false });
  await ben.hide();
  await ben.bringBack();
  await openChat(ada, "Ben");
  await ada.page.getByRole("button", { name: /voice call/i }).first().click();
  await ben.sees("Somebody is calling");
  await ben.screenshot("locked ring");
});
