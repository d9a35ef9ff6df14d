import { hideSplash } from "./boot/splash";

let markShown = () => {};
const shown = new Promise<void>((resolve) => {
  markShown = resolve;
});

let isHeld = false;
let isReady = false;

/** Whatever is drawn before that stays under the splash. */
export async function holdSplash(until: Promise<void>): Promise<void> {
  isHeld = true;
  await until;
  isHeld = false;
  if (isReady) revealApp();
}

/** Takes the splash away. What can wait for the first screen goes on once that is painted. */
export function revealApp(): void {
  isReady = true;
  if (isHeld) return;
  hideSplash();
  requestAnimationFrame(() => setTimeout(markShown));
}

export const firstScreenShown = () => shown;
