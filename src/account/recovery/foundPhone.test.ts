/** Somebody has found Ada's locked phone, and knows her password or her phrase, but not her PIN. */
import { ok } from "@testing/phones/accounts";
import { openServer } from "@testing/phones/messenger";
import { enter, load as loadGuarded, openGuardedWith, PIN } from "@testing/phones/security";
import { dropRequests } from "@testing/phones/signIn";
import { expect, test } from "vitest";
import { typed } from "@/core/typed";
import { createHash, passwordDigest } from "@/wire/digest";

/**
 * As long as PIN, so the number of digits plays no part except in the test that uses six.
 */
const NEW_PIN = typed("7931");
const PHRASE = "seven quiet herons";
const ADDRESS = "ada@example.org";

/**
 * Puts the exports of all these modules on one object beside those of the guarded phone, which is
 * why the tests call ada.savePin or ada.checkPin directly. If two modules export the same name,
 * the later spread wins.
 */
const load = async () => ({
  ...(await loadGuarded()),
  ...(await import("@/account/changePin/savePin")),
  ...(await import("@/account/changePin/newPin")),
  ...(await import("@/account/quickLogin/authenticateUser")),
  ...(await import("@/account/twoStep/codes")),
  ...(await import("@/account/verifyPin/checkPin")),
  ...(await import("@/app/startup/refreshUser")),
  ...(await import("@/app/startup/startRoute")),
  ...(await import("@/core/appLock")),
});

/**
 * Opens a server and Ada's guarded phone, with a recovery phrase, a mailed second step and, unless
 * hasPassword is false, a password. The recovery it returns holds the proof that the stranger
 * knows: the password digest where there is a password, else the phrase.
 */
async function foundPhone(hasPassword = true) {
  const server = await openServer();
  const ada = await openGuardedWith(server, load);
  const { userNumber } = ada;
  await ok(ada.apiService.setRecoveryPhrase({ phrase: PHRASE, PhraseHint: "" }));
  const password = await passwordDigest(userNumber, "correct horse 1");
  if (hasPassword) {
    await ok(ada.apiService.changePassword({ Password: password }));
    await ada.corvelService.set({ password, isPsdChange: true });
  }
  // The second step is entered on both sides, in the server's account and in the phone's record,
  // so that they agree when a test begins.
  server.store.accounts.update(userNumber, { twoStepEmail: ADDRESS });
  const twoStep = { isEnabledTwoFactor: true, is2FAVerified: true, email: ADDRESS };
  await ada.corvelService.set(twoStep);
  // Comes after the password and the second step are in the record, since the quick login later
  // works from this remembered copy.
  await ada.dbService.addRemeberAccount(ada.corvelService.get());
  const proof = hasPassword
    ? ({ type: "password", meta: password, code: "" } as const)
    : ({ type: "phrase", meta: PHRASE, code: "" } as const);
  return { server, ada, recovery: { userNumber, recoveryMeta: proof } };
}

test("whoever replaces a forgotten PIN hears that it waits for the mailed code", async () => {
  const { ada, recovery } = await foundPhone();
  const { text } = await ada.changePin(NEW_PIN, { recoveryMeta: recovery.recoveryMeta });
  expect(text).toMatch(/^Your PIN has been changed\. .*email you a code/);
});

test("and where the proof was replaced meanwhile, that another is needed", async () => {
  const { ada, recovery } = await foundPhone(false);
  // The phrase changes on the server after the proof was put together, so the one handed to
  // changePin is out of date.
  await ok(ada.apiService.setRecoveryPhrase({ phrase: "six loud geese", PhraseHint: "" }));
  const { text } = await ada.changePin(NEW_PIN, { recoveryMeta: recovery.recoveryMeta });
  expect(text).toMatch(/^Your PIN wasn’t changed\. Choose how to prove/);
});

test.each(["comes", "is lost"])(
  "a PIN that replaces a forgotten one at the lock opens nothing before the mailed code, if its answer %s",
  async (answer) => {
    const { ada, recovery } = await foundPhone();
    ada.demandPin();
    ada.globalState.isMovedForward = true;
    // With "back" the request arrives but its answer is lost: the server has the new PIN and the
    // phone doesn't hear of it. mend ends the loss; in the other case it does nothing.
    const mend = answer === "is lost" ? dropRequests("POST users/changepin", "back") : () => {};
    // Rejects where the answer is lost, and the test has to go on from there.
    await ada.savePin(NEW_PIN, recovery.recoveryMeta).catch(() => {});
    mend();
    await ada.handlePinCallback(NEW_PIN);
    expect(ada.mayShowChats()).toBe(false);
    expect(ada.navigations.at(-1)).toMatchObject({ routeName: "twoFactorVerification" });

    // Nor without a line, at the next start.
    await ada.goOffline();
    // The restarted phone is a new object, so what follows must be asked of later and not of ada.
    const later = await ada.restart();
    const record = await later.corvelService.init();
    expect(later.mayShowChats()).toBe(false);
    expect(later.startRouteOf(record, false)).toMatchObject({ routeName: "verifyPin" });
  },
);

test("nor does it where the code was switched on elsewhere, and the phone has had no line since", async () => {
  const { ada, recovery } = await foundPhone();
  // The phone's record now denies the second step while the server's account still has it, which
  // is how a change made elsewhere looks from here.
  await ada.corvelService.set({ isEnabledTwoFactor: false, email: "" });
  ada.demandPin();
  // Only the socket goes here. savePin must still succeed, as nothing catches its failure, so the
  // phone goes fully offline after it.
  ada.transport.disconnectSocket();
  await ada.savePin(NEW_PIN, recovery.recoveryMeta);
  await ada.goOffline();
  await ada.handlePinCallback(NEW_PIN);
  expect(ada.mayShowChats()).toBe(false);
});

test("nor does one that is chosen on the login page, in a quick login", async () => {
  const { ada, recovery } = await foundPhone();
  const { userNumber } = ada;
  ada.demandPin();
  await ada.signoutProcess();
  // Nobody is signed in by now, so the recovery is passed whole, with the userNumber; savePin gets
  // the proof alone.
  await ada.resetPin(NEW_PIN, recovery);
  // Signs in with the remembered password and stops at the PIN, which checkPin then supplies.
  await ada.authenticateUser({ ...(await ada.dbService.getRememberAccount(userNumber)) });
  await ada.checkPin(NEW_PIN, "signIn");
  expect(ada.mayShowChats()).toBe(false);
  expect(ada.navigations.at(-1)).toMatchObject({ routeName: "twoFactorVerification" });
});

test("nor does it put off the self-destruct, before that code has come", async () => {
  const { server, ada, recovery } = await foundPhone();
  const deadline = ada.prefs.SELF_DESTRUCTION_TIME.of(ada.userNumber);
  const rule = { isSelfDestruct: true, selfDestruct: "604800" };
  server.store.accounts.update(ada.userNumber, rule);
  ada.prefs.SELF_DESTRUCTION_ID.of(ada.userNumber).set(rule.selfDestruct);
  // One hour ahead, in milliseconds. The exact number is compared later, so even a small shift of
  // the deadline would show.
  const soon = Date.now() + 3_600_000;
  deadline.set(soon);
  ada.demandPin();
  await ada.savePin(NEW_PIN, recovery.recoveryMeta);
  await ada.handlePinCallback(NEW_PIN);
  // The app is left while the code is still due, and the deadline has to stay as it was. Once
  // passSecondStep is through, it has to be later than that.
  ada.device.setAppState("background");
  expect(deadline.get()).toBe(soon);
  ada.device.setAppState("active");
  await ada.mailSignInCode();
  await ada.passSecondStep(await server.lastMailedCode());
  expect(deadline.get()).toBeGreaterThan(soon);
});

test("its owner gives the code, and is in", async () => {
  const { server, ada, recovery } = await foundPhone();
  ada.demandPin();
  await ada.savePin(NEW_PIN, recovery.recoveryMeta);
  await ada.handlePinCallback(NEW_PIN);
  await ada.mailSignInCode();
  expect(await ada.passSecondStep(await server.lastMailedCode())).toEqual({ kind: "ok" });
  expect(ada.mayShowChats()).toBe(true);
  // Asks the server too, so that the new PIN is shown to hold there and not just on the phone.
  await ok(ada.apiService.verifyPin({ pin: await createHash(NEW_PIN) }));
});

test("nor does it matter that the PIN which somebody has chosen is longer than his own", async () => {
  const { ada, recovery } = await foundPhone();
  ada.demandPin();
  // Six digits against four: digitPin goes to 6 with the new PIN, and back to 4 once the owner's
  // PIN is accepted.
  await ada.savePin(typed("793179"), recovery.recoveryMeta);
  expect(ada.globalState.digitPin).toBe(6);
  expect(await ada.handlePinCallback(PIN)).toMatchObject({ isAccepted: true });
  expect(ada.globalState.digitPin).toBe(4);
});

/**
 * Two kinds of account times three places give six cases. The first label also steers the test:
 * "none" makes foundPhone leave out the password, and the phrase is the proof.
 */
const RETURNS = [true, false].flatMap((hasPassword) =>
  (["at the page of a start", "at the lock", "before the phone has a line"] as const).map(
    (where) => [hasPassword ? "a password of its own" : "none", where] as const,
  ),
);

test.each(RETURNS)(
  "with %s, the owner who is back types his own PIN %s, and no other opens the phone again",
  async (password, where) => {
    const { server, ada, recovery } = await foundPhone(password !== "none");
    ada.demandPin();
    // Killed before it hears that the server has the new PIN.
    const mend = dropRequests("POST users/changepin", "back");
    await ada.savePin(NEW_PIN, recovery.recoveryMeta).catch(() => {});
    // Offline before mend is called, so that ending the loss leaves no gap in which this phone
    // could reach the server.
    ada.device.setConnected(false);
    ada.transport.disconnectSocket();
    mend();
    const phone = await ada.restart();
    await phone.corvelService.init();
    phone.demandPin();

    // Here he types his PIN once while offline. The phone must be locked all the same after
    // refreshUser, and he types it again below.
    if (where === "before the phone has a line") await phone.handlePinCallback(PIN);
    phone.device.setConnected(true);
    await phone.refreshUser(phone.corvelService.get());
    expect(phone.mayShowChats()).toBe(false);
    expect(phone.isAppLocked()).toBe(true);
    if (where === "at the page of a start") await phone.checkPin(PIN, "signIn");
    else expect(await phone.handlePinCallback(PIN)).toMatchObject({ isAccepted: true });
    await phone.mailSignInCode();
    await phone.passSecondStep(await server.lastMailedCode());

    await phone.apiService.getAuthToken(true);
    // NEW_PIN goes first, so that the last entry before mayShowChats is the one that opens the
    // phone.
    expect(await enter(phone, NEW_PIN)).toBe(false);
    expect(await enter(phone, PIN)).toBe(true);
    expect(phone.mayShowChats()).toBe(true);
  },
);
