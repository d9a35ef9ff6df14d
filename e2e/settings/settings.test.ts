/*
 * Tests what guards an account on a phone: its PIN, a decoy PIN, several accounts side by side, a
 * password and the other protective switches. Each test drives the real pages, and several also
 * read the account's profile in the server's store, so that a switch that merely looks right isn't
 * enough. Hiding the phone and bringing it back raises the lock, which is how the tests find out
 * which PIN holds at a given moment. Steps build on one another within a test, so the PIN, the
 * account in front and the open page carry over from line to line.
 */
import { registerPhone } from "@testing/phones/accounts";
import { expect, test } from "vitest";
import { formatNumber } from "@/wire/numbers";
import { openWorld, type Phone } from "../harness";
import { enterPin, frontScreen, PIN, register, seeWrongPin, unlock } from "../steps/accounts";
import { addFriend, openAda, openContacts } from "../steps/friends";
import * as recovery from "../steps/recovery";
import {
  dismiss,
  openSetting,
  openSettings,
  returnWith,
  setDecoyPin,
  settingsList as settings,
  switchAccount,
} from "../steps/settings";
import { signIn, signOut } from "../steps/signIn";

/**
 * Waits for the question first, so that the digits can't land on the page before it.
 */
async function answer(phone: Phone, question: string, pin: string): Promise<void> {
  await phone.sees(question);
  await enterPin(phone, pin);
}

test("a new PIN holds at the lock, after a restart and at the next sign-in", async () => {
  const NEW_PIN = "135790";
  const { ada: phone, adas: number } = await openAda();
  await openSetting(phone, "Change PIN");
  // Three wrong entries use up all but the last try, and the right PIN that follows must still be
  // taken.
  for (const left of ["3 tries left.", "2 tries left.", "1 try left. After that, Yarvo locks"]) {
    await answer(phone, "Enter your current PIN", "9999");
    await seeWrongPin(phone, `Wrong PIN. ${left}`);
  }
  await enterPin(phone, PIN);
  await phone.sees("Choose a new PIN");
  await phone.tap("Back");
  await phone.sees("Enter your current PIN");
  // Going back must show the question afresh, without the message from the wrong tries.
  expect(await phone.page.getByText("Wrong PIN").count()).toBe(0);
  await enterPin(phone, PIN);
  await phone.tap(/^Use a 6-digit PIN/);
  await enterPin(phone, NEW_PIN);
  // From the focused heading, a screen reader hears that the next page has come.
  await phone.page.locator(":focus > h1").getByText("Confirm your new PIN").waitFor();

  // The new PIN can't take effect without the server: the confirmation fails, the old PIN still
  // opens the lock, and the same page then takes the confirmation again once the network is back.
  await phone.cutNetwork();
  await answer(phone, "Confirm your new PIN", NEW_PIN);
  await dismiss(phone, "Your PIN wasn’t changed");
  await returnWith(phone, PIN);
  await phone.restoreNetwork();
  await answer(phone, "Confirm your new PIN", NEW_PIN);
  await dismiss(phone, "Your PIN has been changed");

  // From here on the new PIN has to hold in three places: at the lock of the running app, after a
  // restart, and at a sign-in with the number.
  await returnWith(phone, NEW_PIN);
  await phone.restart();
  await unlock(phone, NEW_PIN);
  await frontScreen(phone, "messages").waitFor();
  await signOut(phone);
  await signIn(phone, number, NEW_PIN);
});

/** What the lock says when somebody comes back to the app. */
async function readLock(phone: Phone): Promise<string> {
  // Leaves the phone locked, so the caller has to enter a PIN before going on.
  await phone.hide();
  await phone.bringBack();
  return phone.page.getByTestId("pinComponent_View_1").innerText();
}

test("neither the decoy PIN nor a second account shows anything of the first", async () => {
  const DECOY = "1112";
  const world = await openWorld();
  const phone = await world.phone("phone-a", { theme: "light", size: "small" });
  const ada = await register(phone, "Ada");
  // Benedict is registered straight at the server and needs no browser of his own; he serves as
  // the trace to look for in the other accounts.
  const { userNumber: benedict } = await registerPhone(world.server, { userName: "Benedict" });
  await addFriend(phone, { name: "Benedict", number: benedict });
  // Looks for the name and the number in the markup of the whole page, so a contact that is hidden
  // but still present fails as well. It needs an unlocked phone.
  const expectNoTraceOfBenedict = async () => {
    await frontScreen(phone, "messages").waitFor();
    await openContacts(phone);
    await phone.sees(/^(No contacts|None) yet$/);
    // Parts of the last page may still be there for a moment.
    await expect.poll(() => phone.page.content()).not.toMatch(new RegExp(`Benedict|${benedict}`));
  };

  const styles = () => phone.page.getByTestId("actionSheet").getByRole("button");
  // Leaves the sheet with the styles open, so that the caller can choose one or read which is
  // ticked.
  async function openNotificationStyles(): Promise<void> {
    await openSetting(phone, "Notifications");
    await phone.tap("Message notifications");
    await phone.page.getByRole("button", { name: /^While Yarvo is open/ }).click();
  }
  await openNotificationStyles();
  // Sets something other than the default in the real account, so that a decoy account that
  // borrowed its settings would give itself away.
  await styles().filter({ hasText: "Sound only" }).click();
  await phone.page.getByRole("button", { name: /^While Yarvo is open.*Sound only/ }).waitFor();
  await phone.restart();
  await unlock(phone);

  await openSetting(phone, "Decoy PIN");
  await phone.page.getByRole("switch", { name: "Decoy PIN" }).click();
  // The real PIN is refused as a decoy, since one PIN couldn't lead to two different accounts.
  await answer(phone, "Choose a decoy PIN", PIN);
  await seeWrongPin(phone, "That’s your real PIN");
  await enterPin(phone, DECOY);
  await answer(phone, "Confirm your decoy PIN", DECOY);
  await phone.sees("Change decoy PIN");

  // Kept to be compared with the lock after the decoy PIN was used: a difference in wording would
  // tell which account is open.
  const lock = await readLock(phone);
  await unlock(phone, DECOY);
  await phone.page.getByTestId("accountSwitch").click();
  await phone.sees("Add another Quon");
  await phone.page.keyboard.press("Escape");
  await expectNoTraceOfBenedict();
  await openSettings(phone);
  // A row for the decoy PIN or for other accounts would betray that there is more on this phone.
  expect(await settings(phone).textContent()).not.toMatch(
    /(Change|Decoy|Reverse) PIN|Switch account/,
  );
  // As in a new account.
  await openSetting(phone, "Who can contact you");
  await phone.sees("My contacts");
  await phone.tap("Back");
  await phone.page.getByRole("switch", { name: "Do not disturb" }).click();
  await phone.tap("Confirm");
  await dismiss(phone, "Couldn’t save");
  // The change failed in the decoy account, and it mustn't have reached the real profile either.
  expect(world.server.store.accounts.get(ada).profile.enableMessageNotification).toBe(true);
  await openNotificationStyles();
  // The chosen style is the one whose button contains an icon. It must be the default, not the
  // "Sound only" of the real account.
  const ticked = styles().filter({ has: phone.page.locator("svg") });
  expect(await ticked.innerText()).toBe("Banner and sound");
  expect(await readLock(phone)).toBe(lock);
  await phone.tap("Forgot PIN?");
  await dismiss(phone, "this account has none");
  // The real PIN brings the first account back with its contact intact.
  await unlock(phone);
  await phone.sees("Benedict");

  await openSetting(phone, "Switch account");
  await phone.tap("Add another Quon");
  await register(phone, "Cleo", "1357");
  await expectNoTraceOfBenedict();

  // Anybody can make an account here, and look who else has one.
  await openSetting(phone, "Switch account");
  // Only the last three digits may show: a number ending in 789 appears as "*** *** 789".
  await phone.sees(`*** *** ${ada.slice(-3)}`);
  const content = await phone.page.content();
  // Tries the number both bare and formatted. The filter keeps the forms that were found, so a
  // failure names the one that leaked.
  expect([ada, formatNumber(ada)].filter((number) => content.includes(number))).toEqual([]);
  await phone.page.keyboard.press("Escape");
  await phone.page.getByTestId("modal_SlideUpPanel").waitFor({ state: "detached" });

  // What Cleo has begun can't go on as Ada: each has a page of her own.
  await phone.page.evaluate(() => Object.assign(globalThis, { isCleos: true }));
  await switchAccount(phone, "Ada");
  await enterPin(phone, PIN);
  // A global lasts as long as its document, so its absence proves that the page was loaded anew.
  expect(await phone.page.evaluate(() => "isCleos" in globalThis)).toBe(false);
  await phone.sees("Benedict");
  await expect.poll(() => phone.page.content()).not.toContain("Cleo");

  // Who has chosen an account whose PIN he doesn't know finds his own again.
  await switchAccount(phone, "Cleo");
  await phone.tap("Log out");
  await dismiss(phone, "log out", "Log out");
  await phone.sees("Your accounts");
  // The list of accounts has to survive a reload, or Ada couldn't get back in from here.
  await phone.page.reload();
  await phone.tap(/^Log in as Ada/);
  await enterPin(phone, PIN);
  await phone.sees("Benedict");

  await switchAccount(phone, "Cleo");
  await enterPin(phone, "1357");
  await expectNoTraceOfBenedict();

  await openSetting(phone, "Switch account");
  const accounts = phone.page.getByTestId("modal_SlideUpPanel").getByRole("listitem");
  // The right button opens the menu that has the entry for deleting.
  await accounts.getByRole("button", { name: /^Ada/ }).first().click({ button: "right" });
  await phone.page.getByRole("menuitem", { name: "Delete" }).click();
  await phone.tap("Confirm");
  await dismiss(phone, "The account was removed from this phone");
  // Polled because the list shrinks after the removal; exactly one entry may be left.
  await expect.poll(() => accounts.allInnerTexts()).toEqual([expect.stringContaining("Cleo")]);
});

test("settings come back at a sign-in, and the further locks stand until they are met", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a", { theme: "light" });
  const number = await register(phone, "Ada");
  const quiet = () => settings(phone).getByRole("switch", { name: "Do not disturb" });
  // A function, because each check has to read the store again after a change.
  const profile = () => world.server.store.accounts.get(number).profile;

  await openSettings(phone);
  await quiet().click();
  await phone.tap("Confirm");
  await expect.poll(() => profile().enableMessageNotification).toBe(false);

  // Written into the store behind the phone's back, so the phone can learn of both locks only from
  // the server.
  world.server.store.accounts.update(number, { askPassKey: true, stealthWipeout: true });
  await signOut(phone);
  await signIn(phone, number);
  await openSettings(phone);
  // The switch is the reverse of the stored value: enableMessageNotification is false, so "Do not
  // disturb" is on.
  await expect.poll(() => quiet().isChecked()).toBe(true);

  await phone.restart();
  await unlock(phone);
  // Comes after the PIN has been accepted, because askPassKey is set.
  const password = phone.page.getByTestId("passwordLock");
  // Whoever finds the phone now mustn't read the password in the page, nor send it.
  await password.locator("input").fill(PIN);
  await returnWith(phone, PIN);
  expect(await password.locator("input").inputValue()).toBe("");
  // No password was set up in this test, and the lock takes the PIN in its place.
  await password.locator("input").fill(PIN);
  await phone.tap("Continue");
  await password.waitFor({ state: "detached" });

  // The other lock, from stealthWipeout: without a connection the app shows only this notice, and
  // with one it asks for the PIN again.
  await phone.cutNetwork();
  await phone.hide();
  await phone.bringBack();
  await phone.sees("No connection");
  await phone.restoreNetwork();
  await returnWith(phone, PIN);
});

test("the password is asked for once somebody has typed it, until the PIN ends that, and can be replaced", async () => {
  const { world, ada: phone, adas: number } = await openAda();
  await recovery.setUpPhrase(phone);
  await recovery.addPassword(phone, "correct horse 1");
  // Reads the server's value, which shows whether a change has really been made and not just
  // drawn.
  const isAsked = () => world.server.store.accounts.get(number).profile.askPassKey;

  const page = frontScreen(phone, "RequirePassword");
  const question = page.getByRole("switch", { name: "Ask for my password" });
  // Tries a wrong password first, which must leave the server's value at false, and then the right
  // one in the same field.
  async function switchOn(): Promise<void> {
    await openSetting(phone, "Require password");
    await question.click();
    const entry = phone.page.getByRole("textbox", { name: "Current password" });
    await entry.fill("correct horse 2");
    await phone.tap("Continue");
    await dismiss(phone, "Wrong password");
    expect(isAsked()).toBe(false);
    await entry.fill("correct horse 1");
    await phone.tap("Continue");
    await expect.poll(isAsked).toBe(true);
  }
  await switchOn();
  // A switch takes no second change right after the first.
  await page.getByTestId("back").click();
  await openSetting(phone, "Require password");
  await question.click();
  await frontScreen(phone, "verifyPin").waitFor();
  // Pressing the switch isn't enough: the value holds until the PIN has been entered.
  expect(isAsked()).toBe(true);
  await enterPin(phone);
  await expect.poll(() => question.isChecked()).toBe(false);
  expect(isAsked()).toBe(false);

  await page.getByTestId("back").click();
  // Turned on again, so that the restart below meets the password lock.
  await switchOn();
  await phone.restart();
  await unlock(phone);
  await phone.tap("Forgot password?");
  // The first request ends in a logout. After the PIN the same question is asked again, and from
  // there the recovery phrase leads to a new password.
  await dismiss(phone, "To replace your password", "Log out");
  await enterPin(phone);
  await phone.tap("Forgot password?");
  await phone.tap("Continue");
  await recovery.proveByPhrase(phone);
  await recovery.chooseNewPassword(phone, "second horse 2");
  await frontScreen(phone, "messages").waitFor();

  await openSetting(phone, "Self-destruct");
  await phone.page.getByRole("switch", { name: "Self-destruct" }).click();
  await phone.tap("Confirm");
  await phone.sees("This account has a password as well as a PIN");
});

test("whoever holds the open phone needs its PIN to take a protection from its owner", async () => {
  const { world, ada: phone, adas: number } = await openAda();
  // The first half turns four protections on, and the second half turns them off one by one.
  await setDecoyPin(phone, "1112");
  await frontScreen(phone, "DecoyPin").getByTestId("back").click();
  await openSetting(phone, "Reverse PIN");
  await phone.page.getByRole("switch", { name: "Reverse PIN" }).click();
  await phone.tap("Confirm");
  await phone.sees("Before you turn it on");
  await phone.tap("Confirm");
  await enterPin(phone);
  // The page has one switch, so it can be found without its name.
  await expect.poll(() => phone.page.getByRole("switch").isChecked()).toBe(true);
  await frontScreen(phone, "reversePin").getByTestId("back").click();
  await openSetting(phone, "Hide chats offline");
  await phone.page.getByRole("switch", { name: "Hide chats offline" }).click();
  await phone.tap("Yes");
  await expect.poll(() => phone.page.getByRole("switch").isChecked()).toBe(true);
  await frontScreen(phone, "StealthWipeout").getByTestId("back").click();
  await openSetting(phone, "Erase old messages");
  await phone.page.getByRole("switch", { name: "Erase old messages" }).click();
  await enterPin(phone);
  await expect.poll(() => phone.page.getByRole("switch").isChecked()).toBe(true);
  await frontScreen(phone, "PurgeSettings").getByTestId("back").click();

  const isLost = "It will count as a wrong PIN";
  // Each row gives the setting, its page, the text of the dialog, the button that answers it, and
  // the field in the profile. An empty text means that no dialog comes before the PIN.
  for (const [name, route, question, answer, field] of [
    ["Reverse PIN", "reversePin", isLost, "Confirm", "isReversePinEnabled"],
    ["Decoy PIN", "DecoyPin", isLost, "Turn off", "isEnticeKey"],
    ["Hide chats offline", "StealthWipeout", "without a connection", "Confirm", "stealthWipeout"],
    ["Erase old messages", "PurgeSettings", "", "", "isPurge"],
  ] as const) {
    const isSet = () => world.server.store.accounts.get(number).profile[field];
    await openSetting(phone, name);
    const page = frontScreen(phone, route);
    await page.getByRole("switch", { name }).click();
    if (question) await dismiss(phone, question, answer);
    await frontScreen(phone, "verifyPin").waitFor();
    // Even a confirmed dialog changes nothing on the server until the PIN has been entered.
    expect(isSet()).toBe(true);
    await enterPin(phone);
    await expect.poll(isSet).toBe(false);
    await page.getByTestId("back").click();
  }
});
