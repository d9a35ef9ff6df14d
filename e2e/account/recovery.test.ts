/*
 * Plays the ways back into an account whose PIN or password is forgotten: questions, a private
 * phrase, a mailed code, and the password itself for a new PIN. `prepared` builds an account with
 * chosen ways, `passPin` walks a login as far as the password, and `openPasswordRecovery` goes on
 * from there to the choice of proof. Between the proof and the new secret the tests hide the
 * phone, hold back answers, move the clock or kill the app. What has been proven must then not
 * serve whoever holds the phone next, nor touch another account.
 */
import type { Route } from "playwright-core";
import { expect, test } from "vitest";
import { openWorld, type Phone, type World } from "../harness";
import { enterPin, frontScreen, PIN, register, unlock } from "../steps/accounts";
import * as recovery from "../steps/recovery";
import { dismiss, openSetting, openSettings, setDecoyPin, switchAccount } from "../steps/settings";
import { deviceQuestion, enterQuon, signOut } from "../steps/signIn";

const PASSWORD = "correct horse 1";
/**
 * Waits for the list of chats in front, the sign that a login or an unlock has gone through.
 */
const home = (phone: Phone) => frontScreen(phone, "messages").waitFor();

/** Leaves for another app and comes back, entering `pin` if there is a lock. */
async function lookAway(phone: Phone, pin?: string): Promise<void> {
  await phone.hide();
  await phone.bringBack();
  if (pin) await unlock(phone, pin);
}

/**
 * The shape shared by the set-up helpers in `steps/recovery`, so that a test can hand them over by
 * name.
 */
type SetUp = (phone: Phone, world: World) => Promise<void>;

/** Ada on her phone, with a password and some ways back in. */
async function prepared(...ways: SetUp[]) {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  const number = await register(phone, "Ada");
  // One after another, because they all work the same screen.
  for (const setUp of ways) await setUp(phone, world);
  await recovery.addPassword(phone, PASSWORD);
  return { world, phone, number };
}

/** From the start page to the page that asks for the password. */
async function passPin(phone: Phone, number: string, pin: string): Promise<void> {
  // Both this page and the device question may follow the PIN, so the locator is made before it is
  // known which will come.
  const passwordPage = phone.page.getByText("This account has a password as well as a PIN.");
  await enterQuon(phone, number);
  await enterPin(phone, pin);
  // Nobody is asked where no other device is signed in.
  await passwordPage.or(deviceQuestion(phone)).waitFor();
  // `isVisible` answers at once without waiting; the wait above is what makes its answer reliable.
  if (await deviceQuestion(phone).isVisible()) await phone.tap("Confirm");
  await passwordPage.waitFor();
}

async function openPasswordRecovery(phone: Phone): Promise<void> {
  await phone.tap("Forgot password?");
  await phone.tap("Continue");
  await phone.sees(/^Choose how to prove/);
}

test("a phone that has never seen the account replaces its PIN and its password", async () => {
  const { setUpQuestions, setUpPhrase, setUpEmail } = recovery;
  const { world, phone: old, number } = await prepared(setUpQuestions, setUpPhrase, setUpEmail);
  const fresh = await world.phone("phone-b", { theme: "light" });

  await enterQuon(fresh, number);
  await fresh.tap("Forgot PIN?");
  // Two right answers and a wrong last one.
  await recovery.proveByQuestions(fresh, ["Biscuit", "Mrs Okafor", "wrong"]);
  await dismiss(fresh, "Not all of the answers are right");
  // The others are still there.
  for (const _ of ["Biscuit", "Mrs Okafor"]) await fresh.tap("Continue");
  // Just the third answer is typed anew; the two steps before it went by with a bare "Continue".
  await fresh.page.getByRole("textbox", { name: "Your answer" }).fill("Elm Row");
  await fresh.tap("Continue");
  // "1357" would become "7531". The refusal is expected after the second entry, and the proof
  // still counts: the next choice needs no new one.
  const backwards = [...PIN].reverse().join("");
  await enterPin(fresh, backwards);
  await fresh.sees("Confirm your new PIN");
  await enterPin(fresh, backwards);
  await dismiss(fresh, "That’s your real PIN backwards. Choose another.");
  await recovery.chooseNewPin(fresh, "1357");
  await fresh.tap("Forgot PIN?");
  await recovery.proveByPhrase(fresh);
  await recovery.chooseNewPin(fresh, "2468");
  // Three proofs in a row, each replacing the PIN set by the one before, so "9753" is what holds
  // from here on. The password is still the first one, as no step has changed it.
  await fresh.tap("Forgot PIN?");
  await recovery.proveByPassword(fresh, PASSWORD);
  await recovery.chooseNewPin(fresh, "9753");
  await fresh.page.getByTestId("back").click();
  await fresh.page.getByTestId("back").click();

  await passPin(fresh, number, "9753");
  await openPasswordRecovery(fresh);
  await recovery.askForCode(fresh);
  // No PIN is passed, because the test expects no lock here; the page must still take the code
  // afterwards.
  await lookAway(fresh);
  await recovery.enterCode(fresh, world);
  await recovery.chooseNewPassword(fresh, "second horse 2");
  // The phone was out of sight during this recovery, so the lock comes before the chats. The two
  // recoveries below have no such absence and lead straight home.
  await unlock(fresh, "9753");
  await home(fresh);

  // Signing in on one phone has logged out the other, whose notice must be dismissed before its
  // start page can be used. The phones then change places once more.
  await dismiss(old, /logged out here/);
  await passPin(old, number, "9753");
  await openPasswordRecovery(old);
  await recovery.proveByQuestions(old);
  await recovery.chooseNewPassword(old, "third horse 3");
  await home(old);

  await dismiss(fresh, /logged out here/);
  await passPin(fresh, number, "9753");
  await openPasswordRecovery(fresh);
  await recovery.proveByPhrase(fresh);
  await recovery.chooseNewPassword(fresh, "fourth horse 4");
  await home(fresh);
  await lookAway(fresh, "9753");
  await fresh.restart();
  await unlock(fresh, "9753");
  await home(fresh);
});

test("whoever wakes a computer finds nothing that its owner had typed or proven", async () => {
  const { phone } = await prepared(recovery.setUpPhrase);
  const sleep = () =>
    phone.page.evaluate(() => {
      // Keeps the clock it finds and adds two hours, 7,200,000 ms. A second call on the same page
      // wraps the first, which makes four hours. Timers and `new Date()` aren't moved, so the app
      // has to notice by `Date.now`.
      const { now } = Date;
      Date.now = () => now() + 2 * 3_600_000;
    });
  // Stops at the lock, since "Forgot PIN?" is pressed there.
  await lookAway(phone);
  await phone.tap("Forgot PIN?");
  await phone.tap("Private phrase");
  await recovery.typePhrase(phone);
  await phone.tap("Continue");
  await phone.sees("Choose a new PIN");
  await sleep();
  await phone.noLongerSees("Choose a new PIN");

  // For hours no lock covers the page on which a new password may be set.
  await unlock(phone, PIN, true);
  await openSetting(phone, "Change password");
  const current = phone.page.getByRole("textbox", { name: "Current password" });
  await current.fill(PASSWORD);
  await sleep();
  // The page stays open, but the typed password has to go.
  await expect.poll(() => current.inputValue()).toBe("");
});

test("whoever has only an email gets a new password by it, and with that a new PIN", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  const number = await register(phone, "Ada");
  await recovery.setUpEmail(phone, world);

  // From the lock, which doesn't name the Quon. Its owner may not know it by heart.
  await lookAway(phone);
  await phone.tap("Forgot PIN?");
  await phone.tap(/^Email/);
  await phone.page.getByRole("alertdialog").getByRole("button", { name: "Log out" }).click();
  const login = frontScreen(phone, "loginNumberScreen");
  await login.getByText("Ada").waitFor();
  // Drops everything but digits first, so blanks within a number can't hide it. Of a number
  // 12345678, the page may show 678 but not 12345.
  expect((await login.innerText()).replaceAll(/\D/g, "")).not.toContain(number.slice(0, -3));
  async function proveMailbox(): Promise<void> {
    await phone.tap(/^Email/);
    await phone.tap("Continue");
    await recovery.askForCode(phone);
    await recovery.enterCode(phone, world);
    await phone.sees("Create a new password");
  }
  await phone.tap("Forgot PIN?");
  await proveMailbox();
  // Whoever finds the phone by the time of the answer chooses no PIN with another's new password.
  const arrive = phone.line.hold("down");
  await recovery.chooseNewPassword(phone, "first horse 1");
  await lookAway(phone);
  arrive();
  // The change itself has succeeded, but the page for a new PIN isn't offered: the next press is
  // again "Forgot PIN?" at the lock.
  await dismiss(phone, "Your password was changed");
  await phone.tap("Forgot PIN?");
  // Now that a password exists, it is offered as a proof too.
  await phone.sees(/^Password/);
  await proveMailbox();
  await recovery.chooseNewPassword(phone, PASSWORD);
  // Somebody who turns back here has the password all the same.
  await phone.sees("Choose a new PIN");
  await phone.page.getByTestId("modal_ChangePin").getByTestId("back").click();
  await phone.tap("Forgot PIN?");
  await recovery.proveByPassword(phone, PASSWORD);
  await recovery.chooseNewPin(phone, "2468");
  // The account was logged out on the way here, so the new PIN alone doesn't do: the login asks
  // for the password as well.
  await enterPin(phone, "2468");
  await phone.page.getByRole("textbox", { name: "Enter your password" }).fill(PASSWORD);
  await phone.tap("Continue");
  await home(phone);
});

test("whoever is signed in meanwhile stays as they are, through a lock and a kill", async () => {
  const { world, number } = await prepared(recovery.setUpQuestions, recovery.setUpEmail);
  const phone = await world.phone("phone-b");
  const ben = await register(phone, "Ben", "1357");
  const { secrets, accounts } = world.server.store;
  // Read from the store at each call: Ben's key and the hashes of his secrets. Any difference
  // would mean that Ada's recovery had written to his account.
  const standing = () => [
    accounts.get(ben).publicKey,
    ...(["pin", "password"] as const).map((kind) => secrets.hashOf(ben, kind)),
  ];
  const before = standing();
  // "Attached" is enough, as the element needn't be visible to tell which account is open.
  const expectAccount = (name: string) =>
    phone.page
      .getByTestId("accountSwitch")
      .filter({ hasText: name })
      .waitFor({ state: "attached" });

  async function reachPassword(): Promise<void> {
    await openSetting(phone, "Switch account");
    await phone.tap("Add another Quon");
    await passPin(phone, number, PIN);
    await openPasswordRecovery(phone);
    await recovery.askForCode(phone);
    // Ben is still the one signed in, so the lock in the middle of Ada's recovery takes his PIN.
    await lookAway(phone, "1357");
    await recovery.enterCode(phone, world);
    await phone.sees("Create a new password");
  }

  await reachPassword();
  // Killed after the proof but before a new password: the app must come back as Ben's, with
  // nothing of his changed.
  await phone.kill();
  await phone.start();
  await unlock(phone, "1357");
  await expectAccount("Ben");
  expect(standing()).toEqual(before);

  await reachPassword();
  await recovery.chooseNewPassword(phone, "second horse 2");
  // The lock now takes the default PIN instead of Ben's "1357", for the account has become Ada's.
  await unlock(phone);
  await expectAccount("Ada");

  await switchAccount(phone, "Ben");
  // Ben has set up no way back, so he gets a notice, and his old PIN must still open the lock
  // after it.
  await phone.tap("Forgot PIN?");
  await dismiss(phone, "you’ll need a new account");
  await enterPin(phone, "1357");
  await expectAccount("Ben");
  await switchAccount(phone, "Ada");
  await phone.tap("Forgot PIN?");
  await recovery.proveByQuestions(phone);
  await recovery.chooseNewPin(phone, "2468");
  await expectAccount("Ada");
  await lookAway(phone, "2468");
});

test("the lock and the settings lead to a new secret too", async () => {
  const { phone, number } = await prepared(recovery.setUpQuestions, recovery.setUpPhrase);

  // Whatever else the app still waits for, a press at the lock is answered.
  const held: Route[] = [];
  // The request is kept without an answer, which leaves the app waiting while the lock comes down.
  await phone.page.route(/mutestatus/i, (route) => void held.push(route), { times: 1 });
  await openSettings(phone);
  await phone.page.getByRole("switch", { name: "Do not disturb" }).click();
  // The wait starts together with the tap; begun afterwards, it could miss a request that had
  // already gone out.
  await Promise.all([phone.page.waitForRequest(/mutestatus/i), phone.tap("Confirm")]);
  await lookAway(phone);
  await phone.tap("Forgot PIN?");
  await phone.sees(/^Choose how to prove/);
  await held[0]?.continue();

  await lookAway(phone);
  // Somebody who picks the phone up between a proof and its answer gains nothing by that.
  const isCheck = /verifypsw/i;
  // The phone is hidden and shown again while the check is on its way, and only then does the
  // request go on to the server. No `times` is given, so the handler stays for the rest of the
  // test.
  await phone.page.route(isCheck, (route) => lookAway(phone).then(() => route.continue()));
  await phone.tap("Forgot PIN?");
  await Promise.all([
    phone.page.waitForResponse(isCheck),
    recovery.proveByPassword(phone, PASSWORD),
  ]);
  // The old PIN still opens the lock, and no page for a new one stands in the way.
  await unlock(phone);

  await lookAway(phone);
  await phone.tap("Forgot PIN?");
  await phone.tap("Private phrase");
  await recovery.typePhrase(phone);
  await phone.tap("Continue");
  await recovery.chooseNewPin(phone, "1357");
  await unlock(phone, "1357");
  await home(phone);

  await openSetting(phone, "Change password");
  // A person who has gone back isn't told the outcome of his question: the notice would cover the next page.
  const isQuestion = /account\/validate/i;
  phone.expectErrors(/status of 500/);
  // Two kinds of failure: an error told in the body of a normal reply, and a plain 500. The
  // browser reports the latter as an error, which is why it is announced beforehand.
  for (const answer of [{ json: { status: "error", data: "" } }, { status: 500 }]) {
    // Goes back first and answers second, so the outcome finds its page already left.
    const leaveAndAnswer = async (route: Route) => {
      await frontScreen(phone, "forgotPassword").getByTestId("back").click();
      await route.fulfill(answer);
    };
    await phone.page.route(isQuestion, leaveAndAnswer, { times: 1 });
    await phone.tap("Forgot password?");
    await Promise.all([phone.page.waitForResponse(isQuestion), phone.tap("Continue")]);
  }
  await openPasswordRecovery(phone);
  await recovery.proveByQuestions(phone);
  await recovery.chooseNewPassword(phone, "second horse 2");
  await dismiss(phone, "Your password was changed");
  await home(phone);

  // A fresh login proves that the server holds both new secrets, not just this phone.
  await signOut(phone);
  await enterQuon(phone, number);
  await enterPin(phone, "1357");
  await phone.sees("This account has a password as well as a PIN.");
  await phone.page.getByRole("textbox", { name: "Enter your password" }).fill("second horse 2");
  await phone.tap("Continue");
  await home(phone);
});

test("whoever knows only the decoy PIN sets up no way in, and learns of none", async () => {
  const world = await openWorld();
  const phone = await world.phone("phone-a");
  const number = await register(phone, "Ada");
  await recovery.setUpQuestions(phone);
  await setDecoyPin(phone, "1112");

  await lookAway(phone, "1112");
  // The questions were set up with the real PIN and the phrase never was. Comparing both hashes
  // shows an overwritten way as well as an added one.
  const hashes = () =>
    (["answers", "phrase"] as const).map((kind) => world.server.store.secrets.hashOf(number, kind));
  const before = hashes();
  await openSetting(phone, "Account recovery");
  const options = recovery.recoveryOptions(phone);
  await options.waitFor();
  // The questions do exist, yet no option may be marked as set up.
  expect(await options.getByLabel("Selected").count()).toBe(0);
  await phone.tap("Private phrase");
  await enterPin(phone, "1112");
  await recovery.typePhrase(phone);
  await phone.tap("Next");
  // The network was never cut: whoever has the decoy PIN is shown an ordinary failure, and the
  // store stays as it was.
  await dismiss(phone, "Couldn’t reach the server");
  expect(hashes()).toEqual(before);
});
