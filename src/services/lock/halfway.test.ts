/**
 * Somebody who has found the phone, and knows a proof, has chosen a PIN there. It waits for the mailed code while the
 * owner, at his laptop, changes something.
 */
import { ok } from "@testing/phones/accounts";
import { eventually, say, textsOf } from "@testing/phones/chatting";
import { befriend, copyRecord, openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  load as loadGuarded,
  openGuarded,
  openGuardedWith,
  PIN,
  REVERSE_PIN,
  switchOnDecoyPin,
  switchOnReversePin,
} from "@testing/phones/security";
import { expect, test } from "vitest";
import { typed } from "@/core/typed";

/**
 * The finder's choice. Read backwards it is 1397, which a later test types to see that it erases
 * nothing.
 */
const CHOSEN_PIN = typed("7931");
/**
 * Plays two parts: the owner's new PIN when the laptop changes it, and a plainly wrong PIN in the
 * test of the decoy without a line.
 */
const NEXT_PIN = typed("1379");
/**
 * Six digits, so that the new PIN and the decoy PIN differ in length.
 */
const LONG_PIN = typed("793164");
const PHRASE = "seven quiet herons";

const load = async () => ({
  ...(await loadGuarded()),
  ...(await import("@/account/changePin/savePin")),
  ...(await import("@/account/twoStep/codes")),
  ...(await import("@/account/verifyPin/checkPin")),
  ...(await import("@/core/appLock")),
  ...(await import("@/core/state/proofs")),
  ...(await import("@/core/changedPin")),
  ...(await import("../session/serverCopy")),
});

/**
 * Gives one account on two devices: the phone that will be found, and the owner's laptop.
 */
async function openTwo() {
  const server = await openServer();
  const ada = await openGuardedWith(server, load);
  await ok(ada.apiService.setRecoveryPhrase({ phrase: PHRASE, PhraseHint: "" }));
  const email = "ada@example.org";
  // Written straight into the server's store, which tells the phone nothing; hence the matching
  // record that is set on the phone just below.
  server.store.accounts.update(ada.userNumber, { twoStepEmail: email, isPsdChange: true });
  const record = { isEnabledTwoFactor: true, is2FAVerified: true, email, isPsdChange: true };
  await ada.corvelService.set(record);
  const laptop = await ada.openSecondDevice();
  // Copied after the record is complete, so that the laptop starts with the two-step fields as
  // well.
  await copyRecord(ada, laptop);
  // The laptop saves a PIN later without handing over any proof, so its owner has to be admitted
  // beforehand.
  laptop.admitOwner(ada.userNumber, PIN);
  return { server, ada, laptop };
}

/**
 * Chooses a PIN as somebody does who can't type the present one: the PIN is demanded, and the
 * recovery phrase from `openTwo` proves the right to replace it.
 */
async function replacePin(ada: Phone, pin = CHOSEN_PIN): Promise<void> {
  ada.demandPin();
  await ada.savePin(pin, { type: "phrase", meta: PHRASE, code: "" });
}

/**
 * Goes one step further than `replacePin` and types the new PIN at the lock, asking not to be
 * asked again. The result isn't checked here, as the mailed code is still owed.
 */
async function choosePin(ada: Phone, pin = CHOSEN_PIN): Promise<void> {
  await replacePin(ada, pin);
  await enter(ada, pin, true);
}

type Phone = Awaited<ReturnType<typeof openTwo>>["ada"];

/**
 * What the owner does at the laptop. The keys become part of the test titles, and the first test
 * compares one of them to know which PIN is his afterwards.
 */
const CHANGES: Record<string, (laptop: Phone) => Promise<unknown>> = {
  "two-step verification is off": (laptop) => laptop.apiService.disableTwoFactor(laptop.userNumber),
  "another phrase holds": (laptop) =>
    ok(laptop.apiService.setRecoveryPhrase({ phrase: "another", PhraseHint: "" })),
  "another PIN holds": (laptop) => laptop.savePin(NEXT_PIN),
};

/**
 * Each entry returns the phone to go on with, because a restart gives a new object and the former
 * one has ended.
 */
const MEANWHILE: Record<string, (ada: Phone) => Promise<Phone>> = {
  "was online": async (ada) => ada,
  // The line is cut before the restart, so the phone can't ask the server. The record has to be
  // loaded before the changed PIN is recalled.
  async "was started anew without a line"(ada) {
    await ada.goOffline();
    const started = await ada.restart();
    started.forgetProofs();
    await started.corvelService.init();
    started.recallChangedPin();
    return started;
  },
};

/**
 * Three changes times two states make six cases.
 */
const cases = Object.keys(CHANGES).flatMap((change) =>
  Object.keys(MEANWHILE).map((state) => ({ change, state })),
);

test.each(cases)(
  "once $change, a found phone that $state opens for its owner's PIN, and not for another's",
  async ({ change, state }) => {
    const { ada, laptop } = await openTwo();
    await choosePin(ada);
    // Both tables are looked up by their own keys, so an entry is found each time; the fallback
    // and the `?.` are there for the type of the lookup.
    const phone = (await MEANWHILE[state]?.(ada)) ?? ada;
    await CHANGES[change]?.(laptop);

    // The phone has to hear of the laptop's change before its lock is looked at: first the line,
    // then a fresh token, then the connection and the settings that follow from it.
    phone.line.restore();
    await phone.apiService.getAuthToken(true);
    await phone.goOnline();
    await phone.settingsFollowed();
    phone.checkSixDigit();
    expect(phone.mayShowChats()).toBe(false);
    expect(await enter(phone, CHOSEN_PIN)).toBe(false);
    expect(phone.mayShowChats()).toBe(false);
    // His PIN differs in one case out of three. Otherwise it is still the first one, although
    // another has been typed into the phone since.
    const own = change === "another PIN holds" ? NEXT_PIN : PIN;
    expect(await enter(phone, own)).toBe(true);
  },
);

// The code is accepted and yet shows no chats: the PIN chosen here was proved by a phrase that has
// been replaced since, so the owner's own PIN has to follow.
test("an owner who gives the code on such a phone, after a change of the phrase, opens it with his own PIN", async () => {
  const { server, ada, laptop } = await openTwo();
  await choosePin(ada);
  await CHANGES["another phrase holds"]?.(laptop);
  await ada.mailSignInCode();
  expect(await ada.passSecondStep(await server.lastMailedCode())).toEqual({ kind: "ok" });
  expect(ada.mayShowChats()).toBe(false);
  expect(await enter(ada, CHOSEN_PIN)).toBe(false);
  expect(await enter(ada, PIN)).toBe(true);
  expect(ada.mayShowChats()).toBe(true);
});

// The two places where a PIN is typed, the lock of a running app and the page of a start, must
// treat the owner alike.
test.each<[string, (ada: Phone) => Promise<unknown>]>([
  ["lock", (ada) => enter(ada, PIN)],
  ["start", (ada) => ada.checkPin(PIN, "signIn")],
])(
  "an owner who types his own PIN there at the %s needs no code, and is asked again at each return, whatever the other has chosen",
  async (_, typeOwn) => {
    const { ada } = await openTwo();
    await choosePin(ada);
    await typeOwn(ada);
    expect(ada.mayShowChats()).toBe(true);
    // `choosePin` asked for the skip window. If that still held, the lock would stay down here and
    // the finder could come back without any PIN.
    ada.checkSixDigit();
    expect(ada.mayShowChats()).toBe(false);
  },
);

test("an owner who has forgotten nothing, and chooses there the very PIN that she has, needs no code for it, nor for its reverse", async () => {
  const { ada } = await openTwo();
  await switchOnReversePin(ada);
  await replacePin(ada, PIN);
  expect(await enter(ada, PIN)).toBe(true);
  expect(ada.mayShowChats()).toBe(true);

  // Replaced once more, so that the reverse PIN, too, is typed right after such a change.
  await replacePin(ada, PIN);
  await enter(ada, REVERSE_PIN);
  expect([ada.isConcealing(), ada.isCodeOwed()]).toEqual([true, false]);
});

// Rows without a third value leave the laptop idle; the last one replaces the phrase before the
// reverse PIN is typed.
test.each<[string, (ada: Phone) => Promise<unknown>, change?: string]>([
  ["lock", (ada) => enter(ada, REVERSE_PIN)],
  ["start", (ada) => ada.checkPin(REVERSE_PIN, "signIn")],
  ["lock once another phrase holds", (ada) => enter(ada, REVERSE_PIN), "another phrase holds"],
])(
  "the owner's reverse PIN, typed there at the %s, erases the chats here and at her friends'",
  async (_, typeIt, change = "") => {
    const { server, ada, laptop } = await openTwo();
    const ben = await openGuarded(server, "Ben");
    await befriend(ada, ben);
    await say(ada, ben, "see you at nine");
    // Switched on before the other PIN is chosen, so it belongs to the owner's PIN and has to go
    // on doing so.
    await switchOnReversePin(ada);
    await choosePin(ada);
    await CHANGES[change]?.(laptop);
    await typeIt(ada);
    expect([ada.isConcealing(), ada.isCodeOwed()]).toEqual([true, false]);
    // The friend's copy goes by way of the server, so both sides are polled instead of being read
    // once.
    await eventually(() => textsOf(ben, ada)).toEqual([]);
    await eventually(() => textsOf(ada, ben)).toEqual([]);
  },
);

test("whoever has chosen a PIN there doesn't have the chats erased by typing it backwards", async () => {
  const { ada } = await openTwo();
  await switchOnReversePin(ada);
  await choosePin(ada);
  // 1397 is the chosen 7931 backwards. It must be refused as a wrong PIN, and not open an empty
  // app.
  expect([await enter(ada, typed("1397")), ada.isConcealing()]).toEqual([false, false]);
});

// Rows without a PIN of their own fall back on the four digits of `CHOSEN_PIN`; the last one
// checks that a longer PIN doesn't shut the decoy out.
test.each<[string, (ada: Phone) => Promise<unknown>, pin?: typeof PIN]>([
  ["lock", (ada) => enter(ada, DECOY_PIN)],
  ["start", (ada) => ada.checkPin(DECOY_PIN, "signIn")],
  ["lock beside a longer PIN", (ada) => enter(ada, DECOY_PIN), LONG_PIN],
])(
  "the decoy PIN, typed there at the %s, opens an empty chat list, and its owner's PIN the chats after that",
  async (_, typeIt, pin) => {
    const { ada } = await openTwo();
    await switchOnDecoyPin(ada);
    await choosePin(ada, pin);
    await ada.followServer();
    await typeIt(ada);
    expect([ada.isConcealing(), ada.isCodeOwed()]).toEqual([true, false]);
    expect(ada.navigations.at(-1)).toMatchObject({ routeName: "messages", params: { chats: [] } });
    expect(await enter(ada, PIN)).toBe(true);
    expect(ada.mayShowChats()).toBe(true);
    // The decoy has stayed on, so there is nothing to tell its owner. The test of the mailed code
    // below expects the opposite.
    expect(ada.prefs.DECOY_PIN_DISABLED_POPUP.of(ada.userNumber).get()).toBe(false);
  },
);

test("once that decoy was typed there, a wrong PIN is one without a line, too, as after the real PIN", async () => {
  const { ada } = await openTwo();
  await switchOnDecoyPin(ada);
  await choosePin(ada);
  await enter(ada, DECOY_PIN);
  await ada.goOffline();
  ada.checkSixDigit();
  // A warning and no alert mean that the phone judged the PIN by itself. Had it needed the server,
  // the entry would have failed with an alert and without `wrongAttempt`.
  expect(await ada.handlePinCallback(NEXT_PIN)).toMatchObject({ wrongAttempt: {} });
  expect(ada.alerts()).toEqual([]);
});

// Until the code comes, the new PIN doesn't hold and the decoy stays. Passing the second step
// makes it hold, which is when the decoy is switched off and the notice becomes due.
test("a decoy PIN of another length ends once the code for the new PIN has come, and its owner hears of it", async () => {
  const { server, ada } = await openTwo();
  await switchOnDecoyPin(ada);
  await choosePin(ada, LONG_PIN);
  await ada.mailSignInCode();
  expect(await ada.passSecondStep(await server.lastMailedCode())).toEqual({ kind: "ok" });
  expect(ada.corvelService.get().isDecoyPinEnabled).toBe(false);
  expect(ada.prefs.DECOY_PIN_DISABLED_POPUP.of(ada.userNumber).get()).toBe(true);
});

test("what waits on such a phone leaves once its owner's PIN is typed, though he had changed that elsewhere before", async () => {
  const { server, ada, laptop } = await openTwo();
  const ben = await openGuarded(server, "Ben");
  await befriend(ada, ben);
  await say(ada, ben, "see you at nine");
  await ada.goOffline();
  // Written without a line, so it waits on the phone. It is the text whose departure the rest of
  // the test follows.
  await ada.sendText({ to: ben.userNumber, text: "I lost my phone" });
  await laptop.savePin(NEXT_PIN);
  ada.line.restore();
  await ada.apiService.getAuthToken(true);
  await ada.goOnline();
  await choosePin(ada);
  await CHANGES["two-step verification is off"]?.(laptop);
  await ada.apiService.getAuthToken(true);
  await ada.goOnline();
  await say(ben, ada, "where are you?");
  await eventually(() => textsOf(ada, ben)).toContain("where are you?");
  // Ben's later text has already reached the locked phone, so the line works, and the waiting text
  // stays back for want of the owner's PIN.
  expect(await textsOf(ben, ada)).toEqual(["see you at nine", "where are you?"]);
  expect(await enter(ada, NEXT_PIN)).toBe(true);
  // The waiting text comes last at Ben's, although it was written before his question.
  const texts = ["see you at nine", "where are you?", "I lost my phone"];
  await eventually(() => textsOf(ben, ada)).toEqual(texts);
});

// The counterpart of the test above: here the new PIN is confirmed by the mailed code, and that
// releases the waiting text just as the owner's own PIN does there.
test("what an owner wrote before he forgot his PIN leaves once he has given the code for another", async () => {
  const { server, ada } = await openTwo();
  const ben = await openGuarded(server, "Ben");
  await befriend(ada, ben);
  await say(ada, ben, "see you at nine");
  await ada.goOffline();
  await ada.sendText({ to: ben.userNumber, text: "on my way" });
  ada.line.restore();
  // The first request may still meet the broken line.
  await ada.apiService.getAuthToken(true).catch(() => ada.apiService.getAuthToken(true));
  await choosePin(ada);
  await ada.goOnline();
  await ada.mailSignInCode();
  expect(await ada.passSecondStep(await server.lastMailedCode())).toEqual({ kind: "ok" });
  expect(ada.mayShowChats()).toBe(true);
  await eventually(() => textsOf(ben, ada)).toEqual(["see you at nine", "on my way"]);
});
