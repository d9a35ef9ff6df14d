import { isCoverShown, subscribeToLock } from "@/core/appLock";

/** From the first picture without the lock. Nobody has seen what lies there and reached for it any sooner. */
const REACTION_MS = 300;

function shield(pad: Element): void {
  const { top, left, width, height } = pad.getBoundingClientRect();
  const place = { position: "fixed", zIndex: "2147483647" };
  const size = { top: `${top}px`, left: `${left}px`, width: `${width}px`, height: `${height}px` };
  const element = document.createElement("div");
  Object.assign(element.style, place, size);
  document.body.append(element);
  requestAnimationFrame(() => setTimeout(() => element.remove(), REACTION_MS));
}

/** One digit too many comes when the lock has just gone, and isn't meant for the chat that lies in its place. */
export function catchSurplusDigits(screen: HTMLElement | null): () => void {
  const stop = subscribeToLock(() => {
    if (isCoverShown("showedPinModal")) return;
    stop();
    const pad = screen?.querySelector("fieldset");
    if (pad) shield(pad);
  });
  return stop;
}
