import { isAppLocked } from "@/core/appLock";
import { within } from "@/core/async/within";
import { EListners } from "@/core/channels";
import { socketEmitter } from "@/core/commands";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { ANSWERED_WITHIN_MS, endAway, isAnswerAwaited } from "@/core/state/away";
import { callState, isInCall } from "@/core/state/calls";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { isHidden } from "@/messaging/control/notices/hidden";
import { startProcessingMessagesFromBackground } from "@/messaging/receive/batch/background";
import { openChatsUsed } from "@/services/erasing/deadline";
import { emptyIdleCache } from "@/services/files/cleanUp";
import { checkSixDigit, lockForReturn, putLockOff } from "@/services/lock/lock";
import { checkIfSkipPinVerification } from "@/services/security/skipWindow";
import { getMaintenanceStatus } from "@/services/server/maintenance";
import { catchUpBackup } from "@/services/session/catchUpBackup";
import { leaveField } from "@/ui/shell/keyboard";
import { openDatabase } from "../openDatabase";
import { planBackground } from "./backgroundRules";

/** The biometric prompt hides and shows the app itself, which is no return to act on. */
const BIOMETRIC_SETTLE_MS = 500;
/** The time in which a call's last words, and its notice, can still leave. */
const CALL_CLOSES_WITHIN_MS = 2000;
/**
 * The time in which finished uploads, and events that an outage has held up, can still leave. On a
 * slow line the list of chats that comes first takes up to a minute, and a busy server has some
 * events sent again half a minute later.
 */
const SAYS_WITHIN_MS = 100_000;

let delayedActivation: ReturnType<typeof setTimeout> | undefined;
/** The app was left with a prompt or a picker of its own open. */
let visit: { isShort(): boolean; timer: ReturnType<typeof setTimeout> } | undefined;
let wasInCall = false;
let closing: ReturnType<typeof setTimeout> | undefined;

const hasUser = () => Boolean(corvelService.get().userNumber);

export function connect(): void {
  socketEmitter({ type: "initSocket", payload: { initSocket: true, checkForConnection: true } });
}

async function takeWaitingMessages(): Promise<void> {
  if (globalState.isSideLoadedApk) await startProcessingMessagesFromBackground();
}

/** At a start. Never rejects. */
export async function goOnline(): Promise<void> {
  await tolerate("Taking the waiting messages", takeWaitingMessages());
  if (device.appState.current() === "active") connect();
}

function hangUp(): void {
  writeLogToFile("Client disconnecting due to background");
  // What rings behind the lock would never hear of its end. A push rings for it from now on.
  callState.set({ isIncomingCallData: null });
  socketEmitter({ type: "disconnectSocket" });
}

function disconnect(): void {
  if (!prefs.isIncomingCall.get()) {
    prefs.isPinVerified.set(false);
  }
  inBackground("Emptying the caches", emptyIdleCache());
  hangUp();
}

/** A call keeps the connection, and to a connected app the server sends no pushes. */
function disconnectAfterCall(): void {
  const hasEnded = wasInCall && !isInCall();
  wasInCall = isInCall();
  if (!hasEnded) return;
  setTimeout(() => {
    if (device.appState.current() === "background" && !isInCall()) disconnect();
  }, CALL_CLOSES_WITHIN_MS);
}

/**
 * An app that has something to send connects even while it is hidden, and would stay connected
 * until it is opened.
 */
function disconnectOnceSaid(): void {
  clearTimeout(closing);
  if (!isSocketConnected() || !isHidden()) return;
  closing = setTimeout(() => isHidden() && !isInCall() && hangUp(), SAYS_WITHIN_MS);
}

function beginVisit(): void {
  const timer = setTimeout(leave, ANSWERED_WITHIN_MS);
  visit = { isShort: within(ANSWERED_WITHIN_MS), timer };
}

/** Looks at the clock too, since a frozen page runs no timers. */
function endVisit(): void {
  if (visit && !visit.isShort()) leave();
  clearTimeout(visit?.timer);
  visit = undefined;
}

/** All within the browser's own event: a hidden page's timers may never run. */
function leave(): void {
  clearTimeout(delayedActivation);
  clearTimeout(visit?.timer);
  visit = undefined;
  emitLocalEvent(EListners.appStateListner, "background");
  if (!hasUser()) return;
  openChatsUsed();

  const plan = planBackground({
    ...globalState,
    ...callState.get(),
    // A PIN that was changed elsewhere locks in spite of the window.
    isPinSkipped: !isAppLocked() && checkIfSkipPinVerification(),
    // Behind a lock no answer is awaited.
    isAnswerAwaited: !isAppLocked() && isAnswerAwaited(),
  });
  if (plan.closesModals) emitLocalEvent(EListners.closeAllModals, "filled");
  if (plan.locks === "now") checkSixDigit();
  if (plan.locks === "ifLong") beginVisit();
  if (plan.locks === "later") putLockOff();

  emitLocalEvent(EListners.audio_message_listner, "");
  globalState.backgroundTime = getAccurateTime();
  if (plan.disconnects) disconnect();
}

function announceReturn(): void {
  const announce = () => emitLocalEvent(EListners.appStateListner, "active");
  const isBiometric = prefs.isBiometricEnabledForUnlock.get();
  if (isBiometric) delayedActivation = setTimeout(announce, BIOMETRIC_SETTLE_MS);
  else announce();
}

function comeBack(): void {
  endVisit();
  prefs.isAppActive.set("isActive");
  endAway();
  inBackground("Opening the database again", openDatabase());
  if (!hasUser()) {
    inBackground("Checking maintenance", getMaintenanceStatus());
    return;
  }

  lockForReturn();
  globalState.backgroundTime = null;
  catchUpBackup("app-active");
  inBackground("Clearing the notifications", device.notifications.clearPendingNotifcations());
  announceReturn();
  inBackground("Taking the waiting messages", takeWaitingMessages());
  writeLogToFile("Client connecting from background");
  connect();
}

/** Applies the rules for leaving and returning until the app is closed. */
export function watchAppState(): void {
  const stops = [
    device.appState.onChange((state) => {
      leaveField();
      if (state === "active") comeBack();
      else leave();
    }),
    callState.subscribe(disconnectAfterCall),
    socketState.subscribe(disconnectOnceSaid),
  ];
  device.screen.onKillApp(() => {
    for (const stop of stops) stop();
    socketEmitter({ type: "closeSocket" });
  });
}
