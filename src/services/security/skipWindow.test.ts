/*
 * Checks when the twelve hours without a PIN end, and that nothing but a running window lifts the
 * lock. withOpenWindow signs in, enters the PIN and opens the window; the tests then shift the
 * phone's or the server's time, fill the disk, restart, or bring in calls and a second device. Two
 * clocks are in play: `setClock` from withOpenWindow sets the app's offset directly, while
 * `ada.setClock` passes on a time told by the server.
 */
import { eventually } from "@testing/phones/chatting";
import { noteDevices, openServer } from "@testing/phones/messenger";
import {
  enter,
  load,
  openGuardedWith,
  PIN,
  REVERSE_PIN,
  switchOnReversePin,
} from "@testing/phones/security";
import { expect, test, vi } from "vitest";

const HOUR_MS = 3_600_000;

/** The PIN was entered just now, and isn't to be asked for in the next twelve hours. */
async function withOpenWindow() {
  const server = await openServer();
  const ada = await openGuardedWith(server, async () => ({
    ...(await load()),
    ...(await import("@/core/channels")),
    ...(await import("@/core/time/serverClock")),
    ...(await import("./concealment")),
    ...(await import("./skipWindow")),
  }));
  await enter(ada, PIN, true);
  await ada.openSkipWindow();
  const setClock = (byMs: number) => {
    ada.globalState.timeOffsetInMiliSeconds = byMs;
  };
  // More than a question: checkSixDigit may lock the app, and a lock from one call is still there
  // at the next.
  function isAskedForPin(): boolean {
    ada.checkSixDigit();
    return ada.isAppLocked();
  }
  return { ada, setClock, isAskedForPin };
}

// A minute back counts as a correction and the window holds. An hour back puts the time before the
// entry of the PIN, so the window can't be relied on and is closed for good.
test.each([
  { clock: "corrected by a minute", byMs: -60_000, isAsked: false },
  { clock: "set back to before the PIN", byMs: -HOUR_MS, isAsked: true },
])("a clock $clock: the PIN is asked for: $isAsked", async ({ byMs, isAsked }) => {
  const { setClock, isAskedForPin } = await withOpenWindow();
  setClock(byMs);
  expect(isAskedForPin()).toBe(isAsked);
  // When the clock is right again, the window stays closed.
  setClock(0);
  expect(isAskedForPin()).toBe(isAsked);
});

test("a clock set back to before the server's last word opens no window that has run out", async () => {
  const { ada, setClock, isAskedForPin } = await withOpenWindow();
  await ada.goOffline();
  const lastWord = Date.now() + 8 * HOUR_MS;
  ada.setClock(lastWord, lastWord);
  // Six hours would lie within the twelve, but the server has already spoken of the eighth. A
  // clock that is behind that word can't show that the window is still open.
  setClock(6 * HOUR_MS);
  expect(isAskedForPin()).toBe(true);
});

test("chats that a wrong clock has opened are locked by the server's time, and no others", async () => {
  const { ada, setClock, isAskedForPin } = await withOpenWindow();
  const tell = (time: number) => ada.setClock(time, Date.now());
  setClock(HOUR_MS);
  expect(isAskedForPin()).toBe(false);
  tell(Date.now() + 2 * HOUR_MS);
  expect(ada.isAppLocked()).toBe(false);
  // Thirteen hours are past the window's end. The server's word locks the app by itself here,
  // without a call of checkSixDigit.
  tell(Date.now() + 13 * HOUR_MS);
  expect(ada.isAppLocked()).toBe(true);
});

test("a window that a full disk has kept open is closed by the next start, and the settings say so", async () => {
  const { ada } = await withOpenWindow();
  ada.device.setDiskFull(true);
  await expect(ada.closeSkipWindow()).rejects.toThrow();
  await ada.goOffline();

  const next = await ada.restart();
  next.device.setDiskFull(false);
  next.checkSixDigit();
  expect([next.isAppLocked(), next.corvelService.get().pinDisabled]).toEqual([true, false]);
  // The note stands in for a closing that couldn't be written. Once the record says so itself, the
  // note goes, and the restart below shows that the record alone keeps the window closed.
  await eventually(() => next.device.lastNote.isSet()).toBe(false);
  await next.goOffline();
  expect((await next.restart()).isUnlockWaived()).toBe(false);
});

test.each([
  { room: "no room at all", how: { sparesDatabase: false } },
  { room: "room for the database alone", how: { sparesDatabase: true, keepsRoom: false } },
  { room: "the room that is kept", how: { sparesDatabase: true } },
])(
  "on a full phone with $room, a closed window stays so, though the browser has lost its last note",
  async ({ how }) => {
    const { ada } = await withOpenWindow();
    ada.device.setDiskFull(true, how);
    await ada.stopSkippingPin().catch(() => {});
    // With the note lost and the disk still full, the next start has to learn of the closing in
    // some other way.
    ada.device.lastNote.set(false);
    await ada.goOffline();

    const next = await ada.restart();
    next.checkSixDigit();
    expect([next.isAppLocked(), next.isUnlockWaived()]).toEqual([true, false]);
  },
);

test("a decoy PIN leaves nothing in the clear on a full disk, as the real one doesn't", async () => {
  const { ada } = await withOpenWindow();
  // The window is closed while there is still room, so the second closing, on the full disk, has
  // nothing new to note. A note that appeared only after a decoy PIN would tell it from the real
  // one.
  await ada.closeSkipWindow();
  ada.device.setDiskFull(true);
  await ada.setReversePinApplied("decoy");
  await expect(ada.closeSkipWindow()).rejects.toThrow();
  expect(ada.device.lastNote.isSet()).toBe(false);
});

test("a call that no lock covers puts that lock off, and no further than its end", async () => {
  const { ada, setClock, isAskedForPin } = await withOpenWindow();
  setClock(HOUR_MS);
  expect(isAskedForPin()).toBe(false);
  ada.callState.set({ answerdCall: true, isOnVideoCall: true });
  ada.setClock(Date.now() + 13 * HOUR_MS, Date.now());
  expect(ada.isAppLocked()).toBe(false);
  // The lock that fell due during the call comes with its end, without another word from the
  // server.
  ada.callState.set({ answerdCall: false, isOnVideoCall: false });
  expect(ada.isAppLocked()).toBe(true);
});

test("whoever reads on as the window runs out isn't interrupted", async () => {
  const { ada, isAskedForPin } = await withOpenWindow();
  expect(isAskedForPin()).toBe(false);
  const opened = performance.now();
  // Time that has passed on this clock too has really gone by. Without the mock, a jump of
  // thirteen hours would look like the correction of a wrong clock, which locks the app at once.
  vi.spyOn(performance, "now").mockReturnValue(opened + 13 * HOUR_MS);
  ada.setClock(Date.now() + 13 * HOUR_MS, Date.now());
  expect(ada.isAppLocked()).toBe(false);
  vi.restoreAllMocks();
  expect(isAskedForPin()).toBe(true);
});

test("a call rings over no lock that the window doesn't lift, as after a change of the PIN elsewhere", async () => {
  const { ada } = await withOpenWindow();
  vi.spyOn(ada.device.biometrics, "isSupported").mockResolvedValue({ available: false });
  const rings = vi.fn();
  ada.subscribeTo(ada.incomingCallChannel, rings);
  const from = "111111111";
  const call = (id: string) => {
    const data = { caller: { name: "Ben" }, isAudioCall: true, id };
    return ada.messagesService.processCall({ from, data });
  };
  ada.globalState.isPinChanged = true;
  ada.emitLocalEvent(ada.EListners.pinUpdatedFromVemmo);
  expect(ada.isAppLocked()).toBe(true);
  await call("1");
  expect(rings).not.toHaveBeenCalled();

  ada.messagesService.handleCallEvents({ action: "callFinished", from });
  // Only the flag is taken back and no PIN is entered. The call may ring now because the window
  // lifts the lock again.
  ada.globalState.isPinChanged = false;
  await call("2");
  expect(rings).toHaveBeenCalledOnce();
});

test("the cover after a reverse PIN stays on the account's other devices until somebody enters the real one", async () => {
  const { ada } = await withOpenWindow();
  await switchOnReversePin(ada);
  const tablet = await ada.openSecondDevice();
  await noteDevices(ada, tablet);
  const { pin, digitPin } = ada.corvelService.get();
  await tablet.corvelService.set({ pin, digitPin });
  await enter(tablet, PIN, true);
  const report = vi.spyOn(tablet.apiService, "reportEnteredPin");

  await enter(ada, REVERSE_PIN);
  await eventually(tablet.isConcealing).toBe(true);
  await eventually(() => tablet.corvelService.get().pinDisabled).toBe(false);
  // Neither the waiver nor the check may open the tablet, since the cover has closed its window as
  // well.
  await tablet.unlockIfWaived();
  tablet.checkSixDigit();
  expect([tablet.isAppLocked(), tablet.isConcealing()]).toEqual([true, true]);
  // The tablet must not report a PIN by itself, as nobody has entered one there since the cover
  // began.
  expect(report).not.toHaveBeenCalled();
  await tablet.handlePinCallback(PIN);
  expect(tablet.isConcealing()).toBe(false);
});
