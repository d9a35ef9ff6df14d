import { device } from "@/device";
import { isAppLocked } from "../appLock";
import { isInCall } from "../state/calls";

/** This long without a touch or a key, and a person is taken to have put the phone down. */
export const IDLE_MS = 15_000;
/** The wait after the app is left: short, since a phone freezes an app before long. */
const AWAY_MS = 1000;

/** Whoever is typing reaches for the next key sooner. */
export const TYPING_PAUSE_MS = 1000;

const waiting = new Set<() => void>();
let lastActivity = Number.NEGATIVE_INFINITY;

/** For the window's touches and keys. */
export function noteActivity(): void {
  lastActivity = performance.now();
  for (const startOver of waiting) startOver();
}

/** Whether somebody is typing, or tapping. */
export const isActive = (): boolean => performance.now() - lastActivity < TYPING_PAUSE_MS;

/** Runs the work as soon as no touch or key has come for so long. Returns a cancel. */
export function afterPause(ms: number, work: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function startOver(): void {
    clearTimeout(timer);
    timer = setTimeout(finish, ms);
  }
  function cancel(): void {
    clearTimeout(timer);
    waiting.delete(startOver);
  }
  function finish(): void {
    cancel();
    work();
  }
  waiting.add(startOver);
  startOver();
  return cancel;
}

const isAway = () => device.appState.current() === "background";

/**
 * Runs work that holds everything else up, once nobody is waiting for the app: it has been left, or
 * lies untouched. Never in a call, nor behind a lock that is about to be opened. Returns a cancel.
 */
export function whenIdle(work: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function startOver(): void {
    clearTimeout(timer);
    timer = setTimeout(attempt, isAway() ? AWAY_MS : IDLE_MS);
  }
  function attempt(): void {
    if (isInCall() || (isAppLocked() && !isAway())) startOver();
    else {
      cancel();
      work();
    }
  }
  const stopWatching = device.appState.onChange(startOver);
  function cancel(): void {
    clearTimeout(timer);
    stopWatching();
    waiting.delete(startOver);
  }
  waiting.add(startOver);
  startOver();
  return cancel;
}
