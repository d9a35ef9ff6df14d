import { randomBytes } from "node:crypto";
import { setTimeout as delay } from "node:timers/promises";
import { expect, test } from "vitest";
import { BLANK_PATH, type Phone } from "../harness";
import { enterPin, frontScreen, unlock } from "../steps/accounts";
import { chatScreen, messageField, openChat } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { leaveRoom } from "../steps/storage";

/** Ends the browser, and starts the app where the site may store no byte more. */
async function restartFull(phone: Phone): Promise<void> {
  await phone.kill();
  await phone.start(BLANK_PATH);
  await leaveRoom(phone, 0);
  await phone.open();
}

async function send(phone: Phone, text: string): Promise<void> {
  await messageField(phone).fill(text);
  await chatScreen(phone).getByRole("button", { name: "Send", exact: true }).click();
}

async function sendLong(phone: Phone): Promise<void> {
  for (let text = 0; text < 8; text++) await send(phone, randomBytes(7000).toString("base64"));
}

test("a phone that a friend's texts have filled says so, takes its PIN after a kill, and makes room by erasing", async () => {
  const { ada, ben } = await openFriends();
  const buttonOf = (name: RegExp) => frontScreen(ada, "messages").getByRole("button", { name });
  await openChat(ben, "Ada");
  await sendLong(ben);
  await buttonOf(/^Ben/).getByText("8", { exact: true }).waitFor();

  await restartFull(ada);
  await unlock(ada);
  await sendLong(ben);
  await send(ben, "Is there room for this?");
  await ada.sees(/no room for new messages/);

  await restartFull(ada);
  await enterPin(ada, "1111");
  await ada.sees(/Wrong PIN/);
  await ada.tap("OK");
  await unlock(ada);
  await ada.sees(/no room for new messages/);
  expect(await buttonOf(/^Ben/).getByText("Is there room").count()).toBe(0);
  // A key that comes right behind a PIN is taken for one of its digits.
  await delay(1000);
  await buttonOf(/More actions for Ben/).press("Enter");
  await ada.page.getByRole("menuitem", { name: "Erase", exact: true }).click();
  await ada.tap("Erase for me");
  await ada.tap("Confirm");
  await buttonOf(/^Ben/).getByText("Is there room for this?").waitFor();
});
