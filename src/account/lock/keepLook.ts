import { runningRelease } from "@/core/earlyPad";
import { keepLock } from "@/core/keptLock";
import { isLineTaken } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { noteNextLock } from "@/services/security/nextLock";
import pill from "./AccountPill.module.css";
import pad from "./NumPad.module.css";
import panel from "./PinPanel.module.css";

/** Once the chats are there, which are waited for. */
const KEPT_AFTER_MS = 1500;

/** The style sheets that have come with the lock. */
const styles = [...document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]')].map(
  ({ href }) => href,
);

const select = (root: Element, name: string | undefined) =>
  root.querySelectorAll<HTMLElement>(`.${name}`);

/** The stand-in's content security policy lets no style stand in its text. */
function moveStyles(copy: Element): void {
  for (const part of [copy, ...copy.querySelectorAll("[style]")]) {
    part.setAttribute("data-style", part.getAttribute("style") ?? "");
    part.removeAttribute("style");
  }
}

function anonymous(lock: HTMLElement): HTMLElement {
  const copy = lock.cloneNode(true) as HTMLElement;
  const height = select(lock, pill.pill)[0]?.offsetHeight ?? 0;
  for (const account of select(copy, pill.pill)) {
    account.replaceChildren();
    account.removeAttribute("id");
    account.style.cssText = `visibility: hidden; height: ${height}px`;
  }
  for (const warning of select(copy, panel.warning)) warning.replaceChildren();
  for (const wait of select(copy, panel.waiting)) wait.remove();
  for (const box of select(copy, panel.box)) {
    const dot = document.createElement("span");
    dot.className = panel.dot ?? "";
    dot.hidden = true;
    dot.dataset.dot = "";
    box.replaceChildren(dot);
  }
  // Only the keys work ahead of the lock.
  for (const name of [panel.signOut, panel.dontAsk, pad.extra]) {
    for (const part of select(copy, name)) part.inert = true;
  }
  for (const part of [copy, ...copy.querySelectorAll("[data-testid]")]) {
    part.removeAttribute("data-testid");
  }
  copy.removeAttribute("aria-describedby");
  moveStyles(copy);
  return copy;
}

/** Keeps how the lock looks. The next start shows that until the lock itself is there. */
export function keepLookOf(screen: HTMLElement | null, digits: number): void {
  const lock = screen?.closest<HTMLElement>('[role="dialog"]');
  // A call has its own parts there, also while it waits.
  if (!lock || isLineTaken()) return;
  const copy = anonymous(lock);
  const { dataset, lang } = document.documentElement;
  const counts = Array.from({ length: digits + 1 }, (_, filled) =>
    translateText("PIN_DIGITS_ENTERED", filled, digits),
  );
  setTimeout(() => {
    const html = `<div class="window"><div class="column">${copy.outerHTML}</div></div>`;
    const look = { styles, html, counts, theme: dataset.theme ?? "", language: lang };
    keepLock({ ...look, release: runningRelease() });
    noteNextLock();
  }, KEPT_AFTER_MS);
}
