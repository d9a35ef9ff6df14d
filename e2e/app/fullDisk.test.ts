/*
 * Runs the app in a browser whose site may store nothing more, and checks that it still says what
 * is wrong, takes its PIN and recovers once something is erased. Each test sets up its phones
 * first and then goes through restartFull, which takes the room away between a kill and the next
 * start of the app. The second test also changes the shared APP_SETTINGS, and puts them back when
 * it ends.
 */
import { randomBytes } from "node:crypto";
import { setTimeout as delay } from "node:timers/promises";
import { APP_SETTINGS } from "@server/seed/appSettings";
import { expect, onTestFinished, test } from "vitest";
import { APP_BUILD } from "@/wire/version";
import { BLANK_PATH, type Phone } from "../harness";
import { enterPin, frontScreen, seeWrongPin, unlock } from "../steps/accounts";
import { chatScreen, messageField, openChat } from "../steps/chats";
import { openAda, openFriends } from "../steps/friends";
import { releaseWorker } from "../steps/releases";
import { dismiss } from "../steps/settings";
import { leaveRoom } from "../steps/storage";

/** Ends the browser, and starts the app where the site may store no byte more. */
async function restartFull(phone: Phone): Promise<void> {
  await phone.kill();
  // The room is taken away on the blank page, before the app is opened. Were the app opened first,
  // it could still write during its start.
  await phone.start(BLANK_PATH);
  await leaveRoom(phone, 0);
  await phone.open();
}

async function send(phone: Phone, text: string): Promise<void> {
  await messageField(phone).fill(text);
  await chatScreen(phone).getByRole("button", { name: "Send", exact: true }).click();
}

async function sendLong(phone: Phone): Promise<void> {
  // Random bytes can hardly be compressed: 7000 of them make 9336 characters of base64, so the
  // eight texts take about 75,000.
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
  await openChat(ada, "Ben");
  await chatScreen(ada)
    .getByText(/no room for new messages/)
    .waitFor();

  await restartFull(ada);
  await enterPin(ada, "1111");
  await seeWrongPin(ada);
  await unlock(ada);
  await ada.sees(/no room for new messages/);
  // The notice alone wouldn't show that the text was turned away; its absence from the chat's row
  // does.
  expect(await buttonOf(/^Ben/).getByText("Is there room").count()).toBe(0);
  // A key that comes right behind a PIN is taken for one of its digits.
  await delay(1000);
  await buttonOf(/More actions for Ben/).press("Enter");
  await ada.page.getByRole("menuitem", { name: "Erase", exact: true }).click();
  await ada.tap("Erase for me");
  await dismiss(ada, "It can’t be brought back", "Erase");
  // Ben doesn't send the text again. It has waited for the room that erasing makes.
  await buttonOf(/^Ben/).getByText("Is there room for this?").waitFor();
  await ada.noLongerSees(/no room for new messages/);
});

test("whoever has no room for an update that is demanded gets to his chats behind the PIN, and is asked again", async () => {
  const { world, ada } = await openAda();
  const { LINK_ANDROID_BUILD } = APP_SETTINGS;
  onTestFinished(() => void Object.assign(APP_SETTINGS, { LINK_ANDROID_BUILD }));
  APP_SETTINGS.LINK_ANDROID_BUILD = String(Number(APP_BUILD) + 1);
  await releaseWorker(world, 2);

  // The second round shows that tapping "OK" puts the demand off for one start only.
  for (let start = 0; start < 2; start++) {
    await restartFull(ada);
    await ada.tap("Update now");
    await ada.sees(/Free some space/);
    await ada.tap("OK");
    const lock = ada.page.getByTestId("pinComponent_View_1");
    await lock.waitFor();
    expect(await frontScreen(ada, "messages").count()).toBe(0);
    await enterPin(ada);
    await lock.waitFor({ state: "detached" });
    await frontScreen(ada, "messages").waitFor();
  }
});
