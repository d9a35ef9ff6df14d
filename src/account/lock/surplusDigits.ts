import { isAppLocked, isCoverShown, subscribeToLock } from "@/core/appLock";
import { padKeyOf } from "@/core/earlyPad";
import { globalState } from "@/core/globalState";
import { takeTypedOn } from "@/ui/kit/gestures/typedOn";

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

const isWritten = ({ target }: KeyboardEvent) =>
  target instanceof Element && target.matches("input, textarea");

/**
 * A chat's field has the focus again. Digits may be the PIN once more, and "Enter" would send what stands there. But a
 * PIN has no more digits than the lock asks for, and no letters: with such a key, all of it was meant for the field.
 */
function createTaker(): (event: KeyboardEvent) => boolean {
  let held = "";
  return (event) => {
    if (isAppLocked()) return false;
    // Some keyboards want it for each digit.
    if (event.key === "Shift") return true;
    const key = padKeyOf(event);
    if (event.key === "Enter") held = "";
    else if (!isWritten(event)) return false;
    else if (key === "delete") held = held.slice(0, -1);
    else if (key !== undefined && held.length < globalState.digitPin) held += event.key;
    else {
      if (held) document.execCommand("insertText", false, held);
      return false;
    }
    return true;
  };
}

/**
 * One digit too many comes when the lock has just gone, and isn't meant for what lies in its place. `onGone` follows at
 * once.
 */
export function catchSurplusDigits(screen: HTMLElement | null, onGone?: () => void): () => void {
  const stop = subscribeToLock(() => {
    if (isCoverShown("showedPinModal")) return;
    stop();
    const pad = screen?.querySelector("fieldset");
    if (pad) shield(pad);
    takeTypedOn(["keydown"], createTaker());
    onGone?.();
  });
  return stop;
}
