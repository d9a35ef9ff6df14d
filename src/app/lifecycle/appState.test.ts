/*
 * Drives simulated phones through leaving, returning, calls, pushes and starts, and checks what
 * becomes of the PIN lock, the connection and the stored chats. A table first tests the bare
 * decision, planBackground. Most tests after it take a phone from runningPhone, change its app
 * state through the device, and read the lock, globalState or the settings. The later ones prepare
 * a phone that has yet to start, and call startRun themselves. The lock is expected to change as
 * soon as the app state does, while the connection follows later and is polled for.
 */
import { makeCurrent } from "@testing/phones/accounts";
import { caughtUp, eventually, say, textsOf } from "@testing/phones/chatting";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import {
  DECOY_PIN,
  enter,
  load as loadGuarded,
  openGuarded,
  openGuardedWith,
  PIN,
  switchOnDecoyPin,
} from "@testing/phones/security";
import { expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { planBackground, type Situation } from "./backgroundRules";

// Vitest lifts both calls above the imports, so the modules that runningPhone imports later get
// the mocks too.
vi.mock("@/ui/shell/keyboard");
vi.mock("../boot/splash");

/**
 * The base of each row below, which names just the fields that differ. `isNewCall` is left out
 * here, so it is undefined unless a row sets it.
 */
const QUIET: Situation = {
  currentCallUDID: null,
  answerdCall: false,
  isTakingPermissions: false,
  isBrowsingGallery: false,
  isAnswerAwaited: false,
  isPinSkipped: false,
};

// After the label and the changed fields come `disconnects`, `closesModals` and `locks`. The call
// rows differ most: a ringing call keeps the connection but locks now, an answered one in the app
// keeps the connection and puts the lock off, and with `isNewCall` the app may disconnect while
// the lock still waits.
test.each<[string, Partial<Situation>, boolean, boolean, string]>([
  ["nothing going on", {}, true, true, "now"],
  ["a permission prompt", { isTakingPermissions: true }, false, false, "ifLong"],
  ["the picker", { isBrowsingGallery: true }, false, false, "ifLong"],
  ["a picker that was forgotten", { isAnswerAwaited: true }, true, false, "now"],
  ["a ringing call", { currentCallUDID: "1" }, false, true, "now"],
  ["a call in the app", { answerdCall: true }, false, true, "later"],
  ["a call in the call service", { answerdCall: true, isNewCall: true }, true, true, "later"],
  ["the skip window", { isPinSkipped: true }, true, false, "later"],
])("left with %s", (_, situation, disconnects, closesModals, locks) => {
  expect(planBackground({ ...QUIET, ...situation })).toEqual({ disconnects, closesModals, locks });
});

/**
 * Merges the modules under test into one phone, signed in as Ada and not locked yet.
 * listenForPushes is left to the tests, because one of them needs a tap that comes before anybody
 * listens.
 */
async function runningPhone() {
  const phone = await openMessenger(await openServer(), "Ada", {
    load: async () => ({
      ...(await import("./appState")),
      ...(await import("./line")),
      ...(await import("@/services/session/deviceChange")),
      ...(await import("../openers/pushes")),
      ...(await import("@/calls/lifecycle")),
      ...(await import("@/core/alerts")),
      ...(await import("@/core/appLock")),
      ...(await import("@/core/store")),
      ...(await import("@/messaging/control/ports")),
      ...(await import("@/services/links/launch")),
      ...(await import("@/services/erasing/deadline")),
      ...(await import("@/services/lock/lock")),
      ...(await import("@/services/security/ownPin")),
      ...(await import("@/services/security/skipWindow")),
    }),
  });
  // The account gets its PIN before the watchers start, so the first change of the app state
  // already meets a phone that has one.
  await phone.corvelService.set(await phone.pinFields([...phone.pin]));
  phone.listenForLockRequests();
  phone.watchAppState();
  phone.watchLine();
  // Registered here rather than at the end of each test, so it also runs when an assertion fails.
  onTestFinished(() => phone.device.screen.killApp());
  return phone;
}

test("leaving locks at once and disconnects; returning connects and stays locked", async () => {
  const phone = await runningPhone();
  phone.device.setAppState("background");
  // No polling here: the lock has to be up by the time setAppState returns, or the chats could be
  // seen for a moment. The connection may take longer.
  expect(phone.isAppLocked()).toBe(true);
  await expect.poll(() => phone.globalState.isSocketNotConnected).toBe(true);

  // Nothing but a window that is really open may skip the PIN.
  const note = JSON.stringify({ user: phone.userNumber, pinDisabled: true });
  phone.prefService.setSetting(`pinDisabled_${phone.userNumber}`, note);
  phone.device.setAppState("active");
  await expect.poll(() => phone.globalState.isSocketNotConnected).toBe(false);
  expect(phone.isAppLocked()).toBe(true);
});

test("a window that stayed in view for weeks is no reason for the next start to erase its chats", async () => {
  const phone = await runningPhone();
  const setting = (name: string) => `${name}_${phone.userNumber}`;
  // 604800 seconds are a week. SELF_DESTRUCTION_TIME is the moment at which the chats fall due, in
  // milliseconds.
  phone.prefService.setSetting(setting("SELF_DESTRUCTION_ID"), "604800");
  // Sets a deadline that is long past, then leaves and returns. If 1 comes back, the visit didn't
  // count as the owner's use; a time in the future means that the deadline was moved on. `leftAt`
  // dates the leaving back.
  function deadlineAfterLeaving(leftAt?: number): number {
    phone.prefService.setSetting(setting("SELF_DESTRUCTION_TIME"), "1");
    phone.device.setAppState("background", leftAt);
    phone.device.setAppState("active");
    return Number(phone.prefService.getSetting(setting("SELF_DESTRUCTION_TIME")));
  }
  // Somebody who has signed in without the PIN doesn't count, and neither do the lock and a quick
  // login's PIN page, which show no chats.
  expect(deadlineAfterLeaving()).toBe(1);
  phone.realPinEntered(phone.userNumber);
  expect(deadlineAfterLeaving()).toBe(1);

  // Taking the lock away without a PIN opens no chats either.
  phone.setPinLockShown(false);
  expect(deadlineAfterLeaving()).toBe(1);
  // Now the chats are open, which would count. But the next leaving is dated nine days back,
  // 777,600,000 ms against the week's 604,800,000, so the deadline had passed before the app was
  // left.
  phone.openChats(phone.userNumber, phone.pin);
  // Nor does whoever wakes a computer.
  expect(deadlineAfterLeaving(Date.now() - 9 * 86_400_000)).toBe(1);
  // The leaving before this has locked the app, so the chats must be opened again before a visit
  // can count.
  phone.openChats(phone.userNumber, phone.pin);
  expect(deadlineAfterLeaving()).toBeGreaterThan(Date.now());

  // Nor whoever finds a phone that was left at a picker, and has slept since.
  onTestFinished(() => void vi.useRealTimers());
  const { whileAway } = await import("@/core/state/away");
  // This picker gets no answer, so its promise stays pending for the rest of the test. Awaiting it
  // would hang.
  void whileAway("picker", () => new Promise(() => {}));
  phone.prefService.setSetting(setting("SELF_DESTRUCTION_TIME"), "1");
  phone.device.setAppState("background");
  // Without fake timers, setSystemTime changes only what Date says. Real timers go on as before,
  // so no timer of the app fires for the nine days.
  vi.setSystemTime(Date.now() + 9 * 86_400_000);
  phone.device.setAppState("active");
  expect(phone.prefService.getSetting(setting("SELF_DESTRUCTION_TIME"))).toBe("1");
});

test("the lock that a call put off comes when the call ends, and then the phone waits for pushes", async () => {
  const phone = await runningPhone();
  phone.callState.set({ answerdCall: true });
  phone.device.setAppState("background");
  expect(phone.isAppLocked()).toBe(false);

  phone.callState.set({ answerdCall: false });
  expect(phone.isAppLocked()).toBe(true);
  // The lock comes in the same step as the end of the call. The connection is still up at that
  // moment, and goes down only afterwards.
  expect(phone.globalState.isSocketNotConnected).toBe(false);
  await expect.poll(() => phone.globalState.isSocketNotConnected).toBe(true);
});

test("the hours without a PIN may end between a call and its owner's return", async () => {
  const phone = await runningPhone();
  phone.openChats(phone.userNumber, phone.pin);
  await phone.openSkipWindow();
  phone.callState.set({ answerdCall: true });
  phone.device.setAppState("background");
  phone.callState.set({ answerdCall: false });
  // The call has ended, but the skip window is still open, so the lock that was put off has no
  // reason to come yet. It must be looked at again on return.
  expect(phone.isAppLocked()).toBe(false);
  // Moves the app's clock on by 13 hours, 46,800,000 ms, which is more than the window lasts. The
  // system's clock stays as it is.
  phone.globalState.timeOffsetInMiliSeconds = 13 * 3_600_000;
  phone.device.setAppState("active");
  expect(phone.isAppLocked()).toBe(true);
});

test("whoever rings can't keep an app open that its owner has left", async () => {
  const phone = await runningPhone();
  const person = { userNumber: "123456789", userName: "Ben", imageUrl: "" };
  // An incoming call that nobody has accepted: it rings, and by the table above a ringing call
  // doesn't hold the lock back.
  const call = phone.beginCall({ person, incomingId: "7", path: "script", isAudio: false });
  phone.device.setAppState("background");
  phone.device.setAppState("active");
  expect(phone.isAppLocked()).toBe(true);

  // A call that its owner has accepted goes on in front of him, as ever.
  phone.openChats(phone.userNumber, phone.pin);
  // The phase is what tells an accepted call from a ringing one. From here on the lock is put off,
  // and comes as endCall is called below.
  phone.updateCall(call?.key ?? 0, { phase: "connecting" });
  phone.device.setAppState("background");
  phone.device.setAppState("active");
  expect(phone.isAppLocked()).toBe(false);
  phone.endCall(call?.key ?? 0, "finished");
  expect(phone.isAppLocked()).toBe(true);
});

test("an app that connects unseen, to say something, is soon back to waiting for pushes", async () => {
  const phone = await runningPhone();
  // The spy only records the calls, and the real timers still run. That gives access to a callback
  // which would otherwise be due after 100 seconds.
  const timers = vi.spyOn(globalThis, "setTimeout");
  const isDown = () => phone.globalState.isSocketNotConnected;
  async function connectUnseen() {
    phone.device.setAppState("background");
    await expect.poll(isDown).toBe(true);
    // Sending an event is enough to bring the connection back, although the app is still in the
    // background.
    phone.socketService.emitSocketEvent("UPDATE_USER_REAL_TIMEINFO", {});
    await expect.poll(isDown).toBe(false);
    // Searches from the end, because the second round needs its own timer and not the one that the
    // first round left among the recorded calls.
    return timers.mock.calls.findLast(([, ms]) => ms === 100_000)?.[0];
  }
  (await connectUnseen())?.();
  await expect.poll(isDown).toBe(true);

  // The app is back in view before this timer is due. Called by hand, its callback runs even if
  // the timer has been cleared, so the callback itself must see that the connection is in use.
  const hangUp = await connectUnseen();
  phone.device.setAppState("active");
  hangUp?.();
  expect(isDown()).toBe(false);
});

// The last row is two days away by a clock that was set back, so the time away comes out negative.
// Taken as short, it would leave the app open; it has to lock as a long absence does.
test.each([
  { away: "a minute", ms: 60_000, isLocked: false },
  { away: "two days", ms: 2 * 86_400_000, isLocked: true },
  { away: "two days, by a clock set back", ms: -2 * 86_400_000, isLocked: true },
])("an app that is left at its picker for $away is locked: $isLocked", async (row) => {
  const phone = await runningPhone();
  const { whileAway } = await import("@/core/state/away");
  onTestFinished(() => void vi.useRealTimers());
  let pick = (_photo: string) => {};
  // `pick` takes over the promise's resolve, so the test decides when the photo is chosen. Until
  // then the phone counts as being at its picker, and leaving it locks only if it lasts long.
  const choice = whileAway("picker", () => new Promise<string>((resolve) => (pick = resolve)));
  const onClose = vi.fn();
  phone.subscribeTo(phone.EListners.closeAllModals, onClose);
  phone.device.setAppState("background");
  expect(phone.isAppLocked()).toBe(false);

  // A sleeping phone runs no timer.
  vi.setSystemTime(Date.now() + row.ms);
  phone.device.setAppState("active");
  expect(phone.isAppLocked()).toBe(row.isLocked);
  // The picked file still gets to the page that asked for it.
  expect(onClose).not.toHaveBeenCalled();
  pick("a photo");
  expect(await choice).toBe("a photo");
  // Whoever leaves right after that has left the app.
  phone.device.setAppState("background");
  expect(phone.isAppLocked()).toBe(true);
});

test("a call that waits behind the lock doesn't ring on in an app that has been left", async () => {
  const phone = await runningPhone();
  const otherUser = { userNumber: "123456789", userName: "Ben", imageUrl: "" };
  const call = { otherUser, friendId: "123456789", id: "7", isAudioCall: true };
  // The call is placed in the state directly, as one that has come in but isn't answered.
  phone.callState.set({ isIncomingCallData: { ...call, isReceivingCall: true } });
  phone.device.setAppState("background");
  expect(phone.callState.get().isIncomingCallData).toBeNull();
});

test("a skip window that runs out while the app is away locks it on return", async () => {
  const phone = await runningPhone();
  await phone.openSkipWindow();
  phone.device.setAppState("background");
  expect(phone.isAppLocked()).toBe(false);

  // A stored time of 1 is long past, so the window is over by the time the app returns, though it
  // was open on leaving.
  await phone.corvelService.set({ pinDisabledTime: "1" });
  phone.device.setAppState("active");
  expect(phone.isAppLocked()).toBe(true);
});

test("what was opened over the lock closes with the app, whatever the skip window says", async () => {
  const phone = await runningPhone();
  await phone.openSkipWindow();
  // A skip window alone closes no modals, as its row in the table shows. With the lock already on
  // the screen they have to close all the same.
  phone.setPinLockShown(true);
  const onClose = vi.fn();
  phone.subscribeTo(phone.EListners.closeAllModals, onClose);
  phone.device.setAppState("background");
  expect(onClose).toHaveBeenCalled();
});

test("only the notice that this account has moved elsewhere signs it out", async () => {
  const phone = await runningPhone();
  const moved = { clearData: false, to: phone.userNumber, udid: "another" };
  // Each of these two notices is wrong in one field: the first is meant for another account, the
  // second names this very phone. Neither may sign anybody out.
  await phone.handleDeviceChange({ ...moved, to: "999999999" });
  await phone.handleDeviceChange({ ...moved, udid: phone.device.info.uniqueId });
  expect(phone.globalState.currentUser).toBe(phone.userNumber);

  // Nobody answers this phone any more, so it would show the chats until it had given up asking.
  await phone.dbService.addOrUpdateUserDevice({ deviceUdid: "a laptop" });
  // The second device added above gives the phone somebody to ask. The spy shows that it signs out
  // without asking.
  const asked = vi.spyOn(phone.socketService, "askServer");
  await phone.handleDeviceChange(moved);
  expect(phone.globalState.currentUser).toBeNull();
  expect(asked).not.toHaveBeenCalled();
});

test("an order to erase is noted before the server hears that it has come", async () => {
  const phone = await runningPhone();
  const noted = () => phone.prefService.getSetting(`ERASURE_OWED_${phone.userNumber}`);
  let whenAcknowledged = "";
  // Taken before the spy is set, since the mock would otherwise call itself.
  const { deleteNodeDeviceChangeData } = phone.apiService;
  // Reads the note at the very moment of the acknowledgement, then lets the real call go on. Once
  // acknowledged, the order may not come again, so the note must be there first.
  vi.spyOn(phone.apiService, "deleteNodeDeviceChangeData").mockImplementation((change) => {
    whenAcknowledged = noted();
    return deleteNodeDeviceChangeData(change);
  });
  await phone.handleDeviceChange({ clearData: true, to: phone.userNumber, udid: "another" });
  // "true" while the server is told, and empty once the erasing is done. A phone that stops in
  // between still has the note for its next start.
  expect([whenAcknowledged, noted()]).toEqual(["true", ""]);
});

test("links and taps wait behind the lock, and what is malformed leaves no trace", async () => {
  const phone = await runningPhone();
  phone.device.setAppState("background");
  const { origin } = phone.device.info;

  for (const address of ["nonsense", `${origin}/?other=1`, "https://vemmo-share.example/?data=x"])
    await phone.handleOpenedLink(address);
  for (const message of [null, {}, { data: { chatId: 7 } }])
    phone.checkIfNotificationOpened(message);
  expect([phone.globalState.clickedLink, phone.globalState.setPushId]).toEqual([null, null]);

  await phone.handleOpenedLink(`${origin}/?link=https://a.test/invite/key`);
  phone.checkIfNotificationOpened({ data: { chatId: "c", pushToken: "first" } });
  // The later tap replaces the earlier one, so only one chat is waiting when the lock goes.
  phone.checkIfNotificationOpened({ data: { chatId: "c", pushToken: "second" } });
  expect(phone.globalState).toMatchObject({
    clickedLink: "https://a.test/invite/key",
    setPushId: "second",
    tappedChatId: "c",
  });
  // The token of a tap is kept in globalState alone, so it doesn't outlast the run.
  const stored = JSON.stringify(phone.device.settings.getMultipleSettings([]));
  expect(stored).not.toContain("second");
  expect(phone.isAppLocked()).toBe(true);
});

test("a row chosen before the tap that started the app is read outlasts it, and a later tap counts", async () => {
  const phone = await runningPhone();
  const { latestEntry, noteChoice } = await import("@/core/state/chatInFront");
  const tap = (pushToken: string) =>
    phone.device.tapNotification({ to: phone.userNumber, pushToken });
  const outcome = () => [phone.globalState.setPushId, latestEntry().isWanted()];
  tap("CHAT_first");
  // The list is there ahead of the engines.
  noteChoice();
  // The first tap is read only now, after the choice of a row. Its push id is still noted, but the
  // entry is no longer wanted, so it can't take the user away from the chosen chat.
  phone.listenForPushes();
  await expect.poll(outcome).toEqual(["CHAT_first", false]);
  tap("CHAT_later");
  await expect.poll(outcome).toEqual(["CHAT_later", true]);
});

test("an app in the background is signed out by a push, and a tap of an earlier account leads nowhere", async () => {
  const phone = await runningPhone();
  phone.listenForPushes();
  phone.device.setAppState("background");
  const { userNumber: to } = phone;
  phone.device.tapNotification({ to: "999999999", pushToken: "CHAT_theirs" });
  phone.device.tapNotification({ to, pushToken: "CHAT_own" });
  await expect.poll(() => phone.globalState.setPushId).toBe("CHAT_own");

  const moved = { type: "DEVICE_CHANGED", _from: to, _to: to, udid: "another" };
  phone.device.receivePush({ to, ...moved, isDeleteData: "false" });
  await expect.poll(() => phone.globalState.currentUser).toBeNull();
  // The tap noted above belonged to the account that has just left, and must not open a chat for
  // the next one.
  expect(phone.globalState.setPushId).toBeNull();
  // The notification that said so goes with the account.
  const why = { message: expect.stringContaining("now on another device") };
  await expect.poll(() => phone.alertRequests.get()).toMatchObject([why]);

  // A call that began to ring before that.
  phone.device.receivePush({ to, type: "call", from: "123456789", callerName: "Benedict" });
  // Nobody is signed in any more, so a call push must leave no caller's name in the settings.
  expect(JSON.stringify(phone.device.settings.getMultipleSettings([]))).not.toContain("Benedict");
});

test("a late push doesn't empty a phone to which the account has come back", async () => {
  const phone = await runningPhone();
  phone.listenForPushes();
  const { userNumber: to } = phone;
  const signingOut = vi.spyOn(phone.dbService, "deleteRememberAccount");
  const moved = { type: "DEVICE_CHANGED", _from: to, _to: to, udid: "another" };
  // Unlike in the test before, the app is in view, and the push asks for the data to be deleted as
  // well.
  phone.device.receivePush({ to, ...moved, isDeleteData: "true" });
  expect(signingOut).not.toHaveBeenCalled();
});

/**
 * Follows from runningPhone, so a module added there is known to the rows below too.
 */
type Running = Awaited<ReturnType<typeof runningPhone>>;

test.each<[string, (phone: Running) => void]>([
  [
    "during a call that no lock covers",
    (phone) => {
      phone.callState.set({ answerdCall: true, isOnVideoCall: true });
      phone.device.setAppState("background");
      phone.device.setAppState("active");
    },
  ],
  [
    "after a PIN that was quicker",
    (phone) => {
      // The lock comes up and is opened again before the tap is delivered, so the tap finds no
      // lock left to wait for.
      phone.checkSixDigit();
      phone.openChats(phone.userNumber, phone.pin);
    },
  ],
])("%s, a tapped notification opens its chat at once", async (_, comeBack) => {
  const phone = await runningPhone();
  phone.listenForPushes();
  phone.globalState.currentRoute = "messages";
  const openQuickGroupChat = vi.fn();
  // The port is replaced, so the test sees which chat is asked for without a screen to open it.
  Object.assign(phone.controlPorts, { openQuickGroupChat });
  const chatId = "111222333_1700000000000";
  await phone.dbService.addConversation({ chatId, isGroup: true, pushId: "GROUP_1" });

  comeBack(phone);
  phone.device.tapNotification({ to: phone.userNumber, chatId, pushToken: "GROUP_1" });
  await expect
    .poll(() => openQuickGroupChat.mock.calls)
    .toEqual([[chatId, { isFromBanner: true }]]);
  phone.callState.set({ answerdCall: false, isOnVideoCall: false });
});

/** Ada, for whom a message waits beside an older one that she has, and a start of her app. */
async function awaited() {
  const server = await openServer();
  const ben = await openGuarded(server, "Ben");
  const ada = await openGuardedWith(server, async () => ({
    ...(await loadGuarded()),
    ...(await import("../startup/startAccount")),
    ...(await import("../startup/startRun")),
  }));
  onTestFinished(() => ada.device.screen.killApp());
  await befriend(ada, ben);
  await say(ben, ada, "last week");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  // Otherwise the server, which hasn't heard that the older message has come, would send it again.
  await caughtUp(server, ada);
  // The laptop is a real second phone object, and is also entered in Ada's own database, so a
  // sign-out has another device to reach.
  const laptop = await ada.openSecondDevice();
  await ada.dbService.addOrUpdateUserDevice({ deviceUdid: laptop.device.info.uniqueId });
  // Closed before the next message is sent, so "today" waits at the server, while "last week" is
  // already on the phone.
  ada.transport.closeSocket();
  await say(ben, ada, "today");

  async function start(): Promise<void> {
    ada.globalState.isMovedForward = false;
    // Neither start is awaited yet. The return to the app and the event both ask for a connection
    // while the starts are still running, which is where one could slip in too early.
    const started = [ada.startRun(), ada.startSignedIn(ada.corvelService.get())];
    ada.device.setAppState("background");
    ada.device.setAppState("active");
    ada.socketService.emitSocketEvent("UPDATE_USER_REAL_TIMEINFO", {});
    await Promise.all(started);
  }
  return { server, ada, ben, laptop, start };
}

/** Her app is locked and about to start. */
async function startingPhone() {
  // revealApp asks for a frame before it lets the first screen count as shown. A timer calls back
  // without anything being painted.
  vi.stubGlobal("requestAnimationFrame", setTimeout);
  onTestFinished(() => void vi.unstubAllGlobals());
  const ada = await openGuardedWith(await openServer(), async () => ({
    ...(await loadGuarded()),
    ...(await import("../firstScreen")),
    ...(await import("../startup/startRun")),
  }));
  onTestFinished(() => ada.device.screen.killApp());
  ada.checkSixDigit();
  const commands: string[] = [];
  // Records the commands to the socket from here on, in order, so a test can tell whether a
  // connection was asked for at all.
  ada.subscribeTo(EListners.socketBridgListner, ({ type }) => commands.push(type));
  return { ada, commands };
}

test("a decoy PIN that is typed as the app starts leaves it offline", async () => {
  const { ada, commands } = await startingPhone();
  await switchOnDecoyPin(ada);
  // Lets the start get past its wait for the first screen, so it is still running when the decoy
  // PIN is typed.
  ada.revealApp();
  const started = ada.startRun();
  expect((await ada.handlePinCallback(DECOY_PIN)).isAccepted).toBe(true);
  // The empty chat list has disconnected by now.
  commands.length = 0;
  await started;
  expect(commands).toEqual([]);
});

test("whatever is done in a decoy's empty app, its owner isn't seen online before the lock is back", async () => {
  const { ada } = await startingPhone();
  await switchOnDecoyPin(ada);
  const isDown = () => ada.globalState.isSocketNotConnected;
  // At the lock. The empty chat list, which disconnects, may lie behind another tab.
  await ada.transport.InitSocket();
  await enter(ada, DECOY_PIN);
  expect(isDown()).toBe(true);
  // In an ordinary background app this event brings the connection back. Behind a decoy PIN it
  // must not, and a direct InitSocket is refused too.
  ada.socketService.emitSocketEvent("UPDATE_USER_REAL_TIMEINFO", {});
  await expect(ada.transport.InitSocket()).rejects.toThrow("stays offline");
  expect(isDown()).toBe(true);

  await enter(ada, PIN);
  await expect.poll(isDown).toBe(false);
});

test.each(["stealthWipeout", "isReversePinEnabled"])(
  "an account with %s looks for the server while its PIN is still to be typed",
  async (protection) => {
    const { ada, commands } = await startingPhone();
    await ada.corvelService.set({ [protection]: true });
    // Its first screen isn't painted yet.
    await ada.startRun();
    // revealApp hasn't been called, so for these accounts the connection is asked for without
    // waiting for the first screen.
    expect(commands).toContain("initSocket");
  },
);

test("an app that is put away before its start is through leaves the notifications that come then", async () => {
  const { ada } = await startingPhone();
  const clears = () => ada.device.acts.filter(([act]) => act === "clearPendingNotifcations");
  ada.device.setAppState("background");
  // Counted after the leaving, as earlier steps may have cleared notifications themselves. Only
  // what startRun adds matters.
  const before = clears().length;
  void ada.startRun();
  expect(clears()).toHaveLength(before);
});

/** Slow enough that a connection which didn't wait would fetch the new messages. */
const SLOW_MS = 1000;

test("what waits for an account whose self-destruct is due is fetched only once that is over", async () => {
  const { server, ada, ben, laptop, start } = await awaited();
  const week = "604800";
  // The week is set at the server and on the phone, and the deadline below is long past, so the
  // self-destruct is due at this start.
  server.store.accounts.update(ada.userNumber, { isSelfDestruct: true, selfDestruct: week });
  ada.prefService.setSetting(`SELF_DESTRUCTION_ID_${ada.userNumber}`, week);
  ada.prefService.setSetting(`SELF_DESTRUCTION_TIME_${ada.userNumber}`, "1");
  const { getNewMaintenanceStatus } = ada.apiService;
  vi.spyOn(ada.apiService, "getNewMaintenanceStatus").mockImplementation(() =>
    delay(SLOW_MS).then(getNewMaintenanceStatus),
  );
  await start();

  expect(ada.globalState.currentUser).toBeNull();
  // The phone has connected after all, to sign its laptop out.
  await eventually(() => laptop.globalState.currentUser).toBeNull();
  // The friends are gone, so the erasing is through. Signing in and connecting again then shows
  // what the server still held.
  expect(await ada.dbService.getAllFriendsNumbers(ada.userNumber)).toEqual([]);
  await ada.apiService.setAPIInstance();
  await makeCurrent(ada, ada);
  await ada.transport.InitSocket();
  // "last week" was erased with the phone's chats. Had "today" been fetched before the erasing, it
  // would be lost as well.
  await eventually(() => textsOf(ada, ben)).toEqual(["today"]);
});

test("a start that finishes an erasure takes nothing along that has come since", async () => {
  const { ada, ben, start } = await awaited();
  // The state that a run leaves behind when it stops before its erasing is done.
  await ada.noteErasureOwed(ada.userNumber);
  const erase = ada.dbService.deleteAllConversationsofRemovedAccounts;
  vi.spyOn(ada.dbService, "deleteAllConversationsofRemovedAccounts").mockImplementation((account) =>
    delay(SLOW_MS).then(() => erase(account)),
  );
  // The first screen stays unpainted, and with it what follows that.
  vi.stubGlobal("requestAnimationFrame", () => 0);
  onTestFinished(() => void vi.unstubAllGlobals());
  // Not awaited, since the start may wait for a first screen that isn't painted here. The poll
  // sees both halves: the old message is erased, and the new one arrives after that and stays.
  void start();
  await eventually(() => textsOf(ada, ben)).toEqual(["today"]);
});
