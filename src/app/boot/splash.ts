// Works without React and the text tables: both need the device, which may be what is missing.

const splash = () => document.getElementById("splash");

export function showSplash(): void {
  splash()?.style.removeProperty("display");
}

export function hideSplash(): void {
  splash()?.style.setProperty("display", "none");
}

/** Says on the splash why the app can't start. */
export function showStartNotice(text: string, { canRetry }: { canRetry: boolean }): void {
  const notice = document.createElement("p");
  notice.setAttribute("role", "alert");
  notice.textContent = text;
  const retry = document.createElement("button");
  retry.textContent = "Try again";
  retry.addEventListener("click", () => location.reload());
  splash()?.replaceChildren(notice, ...(canRetry ? [retry] : []));
  showSplash();
}
