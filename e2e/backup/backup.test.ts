import { expect, test } from "vitest";
import type { Phone } from "../harness";
import { enterPin, frontScreen, PIN, unlock } from "../steps/accounts";
import { openChat, write } from "../steps/chats";
import { openFriends } from "../steps/friends";
import { recoveryOptions } from "../steps/recovery";
import { openSetting } from "../steps/settings";
import { signIn, signOut } from "../steps/signIn";

const wordsOn = async (phone: Phone) =>
  (await phone.page.getByTestId("phraseGrid_View_1").locator("span").allTextContents()).join(" ");

/** From the settings to the first backup. Resolves with its recovery phrase. */
async function setUpBackup(phone: Phone): Promise<string> {
  await openSetting(phone, "Backup");
  await phone.tap("Get started");
  await enterPin(phone);
  await phone.page.getByTestId("phraseGrid_View_1").waitFor();
  const phrase = await wordsOn(phone);
  await phone.screenshot("backup phrase");
  await phone.tap("Continue");
  await phone.page.getByRole("alertdialog").getByRole("button", { name: "Continue" }).click();
  await phone.page.getByRole("textbox", { name: "Your words" }).fill(phrase);
  await phone.screenshot("backup verify");
  await phone.tap("Turn backup on");
  await phone.sees("you need account recovery too");
  await phone.screenshot("backup account recovery");
  await phone.tap("Set up now");
  await recoveryOptions(phone).getByTestId("back").click();
  await expect.poll(() => phone.page.getByTestId("backupStatus").textContent()).toMatch(/^Last/);
  return phrase;
}

test("a lost phone's chats come back on the next one", async () => {
  const { world, ada, adas } = await openFriends();
  await openChat(ada, "Ben");
  await write(ada, "Keep this");
  await ada.page.keyboard.press("Escape");

  await setUpBackup(ada);
  await ada.screenshot("backup settings");
  await ada.kill();

  const next = await world.phone("phone-c");
  await signIn(next, adas, PIN, "RestoreBackupScreen");
  await next.screenshot("restore offer");
  // An app that is killed asks again, and signing out removes the question.
  await next.kill();
  await next.start();
  await unlock(next);
  await next.sees("Restore your chats");
  await signOut(next);
  await next.noLongerSees("Restore your chats");
  await signIn(next, adas, PIN, "RestoreBackupScreen");
  await next.tap("Restore");
  await frontScreen(next, "messages").waitFor();
  await openChat(next, "Ben");
  await next.sees("Keep this");
});
