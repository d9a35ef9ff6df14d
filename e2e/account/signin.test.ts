import { expect, test } from "vitest";
import { openWorld, type Phone } from "../harness";
import { SIZES } from "../harness/browser";
import { enterPin, frontScreen, PIN, register, seeWrongPin, unlock } from "../steps/accounts";
import { leaveChat, messageRow, openChat, write } from "../steps/chats";
import { openAda, openFriends } from "../steps/friends";
import { isInSight } from "../steps/reading";
import { addPassword, chooseNewPassword, setUpPhrase, typePhrase } from "../steps/recovery";
import { dismiss, openSetting } from "../steps/settings";
import { confirmSignOut, deviceQuestion, enterQuon, signIn, signOut } from "../steps/signIn";

const PASSWORD = "Tr0ub4dor&3x";
const probe = new URL("../probes/signin.probe.ts", import.meta.url);
const settings = (phone: Phone) => phone.probe<typeof import("../probes/signin.probe")>();
const home = (phone: Phone) => frontScreen(phone, "messages").waitFor();

async function lockAndUnlock(phone: Phone, pin?: string): Promise<void> {
  await phone.hide();
  await phone.bringBack();
  await unlock(phone, pin);
  await home(phone);
}

/** Takes a step without a network, and has the app try it again once there is one. */
async function offlineAtFirst(phone: Phone, step: () => Promise<void>): Promise<void> {
  await phone.cutNetwork();
  await step();
  await phone.sees(/Check your connection/);
  await phone.restoreNetwork();
  await phone.tap("Try again");
}

test("Ada signs out and comes back on the same phone, by every road", async () => {
  const world = await openWorld({ probe });
  const phone = await world.phone("phone-a");
  const pin = "258046";
  const number = await register(phone, "Ada", pin);

  await settings(phone).openSignOutModal();
  const quon = phone.page
    .getByTestId("modal_SignoutModal")
    .getByRole("button", { name: /^[\d ]+$/ });
  expect(await quon.textContent()).toBe(number.replace(/(...)(...)/, "$1 $2 "));
  await phone.page.setViewportSize(SIZES.onItsSide);
  await expect.poll(() => isInSight(quon)).toBe(true);
  await phone.tap("Log out");
  await confirmSignOut(phone);
  await settings(phone).showAccounts();
  const accounts = frontScreen(phone, "AccountSelection");
  const bar = accounts.getByRole("button", { name: /Ada/ }).first();
  await expect.poll(() => isInSight(bar)).toBe(true);
  await accounts.getByRole("button", { name: "Back" }).click();
  await phone.page.setViewportSize(SIZES.usual);
  await phone.tap(/^Log in as Ada/);
  await phone.sees(/^The 6-digit PIN/);
  await enterPin(phone, "111111");
  await seeWrongPin(phone, "Wrong PIN. 3 tries left.");
  await offlineAtFirst(phone, () => enterPin(phone, pin));
  await home(phone);
  await lockAndUnlock(phone, pin);

  // The stored password gets as far as the PIN, and a restart no further.
  await signOut(phone);
  await settings(phone).switchTo(number);
  await frontScreen(phone, "verifyPin").waitFor();
  await phone.restart();
  await frontScreen(phone, "verifyPin").waitFor();
  await offlineAtFirst(phone, () => enterPin(phone, pin));
  await home(phone);
  await lockAndUnlock(phone, pin);

  await signOut(phone);
  await enterQuon(phone, number);
  for (const left of ["3 tries left", "2 tries left", "1 try left"]) {
    await enterPin(phone, "111111");
    await seeWrongPin(phone, `Wrong PIN. ${left}`);
  }
  await enterPin(phone, "111111");
  await dismiss(phone, "Too many wrong tries");
  await phone.tap("Continue");
  await enterPin(phone, pin);
  await phone.sees(/Too many wrong tries. Try again in 1\dm/);
});

test("whoever loses the line amid a switch opens the account that he came from by its PIN", async () => {
  const { ada: phone, ben } = await openFriends();
  phone.expectErrors(/./);
  await openSetting(phone, "Switch account");
  await phone.tap("Add another Quon");
  const pins = { Ada: PIN, Eva: "7931" };
  await register(phone, "Eva", pins.Eva);

  async function switchTo(name: keyof typeof pins): Promise<void> {
    await openSetting(phone, "Switch account");
    const accounts = phone.page.getByTestId("modal_SlideUpPanel").getByRole("listitem");
    await accounts.filter({ hasText: name }).getByRole("button").first().click();
  }
  async function comeBackAs(name: keyof typeof pins): Promise<void> {
    const bar = phone.page.getByRole("button", { name: new RegExp(`^Log in as ${name}`) });
    await bar.first().click();
    await unlock(phone, pins[name]);
    await home(phone);
  }

  // Eva has just been signed out, and the page loads anew.
  await switchTo("Ada");
  await phone.page.waitForEvent("framenavigated");
  await phone.cutNetwork();
  await phone.sees("Couldn’t reach Yarvo");
  await phone.tap("OK");
  await comeBackAs("Eva");
  await phone.restoreNetwork();
  await switchTo("Ada");
  await enterPin(phone);
  await home(phone);

  await switchTo("Eva");
  await frontScreen(phone, "verifyPin").waitFor();
  await phone.cutNetwork();
  await phone.restart();
  await phone.tap("Log out");
  await phone.page.getByRole("alertdialog").getByRole("button", { name: "Log out" }).click();
  await comeBackAs("Ada");
  await openChat(phone, "Ben");
  await write(phone, "Out of the tunnel");
  await phone.restoreNetwork();
  await openChat(ben, "Ada");
  await messageRow(ben, "Out of the tunnel").waitFor();
});

test("what somebody typed before he left the phone opens nothing for whoever finds the phone", async () => {
  const { ada: phone, adas: number } = await openAda({ probe });
  phone.expectNetworkErrors();
  await setUpPhrase(phone);
  await addPassword(phone, PASSWORD);

  // The line fails only once he has left, and the question whether to send the PIN again waits for whoever comes.
  async function leaveUnanswered(): Promise<void> {
    const arrive = phone.line.hold("down");
    await enterPin(phone);
    await phone.hide();
    await phone.cutNetwork();
    arrive();
    await phone.restoreNetwork();
    await phone.bringBack();
    await phone.tap("Try again");
  }
  await signOut(phone);
  await settings(phone).switchTo(number);
  await frontScreen(phone, "verifyPin").waitFor();
  await leaveUnanswered();

  // Nor does a new PIN open anything, if the server's answer comes as late.
  await phone.tap("Forgot PIN?");
  await phone.tap("Private phrase");
  await typePhrase(phone);
  await phone.tap("Continue");
  await phone.sees("Choose a new PIN");
  await enterPin(phone, "1357");
  await phone.sees("Confirm your new PIN");
  async function leaveAmid(step: () => Promise<void>): Promise<void> {
    const arrive = phone.line.hold("down");
    await step();
    await phone.hide();
    await phone.bringBack();
    arrive();
  }
  await leaveAmid(() => enterPin(phone, "1357"));
  await dismiss(phone, "Your PIN has been changed.");
  await enterPin(phone, "1357");
  await home(phone);

  await lockAndUnlock(phone, "1357");
  await signOut(phone);
  await enterQuon(phone, number);
  await enterPin(phone, "1357");
  const password = phone.page.getByTestId("enterPassword_TextInput_1");
  await password.fill(PASSWORD);
  await phone.hide();
  await phone.bringBack();
  await expect.poll(() => password.inputValue()).toBe("");
  await phone.tap("Forgot password?");
  await phone.tap("Continue");
  await phone.tap(/^Private phrase/);
  await typePhrase(phone);
  await phone.tap("Continue");
  // Or the answer that leads there would be held as well.
  await phone.sees("Create a new password");
  await leaveAmid(() => chooseNewPassword(phone, "second horse 2"));
  await dismiss(phone, "Your password was changed");
  await password.fill("second horse 2");
  await phone.tap("Continue");
  // Whoever knows the password may not know the PIN, which was typed before the app was left.
  await unlock(phone, "1357");
  await home(phone);
});

test("Ada moves to a new phone and goes on chatting with Ben", async () => {
  const { world, ada: old, ben, adas: number } = await openFriends();
  const fresh = await world.phone("phone-c");
  await openChat(ben, "Ada");
  await write(ben, "Before the move");

  await fresh.cutNetwork();
  await enterQuon(fresh, number);
  await fresh.sees(/Check your connection/);
  await fresh.restoreNetwork();
  await fresh.tap("OK");
  await fresh.tap("Continue");
  await enterPin(fresh);
  await deviceQuestion(fresh).getByRole("button", { name: "Back" }).click();
  await deviceQuestion(fresh).waitFor({ state: "detached" });
  await enterPin(fresh);
  await deviceQuestion(fresh).getByText("You’re logged in on another device").waitFor();
  // There is no backup, and he still has time to think of the old phone.
  const erasing = deviceQuestion(fresh).getByText("Erase my messages on the other device");
  await erasing.click();
  await fresh.tap("Confirm");
  await dismiss(fresh, "may not be in a backup", "Cancel");
  await erasing.click();
  await offlineAtFirst(fresh, () => fresh.tap("Confirm"));
  await home(fresh);
  await old.sees("Your account is now on another device");

  await write(ben, "Is that the new one?");
  await openChat(fresh, "Ben");
  await messageRow(fresh, "Is that the new one?").waitFor();
  await write(fresh, "It is");
  await messageRow(ben, "It is").waitFor();
  await leaveChat(fresh);
  await lockAndUnlock(fresh);
  await fresh.restart();
  await unlock(fresh);
  await home(fresh);

  await old.tap("OK");
  await signIn(old, number);
  await openChat(old, "Ben");
  await write(old, "Back on the old one");
  await messageRow(ben, "Back on the old one").waitFor();
  await expect.poll(() => messageRow(old, "Before the move").count()).toBe(1);
});
