// Works without React and the text tables: both need the device, which may be what is missing.

import { endEarlyPad } from "@/core/earlyPad";

const splash = () => document.getElementById("splash");

export const isSplashShown = () => splash()?.style.display !== "none";

export function showSplash(): void {
  splash()?.style.removeProperty("display");
}

let isLastWord = false;

/** Also removes the notice: the next time the splash shows, there may be nothing to say. */
export function hideSplash(): void {
  endEarlyPad();
  if (isLastWord) return;
  splash()?.replaceChildren();
  splash()?.style.setProperty("display", "none");
}

/** What the splash says of a slow start is English until the texts are there. Without a `retryText` there is no button. */
export function setSlowNotice(text: string, retryText = ""): void {
  splash()?.querySelector(".still-loading p")?.replaceChildren(text);
  splash()?.querySelector(".still-loading a")?.replaceChildren(retryText);
}

/**
 * Says on the splash why the app can't start. `wayOn` names the button that goes on, by default
 * with a reload; without a name there is no button.
 */
export function showStartNotice(
  text: string,
  retryText?: string,
  onRetry = () => location.reload(),
): void {
  endEarlyPad();
  const notice = document.createElement("p");
  notice.setAttribute("role", "alert");
  notice.textContent = text;
  splash()?.replaceChildren(notice);
  if (retryText) {
    const retry = document.createElement("button");
    retry.textContent = retryText;
    retry.addEventListener("click", onRetry);
    splash()?.append(retry);
  }
  showSplash();
}

/** For what only a reload mends. A screen that fails for the same reason hides the splash, and must leave this there. */
export function showLastNotice(text: string, retryText: string): void {
  showStartNotice(text, retryText);
  isLastWord = true;
}
