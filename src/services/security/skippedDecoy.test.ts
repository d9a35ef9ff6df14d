/*
 * Plays through what becomes of the skip window when it was the decoy PIN that asked not to be
 * asked again. The cases start from openedByDecoy, which leaves a phone in the empty app with the
 * window open; where one restarts it with startAnew, the checks have to go on with the phone that
 * this returns. The outcome is read as a pair, locked and concealing, so that a phone with the
 * real chats open, [false, false], matches neither LOCK nor EMPTY_APP.
 */
import { eventually } from "@testing/phones/chatting";
import { befriend, openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  load,
  openGuarded,
  openGuardedWith,
  PIN,
  REVERSE_PIN,
  switchOnDecoyPin,
} from "@testing/phones/security";
import { expect, test } from "vitest";

const HOUR_MS = 3_600_000;

/** Somebody has typed the decoy PIN, and asked not to be asked again. Its owner had wanted that. */
async function openedByDecoy() {
  const server = await openServer();
  const ada = await openGuardedWith(server, async () => ({
    ...(await load()),
    ...(await import("@/core/appLock")),
    ...(await import("@/core/state/proofs")),
    ...(await import("./dontAsk")),
    ...(await import("./skipWindow")),
  }));
  // Ben gives the account a chat with a name, by which a leak into the empty app would show.
  await befriend(ada, await openGuarded(server, "Ben"));
  await switchOnDecoyPin(ada);
  await enter(ada, PIN);
  // The third argument asks not to be asked again, which opens the decoy's window.
  expect(await enter(ada, DECOY_PIN, true)).toBe(true);
  return ada;
}

type Phone = Awaited<ReturnType<typeof openedByDecoy>>;

async function startAnew(phone: Phone): Promise<Phone> {
  // What the settings still have to write must be stored before the restart, since the next start
  // judges the window by it.
  await phone.device.settings.flush();
  await phone.goOffline();
  const next = await phone.restart();
  // The test's phone starts with its chats open.
  next.forgetProofs();
  return next;
}

/**
 * Runs the lock's check once, then returns an expectation that is retried, since the empty app
 * opens asynchronously.
 */
const opens = (phone: Phone) => {
  phone.checkSixDigit();
  return eventually(() => [phone.isAppLocked(), phone.isConcealing()]);
};
const [LOCK, EMPTY_APP] = [
  [true, false],
  [false, true],
];

test("after a decoy PIN nobody is asked again either, and a start leads back to the empty app", async () => {
  const ada = await openedByDecoy();
  ada.device.setAppState("background");
  ada.device.setAppState("active");
  await opens(ada).toEqual(EMPTY_APP);

  const next = await startAnew(ada);
  await opens(next).toEqual(EMPTY_APP);
  await eventually(() => next.navigations.at(-1)).toMatchObject({ params: { chats: [] } });
  expect(JSON.stringify(next.navigations)).not.toContain("Ben");
  // The settings ask for the PIN, and say the same as after the real one.
  expect([await next.passesAsPin(PIN), await next.passesAsPin(DECOY_PIN)]).toEqual([false, true]);
  expect([next.isPinSkipped(), next.getDontAskChoice()]).toEqual([true, true]);

  await next.stopSkippingPin();
  next.checkSixDigit();
  expect([next.isAppLocked(), next.getDontAskChoice()]).toEqual([true, false]);
  await enter(next, PIN);
  expect([next.mayShowChats(), next.isPinSkipped()]).toEqual([true, false]);
});

test("another length that is chosen in the empty app holds there from the next start on, and not for its owner", async () => {
  const ada = await openedByDecoy();
  ada.setDontAskHours(168);
  // The duration is kept in minutes: 168 hours are 10,080, and the 12 found at first are 720.
  const hours = ({ globalState }: Phone) => globalState.disablePinDuration / 60;
  expect(hours(ada)).toBe(12);
  const next = await startAnew(ada);
  await opens(next).toEqual(EMPTY_APP);
  // The lock offers the same, whoever comes back.
  expect(hours(next)).toBe(168);
  await next.closeSkipWindow();
  await enter(next, PIN, true);
  expect([hours(next), hours(await startAnew(next))]).toEqual([12, 12]);
});

test("the owner who finds the switch on, as the decoy has left it, is asked again all the same", async () => {
  const ada = await openedByDecoy();
  // Closing the window leaves the choice on, which this case needs; stopSkippingPin would turn
  // that off as well.
  await ada.closeSkipWindow();
  ada.checkSixDigit();
  expect(ada.getDontAskChoice()).toBe(true);
  await ada.handlePinCallback(PIN, ada.getDontAskChoice());
  ada.checkSixDigit();
  expect([ada.isAppLocked(), ada.getDontAskChoice()]).toEqual([true, false]);
  // This time he has turned it on himself.
  await ada.handlePinCallback(PIN, true);
  ada.checkSixDigit();
  expect([ada.isAppLocked(), ada.mayShowChats()]).toEqual([false, true]);
});

// Each change is made after the restart and before the lock's check. The window lasts 12 hours, so
// 13 are past its end, and one hour back exceeds the five minutes allowed for a corrected clock.
// For a decoy's window, the account's row and note must both say no: with the row put back they
// read [true, false], which includes true, so the window counts as half closed.
test.each<[string, (phone: Phone) => unknown]>([
  ["its time is over", ({ globalState }) => (globalState.timeOffsetInMiliSeconds = 13 * HOUR_MS)],
  ["the clock was set back", ({ globalState }) => (globalState.timeOffsetInMiliSeconds = -HOUR_MS)],
  ["the decoy PIN was given up", (ada) => ada.corvelService.set({ isDecoyPinEnabled: false })],
  ["it is another one", (ada) => ada.corvelService.set({ decoyPin: "another" })],
  ["the account's row was put back", (ada) => ada.corvelService.set({ pinDisabled: true })],
  [
    "the account's note was put back",
    ({ prefs, userNumber: user }) => prefs.pinDisabled.of(user).save({ user, pinDisabled: true }),
  ],
  ["an earlier window wasn't closed for certain", (ada) => ada.device.lastNote.set(true)],
  [
    "others have to hear of a reverse PIN",
    (ada) => ada.prefs.REVERSE_PIN_AT.of(ada.userNumber).save(1),
  ],
  ["the PIN was changed elsewhere", ({ globalState }) => (globalState.isPinChanged = true)],
  ["somebody has logged out", (ada) => ada.closeSkipWindow()],
])("the next start asks for the PIN if %s", async (_, change) => {
  const next = await startAnew(await openedByDecoy());
  await change(next);
  await opens(next).toEqual(LOCK);
});

test("a start that asks for the password does so before the empty app, too", async () => {
  const next = await startAnew(await openedByDecoy());
  await next.corvelService.set({ isPassCodeEnabled: true });
  await opens(next).toEqual([true, true]);
  expect(next.isCoverShown("isPassCodeSecurityVisible")).toBe(true);
});

test("a real PIN ends it, and a reverse PIN opens nothing for later", async () => {
  const ada = await openedByDecoy();
  await ada.closeSkipWindow();
  await enter(ada, PIN);
  await enter(ada, PIN, true);
  const next = await startAnew(ada);
  next.checkSixDigit();
  await eventually(next.mayShowChats).toBe(true);

  await next.corvelService.set({ isReversePinEnabled: true });
  await next.closeSkipWindow();
  // Though it asks not to be asked again, the reverse PIN leaves the next check locked.
  await enter(next, REVERSE_PIN, true);
  next.checkSixDigit();
  expect(next.isAppLocked()).toBe(true);
});
