import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { SIZES } from "../harness/browser";
import type { Phone } from "../harness/phone";
import { unlock } from "../steps/accounts";
import { messageField, messageRow, messageRows, openChat, write } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { bubble, chooseAction, react } from "../steps/messageActions";
import { isInSight } from "../steps/reading";

const picker = (phone: Phone) => phone.page.getByTestId("modal_StickersModal");
const named = (name: string) => `Sticker: ${name}`;
/** An animation draws itself; a still is a picture. */
const drawing = (within: Locator) =>
  within.locator("svg[viewBox='0 0 216 216'], img[src^='blob:']");

async function openPicker(phone: Phone): Promise<void> {
  await phone.tap("Stickers");
  await picker(phone).getByRole("tab", { selected: true }).waitFor();
}

async function twoFriends() {
  const friends = await openFriends({
    probe: new URL("../probes/pictures.probe.ts", import.meta.url),
  });
  await openChat(friends.ada, "Ben");
  return friends;
}

test("a sticker reaches a friend who was away, is answered, and is there offline", async () => {
  const { ada, ben, bens } = await twoFriends();
  await ben.stop();

  await openPicker(ada);
  await picker(ada).getByRole("button", { name: "Cats" }).click();
  const love = picker(ada).getByRole("button", { name: "love", exact: true });
  await ada.page.setViewportSize(SIZES.onItsSide);
  await expect.poll(() => isInSight(love)).toBe(true);
  await ada.page.setViewportSize(SIZES.usual);
  await love.click();
  await drawing(bubble(ada, named("love"))).waitFor();
  await openPicker(ada);
  await picker(ada).getByRole("button", { name: "Cats", pressed: true }).waitFor();
  await picker(ada).getByRole("tab", { name: "Every day" }).click();
  await picker(ada).getByRole("button", { name: "luck", exact: true }).click();

  await ben.start();
  await unlock(ben);
  await openChat(ben, "Ada");
  for (const name of ["love", "luck"]) await drawing(bubble(ben, named(name))).waitFor();
  await chooseAction(ben, named("love"), "Reply");
  await write(ben, "Thank you");
  await drawing(messageRow(ada, "Thank you")).waitFor();
  await react(ada, named("luck"), "Heart");
  await bubble(ben, named("luck")).getByRole("button", { name: /heart/i }).waitFor();

  await ben.cutNetwork();
  await ben.restart();
  await unlock(ben);
  await openChat(ben, "Ada");
  for (const name of ["love", "luck"]) await drawing(bubble(ben, named(name))).waitFor();
  await ben.restoreNetwork();

  await chooseAction(ada, named("luck"), "Erase");
  await ada.tap(/everyone/i);
  for (const phone of [ada, ben]) await bubble(phone, named("luck")).waitFor({ state: "detached" });

  await messageField(ada).focus();
  await openPicker(ada);
  await picker(ada).getByRole("tab", { name: "Recent" }).click();
  await expect.poll(() => drawing(picker(ada)).count()).toBe(2);
  await picker(ada).getByRole("button", { name: "Close" }).click();
  await picker(ada).waitFor({ state: "detached" });
  await messageField(ada).and(ada.page.locator(":focus")).waitFor();

  // An app that is older than the stickers gets a photo.
  await ada.probe<typeof import("../probes/pictures.probe")>().giveOldApp(bens, "5.13.9");
  await openPicker(ada);
  await picker(ada).getByRole("button", { name: "luck", exact: true }).click();
  await messageRows(ben).last().getByTestId("mediaBox").locator("img[src^='blob:']").waitFor();
});

test("a sticker whose file can't be had says so, and comes when it is asked for again", async () => {
  const { ada, ben } = await twoFriends();
  ben.expectNetworkErrors();
  ben.expectErrors(/404/);
  const loseFiles = () => ben.page.route("**/art/**", (route) => route.fulfill({ status: 404 }));
  await loseFiles();
  await openChat(ben, "Ada");
  await openPicker(ada);
  await picker(ada).getByRole("button", { name: "yes", exact: true }).click();

  const received = bubble(ben, named("yes"));
  await received.getByText("Couldn’t load this sticker.").waitFor();
  await ben.page.unrouteAll();
  await received.getByRole("button", { name: /Try again/ }).click();
  await drawing(received).waitFor();

  // The stickers come by themselves once there is a connection again.
  await loseFiles();
  await openPicker(ada);
  await picker(ada).getByRole("button", { name: "hug", exact: true }).click();
  const later = bubble(ben, named("hug"));
  const failure = later.getByText("Couldn’t load this sticker.");
  await failure.waitFor();
  await ben.page.unrouteAll();
  await ben.cutNetwork();
  await ben.sees("Connecting");
  await later.getByRole("button", { name: /Try again/ }).click();
  await failure.waitFor();
  await ben.restoreNetwork();
  await drawing(later).waitFor();
});
