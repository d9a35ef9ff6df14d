import { isAppLocked, isCoverShown, subscribeToLock } from "@/core/appLock";
import { padKeyOf } from "@/core/earlyPad";
import { takeKeysTypedOn } from "@/ui/kit/gestures/typedOn";

/** Counted from the first picture without the lock. A tap that comes sooner can't be meant for what that shows. */
const REACTION_MS = 300;

/** Takes the taps where the pad has been. */
function shield(pad: Element): void {
  const { top, left, width, height } = pad.getBoundingClientRect();
  const place = { position: "fixed", zIndex: "2147483647" };
  const size = { top: `${top}px`, left: `${left}px`, width: `${width}px`, height: `${height}px` };
  const element = document.createElement("div");
  Object.assign(element.style, place, size);
  document.body.append(element);
  requestAnimationFrame(() => setTimeout(() => element.remove(), REACTION_MS));
}

/** A chat's field has the focus again, and "Enter" would send what stands there. */
function isSurplus(event: KeyboardEvent): boolean {
  const isWritten = event.target instanceof Element && event.target.matches("input, textarea");
  return !isAppLocked() && (event.key === "Enter" || (isWritten && padKeyOf(event) !== undefined));
}

/**
 * One digit too many comes when the lock has just gone, and isn't meant for the chat that lies in its place. `onGone`
 * follows at once.
 */
export function catchSurplusDigits(screen: HTMLElement | null, onGone?: () => void): () => void {
  const stop = subscribeToLock(() => {
    if (isCoverShown("showedPinModal")) return;
    stop();
    const pad = screen?.querySelector("fieldset");
    if (pad) shield(pad);
    takeKeysTypedOn(isSurplus);
    onGone?.();
  });
  return stop;
}
