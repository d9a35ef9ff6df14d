import { isAppLocked } from "@/core/appLock";
import { within } from "@/core/async/within";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { ANSWERED_WITHIN_MS, endAway, isAnswerAwaited } from "@/core/state/away";
import { callState } from "@/core/state/calls";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { openChatsUsed } from "@/services/erasing/deadline";
import { checkSixDigit, lockForReturn, putLockOff } from "@/services/lock/lock";
import { checkIfSkipPinVerification } from "@/services/security/skipWindow";
import { leaveField } from "@/ui/shell/keyboard";
import { openDatabase } from "../openDatabase";
import { planBackground } from "./backgroundRules";

/** The biometric prompt hides and shows the app itself, which is no return to act on. */
const BIOMETRIC_SETTLE_MS = 500;
/** A device that has slept tells only then that it was left, and nobody has used the chats since. */
const LEAVING_IS_USE_MS = 3_600_000;

let delayedActivation: ReturnType<typeof setTimeout> | undefined;
/** The app was left with a prompt or a picker of its own open. */
let visit: { leftAt: number; isShort(): boolean; timer: ReturnType<typeof setTimeout> } | undefined;

const hasUser = () => Boolean(corvelService.get().userNumber);

/** What leaving the app and coming back mean for its connection, which comes with the engines. */
interface LineRules {
  left(): void;
  /** With nobody signed in, only the server's maintenance matters. */
  back(hasUser: boolean): void;
}

let line: LineRules | undefined;

export function provideLineRules(rules: LineRules): void {
  line = rules;
}

function beginVisit(): void {
  const timer = setTimeout(leave, ANSWERED_WITHIN_MS);
  visit = { leftAt: device.appState.since(), isShort: within(ANSWERED_WITHIN_MS), timer };
}

/** Looks at the clock too, since a frozen page runs no timers. */
function endVisit(): void {
  if (visit && !visit.isShort()) leave(visit.leftAt);
  clearTimeout(visit?.timer);
  visit = undefined;
}

/** All within the browser's own event: a hidden page's timers may never run. */
function leave(leftAt = device.appState.since()): void {
  clearTimeout(delayedActivation);
  clearTimeout(visit?.timer);
  visit = undefined;
  emitLocalEvent(EListners.appStateListner, "background");
  if (!hasUser()) return;
  if (Date.now() - leftAt < LEAVING_IS_USE_MS) openChatsUsed();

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
  if (plan.disconnects) line?.left();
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
  if (hasUser()) {
    lockForReturn();
    globalState.backgroundTime = null;
    announceReturn();
  }
  line?.back(hasUser());
}

/** Applies the rules for leaving and returning until the app is closed. It begins with the lock: chats may open soon. */
export function watchAppState(): void {
  const stop = device.appState.onChange((state) => {
    leaveField();
    if (state === "active") comeBack();
    else leave();
  });
  device.screen.onKillApp(stop);
}
