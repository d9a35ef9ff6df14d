/** When the app connects, and when it hangs up. */
import { currentUserNumber } from "@/core/account";
import { isDecoyOpen } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { socketEmitter } from "@/core/commands";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { allOf, emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { callState, isInCall } from "@/core/state/calls";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { device } from "@/device";
import { isHidden } from "@/messaging/control/notices/hidden";
import { startProcessingMessagesFromBackground } from "@/messaging/receive/batch/background";
import { emptyIdleCache } from "@/services/files/cleanUp";
import { getMaintenanceStatus } from "@/services/server/maintenance";
import { catchUpBackup, finishBackup } from "@/services/session/catchUpBackup";
import { followErasureOrder, isErasureOrdered } from "@/services/session/erasureOrder";
import { isOn } from "@/wire/json";
import { provideLineRules } from "./appState";

/** The time in which a call's last words, and its notice, can still leave. */
const CALL_CLOSES_WITHIN_MS = 2000;
/**
 * The time in which finished uploads, and events that an outage has held up, can still leave. On a
 * slow line the list of chats that comes first takes up to a minute, and a busy server has some
 * events sent again half a minute later.
 */
const SAYS_WITHIN_MS = 100_000;

let wasInCall = false;
let closing: ReturnType<typeof setTimeout> | undefined;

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
  void finishBackup();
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

function clearNotifications(): void {
  inBackground("Clearing the notifications", device.notifications.clearPendingNotifcations());
}

/** From another window: the app was never hidden, and files may have been deleted there. */
function lookIn(): void {
  clearNotifications();
  emitLocalEvent(EListners.roomMade);
}

/** A decoy stays offline, also where no lock comes at which the phone would hear that it is to erase itself. */
async function hearOrders(): Promise<void> {
  const account = currentUserNumber();
  if (isOn(corvelService.get().stealthWipeout)) emitLocalEvent(EListners.stealthWipeout, true);
  else if (await isErasureOrdered(account)) followErasureOrder(account);
}

function comeBack(hasUser: boolean): void {
  if (!hasUser) {
    inBackground("Checking maintenance", getMaintenanceStatus());
    return;
  }
  if (isDecoyOpen()) {
    inBackground("Asking for orders", hearOrders());
    return;
  }
  catchUpBackup("app-active");
  clearNotifications();
  inBackground("Taking the waiting messages", takeWaitingMessages());
  writeLogToFile("Client connecting from background");
  connect();
}

/** Follows the app as it is left and opened again, until it is closed. */
export function watchLine(): void {
  provideLineRules({ left: disconnect, back: comeBack });
  const stop = allOf(
    callState.subscribe(disconnectAfterCall),
    socketState.subscribe(disconnectOnceSaid),
    device.attention.onChange((isThere) => isThere && lookIn()),
  );
  device.screen.onKillApp(() => {
    stop();
    socketEmitter({ type: "closeSocket" });
  });
}
