import { hideSplash } from "./boot/splash";

let markShown = () => {};
const shown = new Promise<void>((resolve) => {
  markShown = resolve;
});

/** Takes the splash away. What can wait for the first screen goes on once that is painted. */
export function revealApp(): void {
  hideSplash();
  requestAnimationFrame(() => setTimeout(markShown));
}

export const firstScreenShown = () => shown;
