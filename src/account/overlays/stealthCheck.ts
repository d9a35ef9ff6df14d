/** An account that can be wiped from afar shows nothing while the order could not reach it. */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import {
  isAppLocked,
  isDecoyOpen,
  isEmptyAppOpen,
  mayShowChats,
  setCoverShown,
  subscribeToLock,
} from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { createStore } from "@/core/createStore";
import { inBackground, tolerate } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { device } from "@/device";
import { resumeAfterUnlock } from "@/services/lock/afterUnlock";
import { initAppMetaData } from "@/services/server/settings";
import { followErasureOrder, isErasureOrdered } from "@/services/session/erasureOrder";

/** How soon the server is asked again, while there is no connection and somebody looks at the app. */
const ASK_AGAIN_MS = 6000;
const ANSWER_WAIT_MS = 10_000;

let lastCheck = 0;
let wasConnected = false;

/** The server is being asked, and nobody knows yet that there is no network. */
export const isReaching = createStore(false);

/**
 * Whether an order to erase would be here by now, as it comes with a connection. A heartbeat tells only that there is
 * a line, and whoever has found the phone may hold back all that follows it.
 */
async function isServerHeard(): Promise<boolean> {
  const to = currentUserNumber();
  const order = isSocketConnected() ? false : isErasureOrdered(to);
  const asked = Promise.all([apiService.checkHeartBeat(), order]);
  const answer = withDeadline(asked, ANSWER_WAIT_MS, "Word from the server");
  const [, isOrdered] = await tolerate("Reaching the server", answer, [undefined, undefined]);
  if (isOrdered) followErasureOrder(to);
  return isOrdered === false;
}

function showCover(isShown: boolean): void {
  const isLifted = globalState.showedStealthCover && !isShown;
  setCoverShown("showedStealthCover", isShown);
  // Within the skip window no PIN follows that would take up what waited under it, nor in an open decoy.
  const isOpen = (currentUserNumber() && mayShowChats()) || isEmptyAppOpen();
  if (isLifted && isOpen) resumeAfterUnlock();
}

/**
 * Asks until there is an answer: the first may only have come too late, on a slow line or phone, and nothing
 * else would take the page away, as the connection stands by then.
 */
async function ask(check: number): Promise<boolean> {
  const isHeard = await isServerHeard();
  if (check !== lastCheck) return isHeard;
  isReaching.set(false);
  showCover(!isHeard);
  // A later order comes with the connection, which may never stand.
  const isSettled = isHeard && (isSocketConnected() || isDecoyOpen());
  if (!isSettled) setTimeout(() => void (isLookedAt(check) && askIfWanted(check)), ASK_AGAIN_MS);
  return isHeard;
}

async function askIfWanted(check: number): Promise<boolean> {
  if (corvelService.get().stealthWipeout) return ask(check);
  showCover(false);
  return true;
}

/** Whoever comes back to the app begins a new check. */
const isLookedAt = (check: number) => check === lastCheck && device.appState.current() === "active";

/** Resolves with whether the app may show. Only the latest check decides. */
export async function validateStealthWipeout(): Promise<boolean> {
  const check = ++lastCheck;
  const isWanted = Boolean(corvelService.get().stealthWipeout);
  isReaching.set(isWanted);
  // Covered at once, since on a dead line the answer takes ten seconds. What another lock covers
  // can wait for it.
  if (isWanted && !isSocketConnected() && !isAppLocked()) showCover(true);
  return askIfWanted(check);
}

export async function onTryAgain(): Promise<void> {
  if (await validateStealthWipeout()) inBackground("Loading the settings", initAppMetaData());
}

/**
 * Somebody who cuts an open app's connection would read on. Once the connection is back, the cover
 * goes by itself.
 */
function followConnection(): void {
  if (isSocketConnected() === wasConnected) return;
  wasConnected = isSocketConnected();
  checkIfOpen();
}

/** The app lets go of its connection whenever it is left, and asks when it comes back. A decoy has none. */
function checkIfOpen(): void {
  if (device.appState.current() === "active" && !isDecoyOpen()) void validateStealthWipeout();
}

/**
 * The server may have answered while the connection was still on its way, which then has no end to tell of. And a decoy
 * under the cover has none that would come back.
 */
function followNetwork(): void {
  if (!isSocketConnected()) checkIfOpen();
}

/** The PIN may be typed sooner than the server answers. */
function coverWhatOpens(): void {
  if (isReaching.get() && !isSocketConnected() && mayShowChats()) showCover(true);
}

/** Once, before the first connection. */
export function listenForStealthChecks(): void {
  subscribeToLock(coverWhatOpens);
  subscribeTo(EListners.stealthWipeout, () => void validateStealthWipeout());
  socketState.subscribe(followConnection);
  device.network.onChange(followNetwork);
}
