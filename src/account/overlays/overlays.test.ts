/*
 * These tests drive the covers that can lie over an open account: the password lock, the biometric
 * gate, the PIN that stands in for it, and the no-network page. Each test opens a phone of its own
 * on a scripted server and merges the functions of many modules into one object, `ada`. It then
 * acts through PIN entry, local events and a line that can be cut, and reads the outcome mainly
 * from `isAppLocked` and `mayShowChats`. Tests of the no-network page set `stealthWipeout` first,
 * as no check covers anything without it, and many replace `checkHeartBeat` to decide when the
 * server answers.
 */
import { eventually } from "@testing/phones/chatting";
import { openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  load,
  openGuardedWith,
  PIN,
  switchOnDecoyPin,
} from "@testing/phones/security";
import { expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { typed } from "@/core/typed";
import { passwordDigest } from "@/wire/digest";
import { ExpectedError } from "@/wire/expected";

/**
 * The leading space belongs to the password: without it the trimmed form would be right as well,
 * and the first test would prove nothing.
 */
const PASSWORD = " open sesame";

/**
 * Opens a phone on a new server. The modules are spread into one object, so where two export the
 * same name, the later one in this list wins.
 */
async function guarded() {
  const server = await openServer();
  const ada = await openGuardedWith(server, async () => ({
    ...(await load()),
    ...(await import("@/calls/lifecycle")),
    ...(await import("@/core/appLock")),
    ...(await import("@/core/channels")),
    ...(await import("@/core/prefs")),
    ...(await import("@/core/state/calls")),
    ...(await import("@/core/state/proofs")),
    ...(await import("@/core/state/socket")),
    ...(await import("@/services/links/launch")),
    ...(await import("@/transport/commands")),
    ...(await import("./biometricGate")),
    ...(await import("./passwordLock")),
    ...(await import("./stealthCheck")),
    ...(await import("@/messaging/control/ports")),
  }));
  const start = () => ada.emitLocalEvent(ada.EListners.passCodeSecurityListner, true);
  return { ada, start };
}

/**
 * Leaves the phone with its PIN typed and only the password owed. The digest is made from the
 * account's number as well as the password, so it must be computed for this very account. Proofs
 * given so far are forgotten, as the password is switched on only after the phone was opened.
 */
async function askingForPassword() {
  const { ada } = await guarded();
  const password = await passwordDigest(ada.userNumber, PASSWORD);
  await ada.corvelService.set({ isPassCodeEnabled: true, password });
  ada.forgetProofs();
  await enter(ada, PIN);
  return ada;
}

test("the password lock outlasts the PIN, and opens for the password exactly as it was set", async () => {
  const ada = await askingForPassword();
  await ada.verifyPassCode(typed(PASSWORD.trim()));
  expect(ada.isAppLocked()).toBe(true);

  await ada.verifyPassCode(typed(PASSWORD));
  expect(ada.isAppLocked()).toBe(false);
  // The trimmed guess was counted as wrong, so this shows that the right password also wipes the
  // count.
  expect(await ada.dbService.getLockedAccount(ada.userNumber)).toBeNull();
});

test.each([
  { who: "its owner", last: PASSWORD, isIn: true },
  { who: "anybody else", last: "four", isIn: false },
])("after three wrong passwords, the fourth tells $who, whatever PIN came between", async (row) => {
  const ada = await askingForPassword();
  await ada.verifyPassCode(typed("one"));
  await ada.verifyPassCode(typed("two"));
  // A right PIN between the guesses must not reset the password's count. If it did, "three" would
  // be the first wrong guess again, with no warning, and "four" the second, with no sign-out.
  expect(await enter(ada, PIN)).toBe(true);
  await ada.verifyPassCode(typed("three"));

  await ada.verifyPassCode(typed(row.last));
  // The fourth wrong guess signs the account out, so there is no current user, and nothing is left
  // to lock.
  expect([ada.globalState.currentUser, ada.isAppLocked()]).toEqual(
    row.isIn ? [ada.userNumber, false] : [null, false],
  );
  // The right password shows no alert of its own, so the owner's latest is still the warning that
  // "three" brought.
  await eventually(() => ada.alerts().at(-1)).toMatch(
    row.isIn ? /1 try left/ : /Too many wrong tries/,
  );
});

test("a phone says when the next wrong password costs more than another try", async () => {
  const ada = await askingForPassword();
  for (const guess of ["one", "two", "three"]) await ada.verifyPassCode(typed(guess));
  const wrong = "Wrong password. Try again.";
  // Only the third alert carries the warning: with three wrong guesses counted, `refuse` looks up
  // attempt 3 + 1 = 4 and finds a lockout there.
  const warning = new RegExp(`^${wrong}\\n\\n1 try left\\..* logged out\\.$`);
  await eventually(ada.alerts).toEqual([wrong, wrong, expect.stringMatching(warning)]);
});

test("the biometric gate covers at once, asks once for each return, and stays when refused", async () => {
  const { ada, start } = await guarded();
  const { biometrics } = ada.device;
  vi.spyOn(biometrics, "isSupported").mockResolvedValue({ available: true });
  const prompt = vi.spyOn(biometrics, "authenticateBiometric");
  // This is the standing answer. The refusal queued further down with `mockResolvedValueOnce` is
  // used up by one prompt, after which this one holds again.
  prompt.mockResolvedValue({ status: "ok" });
  ada.prefService.setSetting("isBiometricEnabledForUnlock", true);
  start();
  // Read without waiting: the gate has to cover before the prompt has had time to answer.
  expect(ada.isAppLocked()).toBe(true);
  await eventually(ada.isAppLocked).toBe(false);

  prompt.mockResolvedValueOnce({ status: "error" });
  ada.emitLocalEvent(ada.EListners.appStateListner, "background");
  expect(ada.isAppLocked()).toBe(true);
  ada.emitLocalEvent(ada.EListners.appStateListner, "active");
  // The second "active" comes without a "background" before it, so it is no new return and must
  // not bring another prompt.
  ada.emitLocalEvent(ada.EListners.appStateListner, "active");
  // Settled results are counted rather than calls, so that the refusal has arrived before the lock
  // is read. The two are the prompt at the start and the one for the return.
  await eventually(() => prompt.mock.settledResults.length).toBe(2);
  expect(ada.isAppLocked()).toBe(true);

  await ada.onTouchIdPress();
  // The press is the third prompt, and it gets the standing "ok" again.
  expect([ada.isAppLocked(), prompt.mock.calls.length]).toEqual([false, 3]);
});

test("a call keeps the gate away, and one that ends while nobody looks leaves the app behind it", async () => {
  const { ada } = await guarded();
  ada.prefService.setSetting("isBiometricEnabledForUnlock", true);
  const inCall = (isOn: boolean) => ada.callState.set({ answerdCall: isOn, isCallUIShown: isOn });
  inCall(true);
  inCall(false);
  // A call that began and ended with the app in view is no reason to cover it.
  expect(ada.isAppLocked()).toBe(false);

  inCall(true);
  // The device's state and the event are set apart: code that asks for the current state and code
  // that listens for the change must both learn that the app was left.
  ada.device.setAppState("background");
  ada.emitLocalEvent(ada.EListners.appStateListner, "background");
  expect(ada.isAppLocked()).toBe(false);
  inCall(false);
  // The gate that was held off for the call comes up as the call ends, with no further event from
  // the app's state.
  expect(ada.isAppLocked()).toBe(true);
});

test.each([
  { call: "only rings", isTaken: false, isOpen: false },
  { call: "was accepted", isTaken: true, isOpen: true },
])(
  "whoever comes back to an app that was left while a call $call is behind the gate by its end",
  async ({ isTaken, isOpen }) => {
    const { ada } = await guarded();
    // Biometrics refuse throughout, so no prompt can lift the gate and blur what is expected
    // below.
    ada.device.answers.biometrics = "error";
    await enter(ada, PIN, true);
    ada.prefService.setSetting("isBiometricEnabledForUnlock", true);
    const person = { userNumber: "111111111", userName: "Ben", imageUrl: "" };
    const { key = 0 } =
      ada.beginCall({ person, incomingId: "7", path: "script", isAudio: true }) ?? {};
    // The phase is all that sets the two rows apart: without this step the call is still ringing.
    if (isTaken) ada.updateCall(key, { phase: "connecting" });
    for (const state of ["background", "active"] as const) {
      ada.emitLocalEvent(ada.EListners.appStateListner, state);
    }
    // An accepted call keeps the app open for whoever returns to it, a ringing one doesn't. Once
    // the call has ended, both rows are behind the gate.
    expect(ada.mayShowChats()).toBe(isOpen);
    ada.endCall(key, "finished");
    expect(ada.mayShowChats()).toBe(false);
  },
);

test("in place of the gate the PIN is asked for, skip window or not, and nothing tells the real one from a decoy", async () => {
  const { ada, start } = await guarded();
  vi.spyOn(ada.device.biometrics, "isSupported").mockResolvedValue({ available: true });
  vi.spyOn(ada.device.biometrics, "authenticateBiometric").mockResolvedValue({ status: "error" });
  await switchOnDecoyPin(ada);
  await enter(ada, PIN, true);
  ada.prefService.setSetting("isBiometricEnabledForUnlock", true);

  // Both PINs go through the same steps with the same expected values, so a difference that gave
  // the decoy away would fail one of the rounds.
  for (const pin of [DECOY_PIN, PIN]) {
    start();
    ada.proveByPin();
    // The gate itself is gone and yet the app stays locked, as the PIN is now owed in its place.
    expect([ada.globalState.showedFaceID, ada.isAppLocked()]).toEqual([false, true]);
    await ada.unlockIfWaived();
    // A waiver that would otherwise spare the PIN doesn't count once the PIN stands in for the
    // gate.
    expect(ada.isAppLocked()).toBe(true);
    await ada.handlePinCallback(pin, true);
    expect(ada.isAppLocked()).toBe(false);
    expect(ada.alerts()).toEqual([]);
  }
});

test("the gate gives way to the server's PIN check", async () => {
  const { ada } = await guarded();
  vi.spyOn(ada.device.biometrics, "isSupported").mockResolvedValue({ available: true });
  ada.prefService.setSetting("isBiometricEnabledForUnlock", true);
  // With no PIN kept on the phone there is nothing to type in place of the gate. So `proveByPin`
  // ends with the app unlocked here, where the test before this one finds it still locked.
  await ada.corvelService.set({ pin: null, digitPin: null });
  ada.shutChats();
  ada.giveWayToStart();
  ada.emitLocalEvent(ada.EListners.appStateListner, "background");
  expect(ada.isAppLocked()).toBe(true);

  ada.proveByPin();
  expect(ada.isAppLocked()).toBe(false);
});

/**
 * Prepares a group chat that a push can name. `cover` puts the no-network page up and only then
 * sets the push id, so that the tap waits under the page. The port that would open the chat is
 * replaced by a mock that records its calls.
 */
async function withTappedGroup() {
  const { ada } = await guarded();
  const openQuickGroupChat = vi.fn();
  Object.assign(ada.controlPorts, { openQuickGroupChat });
  const chatId = "111222333_1700000000000";
  await ada.dbService.addConversation({ chatId, isGroup: true, pushId: "GROUP_1" });
  async function cover(): Promise<void> {
    await ada.corvelService.set({ stealthWipeout: true });
    // Fails a single time: the next check reaches the scripted server again and can lift the page.
    vi.spyOn(ada.apiService, "checkHeartBeat").mockRejectedValueOnce(new ExpectedError("Offline"));
    await ada.validateStealthWipeout();
    ada.globalState.setPushId = "GROUP_1";
  }
  return { ada, chatId, cover, openQuickGroupChat };
}

test("a notification that was tapped on the no-network page opens its chat once that lifts", async () => {
  const { ada, chatId, cover, openQuickGroupChat } = await withTappedGroup();
  await enter(ada, PIN, true);
  await cover();
  await ada.unlockIfWaived();
  // The waiver concerns the PIN. It must not take the no-network page away.
  expect(ada.isAppLocked()).toBe(true);
  await ada.validateStealthWipeout();
  // The exact list also proves that the chat is opened once and not again by a later unlock.
  await eventually(() => openQuickGroupChat.mock.calls).toEqual([[chatId, { isFromBanner: true }]]);
});

test("an app that is open when its line is cut shows nothing until the line is back", async () => {
  const { ada } = await guarded();
  await ada.corvelService.set({ stealthWipeout: true });
  await ada.goOffline();
  await eventually(ada.isAppLocked).toBe(true);
  await ada.goOnline();
  await eventually(ada.isAppLocked).toBe(false);
});

test("whoever cuts the line of an open decoy sees what he would see in the real app, and nobody is online for it", async () => {
  const { ada } = await guarded();
  await switchOnDecoyPin(ada);
  await enter(ada, DECOY_PIN);
  const { socketState } = ada;
  // A start may come to it only once the decoy is open.
  ada.startSocketListner();
  // An open decoy has no connection, so its socket rests at "idle". Offline it has to read
  // "connecting", and with the network back it goes to "idle" again without ever connecting.
  await eventually(socketState.get).toBe("idle");
  await ada.goOffline();
  await eventually(socketState.get).toBe("connecting");
  ada.line.restore();
  ada.device.setConnected(true);
  await eventually(socketState.get).toBe("idle");

  await ada.corvelService.set({ stealthWipeout: true });
  // The setting alone covers nothing; it takes a check to do that.
  expect(ada.isAppLocked()).toBe(false);
  await ada.goOffline();
  await eventually(ada.isAppLocked).toBe(true);
  // The link is opened while the page covers the decoy. Its answer is awaited after the line is
  // back, as `showCover` takes up waiting work in an open decoy too.
  await ada.handleOpenedLink("https://y.example/invite/key");
  ada.line.restore();
  ada.device.setConnected(true);
  await eventually(ada.alerts).toEqual([expect.stringMatching(/can’t be used any more/)]);
});

test("whoever opens the app within the PIN's time puts a self-destruct off, though no line shows the chats", async () => {
  const { ada } = await guarded();
  await switchOnDecoyPin(ada);
  await ada.corvelService.set({ stealthWipeout: true });
  const deadline = ada.prefs.SELF_DESTRUCTION_TIME.of(ada.userNumber);
  ada.prefs.SELF_DESTRUCTION_ID.of(ada.userNumber).set("604800");
  await enter(ada, PIN, true);
  await ada.goOffline();
  await eventually(ada.isAppLocked).toBe(true);
  const soon = Date.now() + 60_000;
  // Sets the deadline one minute ahead, runs the step and tells whether the deadline moved later.
  // A step that leaves it alone gives exactly `soon`, which is not greater, so the result is
  // false.
  async function isPutOffBy(step: () => Promise<void>): Promise<boolean> {
    deadline.set(soon);
    await step();
    return deadline.get() > soon;
  }
  // The no-network page is up all this time: opening the app within the PIN's time counts as a
  // sign of the owner even though no chat shows.
  expect(await isPutOffBy(ada.unlockIfWaived)).toBe(true);

  vi.spyOn(ada.device.biometrics, "isSupported").mockResolvedValue({ available: true });
  const prompt = vi.spyOn(ada.device.biometrics, "authenticateBiometric");
  function isPutOffByPasskey(status: "ok" | "error"): Promise<boolean> {
    prompt.mockResolvedValueOnce({ status });
    // The gate is put up anew for each press, as a press that succeeds takes it away.
    ada.setCoverShown("showedFaceID", true);
    return isPutOffBy(ada.onTouchIdPress);
  }
  ada.setCoverShown("showedFaceID", true);
  // While the gate is up, the waiver proves nobody, so the deadline must stay.
  expect(await isPutOffBy(ada.unlockIfWaived)).toBe(false);
  expect([await isPutOffByPasskey("error"), await isPutOffByPasskey("ok")]).toEqual([false, true]);

  ada.shutChats();
  await ada.handlePinCallback(DECOY_PIN, true);
  // Behind the decoy PIN even an accepted biometric prompt is no proof of the owner, so the
  // erasure still comes at its time.
  expect([ada.isConcealing(), await isPutOffByPasskey("ok")]).toEqual([true, false]);
});

test("a line that is held back behind the first answer leaves no chat open", async () => {
  const { ada } = await guarded();
  await ada.corvelService.set({ stealthWipeout: true });
  await ada.goOffline();
  await eventually(ada.isAppLocked).toBe(true);
  // The heartbeat answers while the rest of the line is still cut. `isServerHeard` also needs word
  // that no erasure is ordered, so the page stays.
  const heartbeat = vi.spyOn(ada.apiService, "checkHeartBeat").mockResolvedValue(undefined);
  await ada.onTryAgain();
  expect(ada.isAppLocked()).toBe(true);

  // Now the whole line was back for a moment.
  ada.line.restore();
  await ada.onTryAgain();
  expect(ada.isAppLocked()).toBe(false);
  ada.line.cut();
  // From here the heartbeat depends on the line again, which has just been cut.
  heartbeat.mockRestore();
  await eventually(ada.isAppLocked).toBe(true);
});

test("nor does a network that goes before the connection stands", async () => {
  const { ada } = await guarded();
  await ada.corvelService.set({ stealthWipeout: true });
  ada.transport.disconnectSocket();
  await ada.validateStealthWipeout();
  // The server was heard, so the app is open although its socket isn't connected. This is the
  // state in which a lost network would bring no change of the socket to react to.
  expect([ada.globalState.isSocketNotConnected, ada.isAppLocked()]).toEqual([true, false]);
  // With an answer that never comes, a cover can only stem from the start of a check and not from
  // its outcome.
  vi.spyOn(ada.apiService, "checkHeartBeat").mockReturnValue(new Promise(() => {}));
  ada.device.setConnected(false);
  // Read without waiting, since `followNetwork` begins the check and covers within the same call.
  expect(ada.isAppLocked()).toBe(true);
});

test("a line that is dead, and not known to be, leaves no chat open while the server is asked", async () => {
  const { ada } = await guarded();
  await ada.corvelService.set({ stealthWipeout: true });
  vi.spyOn(ada.apiService, "checkHeartBeat").mockReturnValue(new Promise(() => {}));
  ada.transport.disconnectSocket();
  await eventually(() => ada.globalState.isSocketNotConnected).toBe(true);
  expect(ada.isAppLocked()).toBe(true);
});

test("whoever types the PIN before that answer finds no chat open either", async () => {
  const { ada } = await guarded();
  await ada.corvelService.set({ stealthWipeout: true });
  // With the PIN owed the app is locked already, so the check that follows leaves its own cover
  // off until the PIN is typed.
  ada.demandPin();
  // A placeholder, replaced at once because a promise runs its executor synchronously. It lets the
  // test choose the moment of the server's answer.
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  vi.spyOn(ada.apiService, "checkHeartBeat").mockReturnValue(answered);
  ada.transport.disconnectSocket();
  await eventually(() => ada.isReaching.get()).toBe(true);
  await ada.handlePinCallback(PIN);
  // The PIN was accepted and is no longer owed, yet `coverWhatOpens` has put the page up because
  // the server is still being asked.
  expect([ada.isPinOwed(), ada.mayShowChats()]).toEqual([false, false]);
  answer();
  await eventually(ada.mayShowChats).toBe(true);
});

test("no such page shows as a decoy's empty app goes offline", async () => {
  const { ada } = await guarded();
  await switchOnDecoyPin(ada);
  await ada.corvelService.set({ stealthWipeout: true });
  await ada.transport.InitSocket();
  // Had a check covered the decoy, the page would stay up for good, as this answer never comes.
  vi.spyOn(ada.apiService, "checkHeartBeat").mockReturnValue(new Promise(() => {}));
  await enter(ada, DECOY_PIN);
  expect([ada.globalState.isSocketNotConnected, ada.isAppLocked()]).toEqual([true, false]);
});

test("an answer that comes too late doesn't leave the no-network page over a phone with a line", async () => {
  const { ada } = await guarded();
  await ada.apiService.updateUser({ stealthWipeout: true });
  await ada.corvelService.set({ stealthWipeout: true });
  await ada.goOffline();
  // The spy only records; timers still run as usual. It gives access to the callback that the
  // check schedules.
  const timers = vi.spyOn(globalThis, "setTimeout");
  const late = new ExpectedError("The server didn't answer in time");
  const heartbeat = vi.spyOn(ada.apiService, "checkHeartBeat").mockRejectedValue(late);
  await ada.goOnline();
  // Finds the latest timer of 6000 ms, the wait before the server is asked again, so that the test
  // can run it by hand. An earlier check's timer would do nothing, as only the latest check may
  // ask again.
  const askAgain = () => timers.mock.calls.findLast(([, ms]) => ms === 6000)?.[0];
  await eventually(askAgain).toBeTruthy();
  expect(ada.isAppLocked()).toBe(true);

  heartbeat.mockRestore();
  askAgain()?.();
  await eventually(ada.isAppLocked).toBe(false);
});

test("the no-network page lifts to no chat while a sign-in still owes its mailed code", async () => {
  const { ada, cover, openQuickGroupChat } = await withTappedGroup();
  await cover();
  // The second factor is switched on and not yet passed, so the account may not show its chats
  // even with the line back.
  await ada.corvelService.set({ isEnabledTwoFactor: true, is2FAVerified: false });
  await ada.validateStealthWipeout();
  expect(ada.isAppLocked()).toBe(false);
  // Leaves time for a chat that would open wrongly; checked at once, the mock would pass simply
  // for being early.
  await delay(100);
  expect(openQuickGroupChat).not.toHaveBeenCalled();
});
