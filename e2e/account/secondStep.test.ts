import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openWorld, type Phone, type World } from "../harness";
import { enterPin, frontScreen, PIN, register, unlock } from "../steps/accounts";
import { leaveChat, messageRow, openChat, write } from "../steps/chats";
import { openFriends } from "../steps/friends";
import * as recovery from "../steps/recovery";
import { dismiss, openSetting, returnWith, settingRow } from "../steps/settings";
import { deviceQuestion, enterQuon, signOut } from "../steps/signIn";

const EMAIL = "ada@example.org";
const codeField = ({ page }: { page: Page }) => page.getByRole("textbox", { name: "Code" });
const codePage = (phone: Phone) => frontScreen(phone, "twoFactorVerification");

/** The last digit has the code checked. */
async function enterCode(phone: Phone, code: string): Promise<void> {
  await codeField(phone).clear();
  await codeField(phone).pressSequentially(code);
}

async function switchOn(world: World, phone: Phone): Promise<void> {
  await openSetting(phone, "Two-step verification");
  await enterPin(phone);
  await phone.page.getByRole("textbox", { name: "Email address" }).fill(` ${EMAIL.toUpperCase()} `);
  await phone.tap("Next");
  await phone.sees(`We sent a code to ${EMAIL}`);
  await enterCode(phone, "000000");
  await dismiss(phone, "That doesn’t match");
  // The code stands in another app, and the lock comes down on the way back.
  await codeField(phone).fill("12");
  await returnWith(phone, PIN);
  expect(await codeField(phone).inputValue()).toBe("12");
  // A code that is copied from a mail comes with blanks and invisible characters.
  const copied = `\u200E ${await world.server.lastMailedCode()}`;
  await phone.page.evaluate((text) => navigator.clipboard.writeText(text), copied);
  await codeField(phone).press("Control+V");
  await dismiss(phone, "Two-step verification is on");
}

test("a new phone has nothing of the account until the mailed code is given", async () => {
  const { world, ada: old, ben, adas: number } = await openFriends();
  const fresh = await world.phone("phone-c");
  await switchOn(world, old);

  await enterQuon(fresh, number);
  await enterPin(fresh);
  await deviceQuestion(fresh).waitFor();
  await fresh.tap("Confirm");
  // Whoever has only found out the PIN isn’t told which mailbox to open.
  await fresh.sees("We sent a code to a•••@example.org");
  await fresh.tap("Cancel");
  await frontScreen(fresh, "initSelectionPage").waitFor();
  await enterQuon(fresh, number);
  await enterPin(fresh);
  // By now he may think otherwise of what is on the old phone.
  await deviceQuestion(fresh).waitFor();
  await fresh.tap("Confirm");
  await codePage(fresh).waitFor();
  // It came up under the spinner.
  await codeField(fresh).and(fresh.page.locator(":focus")).waitFor();

  // Meanwhile the old phone stays in charge.
  await openChat(ben, "Ada");
  await write(ben, "For the old phone");
  await openChat(old, "Ben");
  await messageRow(old, "For the old phone").waitFor();
  await write(old, "Still here");
  await messageRow(ben, "Still here").waitFor();

  // Many a phone closes the app while its owner reads the mail.
  const codeInMailbox = await world.server.lastMailedCode();
  await fresh.restart();
  await codePage(fresh).waitFor();
  await fresh.hide();
  await fresh.bringBack();
  await enterCode(fresh, codeInMailbox);
  // Since the restart anybody may hold the phone.
  await unlock(fresh);
  await frontScreen(fresh, "messages").waitFor();
  await old.sees("Your account is now on another device");

  await write(ben, "For the new phone");
  await openChat(fresh, "Ben");
  await messageRow(fresh, "For the new phone").waitFor();
  await write(fresh, "It has come");
  await messageRow(ben, "It has come").waitFor();
  await leaveChat(fresh);

  await openSetting(fresh, "Two-step verification");
  await fresh.tap("Turn off");
  await enterPin(fresh);
  await settingRow(fresh, "Two-step verification").waitFor();
  expect(world.server.store.accounts.get(number).profile.twoStepEmail).toBe("");
  await signOut(fresh);
  await enterQuon(fresh, number);
  await enterPin(fresh);
  await frontScreen(fresh, "messages").waitFor();
});

test("a new PIN that is chosen at the lock opens nothing before the mailed code", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  const number = await register(phone, "Ada");
  await recovery.setUpPhrase(phone);
  await switchOn(world, phone);
  /** The page that asks for the code is there before the mail. */
  async function codeAfter(former: string): Promise<string> {
    await expect.poll(world.server.lastMailedCode).not.toBe(former);
    return world.server.lastMailedCode();
  }
  const setUpCode = await world.server.lastMailedCode();

  await phone.hide();
  await phone.bringBack();
  await phone.tap("Forgot PIN?");
  await phone.tap("Private phrase");
  await recovery.typePhrase(phone);
  await phone.tap("Continue");
  await recovery.chooseNewPin(phone, "1357");
  await enterPin(phone, "1357");
  await codePage(phone).waitFor();
  await phone.hide();
  await phone.bringBack();
  await codePage(phone).waitFor();
  const codeInMailbox = await codeAfter(setUpCode);
  // Whoever has chosen the new PIN may have left the phone for its owner to find.
  await phone.restart();
  await enterPin(phone, "1357");
  await codePage(phone).waitFor();
  expect(await phone.page.locator('[data-route="messages"]').count()).toBe(0);
  await enterCode(phone, codeInMailbox);
  await frontScreen(phone, "messages").waitFor();

  // An answer that comes once somebody else may hold the phone leads no further than the lock.
  await signOut(phone);
  await enterQuon(phone, number);
  await enterPin(phone, "1357");
  const newest = await codeAfter(codeInMailbox);
  const arrive = phone.line.hold("down");
  await enterCode(phone, newest);
  await phone.hide();
  await phone.bringBack();
  arrive();
  await unlock(phone, "1357");
  await frontScreen(phone, "messages").waitFor();
});
