/*
 * Follows one account over four phones: the first makes a backup, and the later ones are offered
 * it when they sign in. The second restores with the PIN that was in use at the time, the third
 * needs the backup's words because the PIN was replaced, and the fourth still shows the offer
 * while the third changes the account under it. The steps build on each other, as the PIN goes
 * from the usual one to 1357 and then to 2468, and each sign-in has to use the one of that moment.
 */
import { expect, test } from "vitest";
import type { Phone } from "../harness";
import { enterPin, frontScreen, PIN, unlock } from "../steps/accounts";
import { openChat, write } from "../steps/chats";
import { whileLater } from "../steps/clocks";
import { openAda } from "../steps/friends";
import { chooseNewPin, proveByPhrase, recoveryOptions, setUpPhrase } from "../steps/recovery";
import { dismiss, openSetting } from "../steps/settings";
import { enterQuon, signIn, signOut } from "../steps/signIn";

/**
 * One space between the words, which is the form that the typing further down starts from.
 */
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
  // The phone locks itself while the words are written down.
  await phone.hide();
  await whileLater(phone, 6, () => phone.bringBack());
  await unlock(phone);
  // Other words after the unlock would make the ones on paper useless.
  expect(await wordsOn(phone)).toBe(phrase);
  await phone.tap("Continue");
  await phone.page.getByRole("alertdialog").getByRole("button", { name: "Continue" }).click();
  await phone.page.getByRole("textbox", { name: "Your words" }).fill(phrase);
  await phone.screenshot("backup verify");
  await phone.tap("Turn backup on");
  await phone.sees("you need account recovery too");
  await phone.screenshot("backup account recovery");
  await phone.tap("Set up now");
  // Account recovery is left without choosing anything, and the backup is made all the same.
  await recoveryOptions(phone).getByTestId("back").click();
  // The first backup takes a while, so the status is polled. Whoever calls this can count on a
  // finished backup once it resolves.
  await expect.poll(() => phone.page.getByTestId("backupStatus").textContent()).toMatch(/^Last/);
  return phrase;
}

test("a lost phone's chats come back on the next one", async () => {
  const { world, ada, adas } = await openAda();
  await openChat(ada, "Ben");
  await write(ada, "Keep this");
  await ada.page.keyboard.press("Escape");

  // The message is written before this, so that the first backup holds it.
  const words = await setUpBackup(ada);
  await ada.screenshot("backup settings");
  const backupPage = frontScreen(ada, "BackupSettingsScreen");
  // Whoever has borrowed the open phone can't delete the server's copy.
  await backupPage.getByRole("switch").first().click();
  await frontScreen(ada, "verifyPin").waitFor();
  await enterPin(ada);
  // Cancelled after the PIN was right, because the other phones still need this backup.
  await dismiss(ada, "Turn backup off?", "Cancel");
  await backupPage.getByTestId("back").click();
  // This phrase is for the account and has nothing to do with the backup's words. The third phone
  // proves itself with it.
  await setUpPhrase(ada);
  await ada.kill();

  const next = await world.phone("phone-c");
  await signIn(next, adas, PIN, "RestoreBackupScreen");
  await next.screenshot("restore offer");
  // An app that is killed asks again, and signing out removes the question.
  await next.kill();
  await next.start();
  await unlock(next);
  await next.sees("Restore your chats");
  // Unlocking is not enough to be offered the deletion. Right after a sign-in the button is there,
  // as the last phone shows.
  expect(await next.page.getByRole("button", { name: "Delete the backup" }).count()).toBe(0);
  await signOut(next);
  await next.noLongerSees("Restore your chats");
  await signIn(next, adas, PIN, "RestoreBackupScreen");
  await next.tap("Restore");
  await frontScreen(next, "messages").waitFor();
  await openChat(next, "Ben");
  await next.sees("Keep this");
  await next.kill();

  // A PIN that took the place of a forgotten one opens no backup. The words do, as they were written down.
  const third = await world.phone("phone-d");
  await enterQuon(third, adas);
  await third.tap("Forgot PIN?");
  await proveByPhrase(third);
  await chooseNewPin(third, "1357");
  await enterPin(third, "1357");
  await third.tap("Confirm");
  await third.tap("Restore");
  const field = third.page.getByRole("textbox", { name: "Your words" });
  // The right words in the wrong order, so "one two three" is typed as "three two one". That costs
  // a try, and two are left.
  await field.fill(words.split(" ").reverse().join(" "));
  await third.tap("Open");
  await dismiss(third, "Tries left: 2");
  // Capitals and line breaks make no difference: "one two" is typed as "ONE" and "TWO" on two
  // lines and still opens the backup.
  await field.fill(words.toUpperCase().replaceAll(" ", "\n"));
  await third.screenshot("backup phrase typed");
  await third.tap("Open");
  await frontScreen(third, "messages").waitFor();
  await openChat(third, "Ben");
  await third.sees("Keep this");

  // While the offer stands, the PIN is replaced elsewhere, and then the account taken over. Neither answer could succeed.
  const last = await world.phone("phone-e");
  // This sign-in takes the account from the third phone, which is what the alert there tells.
  await signIn(last, adas, "1357", "RestoreBackupScreen");
  await dismiss(third, "Your account is now on another device");
  await enterQuon(third, adas);
  await third.tap("Forgot PIN?");
  await proveByPhrase(third);
  await chooseNewPin(third, "2468");
  // The third phone has replaced the PIN but not entered it yet, so the account has changed
  // without having moved. That is why this answer differs from the one at the end.
  await last.tap("Restore");
  await dismiss(last, "Your account was changed on another device");
  await signIn(last, adas, "2468", "RestoreBackupScreen");
  // Only now does the third phone finish its sign-in and take the account. It has to come after
  // the last phone's sign-in, whose offer is then out of date when it's tapped.
  await enterPin(third, "2468");
  await third.tap("Confirm");
  await frontScreen(third, "messages").waitFor();
  await last.tap("Delete the backup");
  await dismiss(last, "Your account is now on another device");
});
