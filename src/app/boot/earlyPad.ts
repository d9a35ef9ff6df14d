// Works without React, the device and the texts: none of them is there yet.
import {
  isLiftedOver,
  type KeptLock,
  keepTouches,
  noteEarlyPress,
  type PadKey,
  padKeyOf,
  runningRelease,
  setEarlyPad,
} from "@/core/earlyPad";
import { typed } from "@/core/typed";
import { readOpening } from "@/device/browser/storage/opening";
import { parseJson } from "@/wire/json";

/** A page in the background draws no frame, and must start all the same. */
const FRAME_MS = 300;

/** Undefined when this start asks for no PIN, or for more than that. */
function lockDueNow(): KeptLock | undefined {
  const kept = parseJson(readOpening()) as KeptLock | null;
  const isDue = kept?.release === runningRelease() && kept.dueFrom <= Date.now();
  return isDue ? kept : undefined;
}

function loadStyle(href: string): Promise<unknown> {
  const link = document.createElement("link");
  Object.assign(link, { rel: "stylesheet", crossOrigin: "", href });
  document.head.append(link);
  return new Promise((resolve, reject) =>
    Object.assign(link, { onload: resolve, onerror: reject }),
  );
}

async function loadStyles(styles: readonly string[]): Promise<void> {
  const known = new Set([...document.styleSheets].map(({ href }) => href));
  await Promise.all(styles.filter((href) => !known.has(href)).map(loadStyle));
}

function draw({ html, counts, isDontAskOn, isForSignIn }: KeptLock): void {
  const page = document.createElement("div");
  page.id = "early-pad";
  page.innerHTML = html;
  for (const part of page.querySelectorAll<HTMLElement>("[data-style]")) {
    part.style.cssText = part.dataset.style ?? "";
  }
  const dontAsk = page.querySelector('[role="switch"]');
  dontAsk?.setAttribute("aria-checked", String(isDontAskOn));
  if (isForSignIn) {
    // Its empty place is as high as what the next page has there, so nothing moves.
    dontAsk?.parentElement?.style.setProperty("visibility", "hidden");
    dontAsk?.parentElement?.replaceChildren();
  }
  const status = page.querySelector('[role="status"]');
  const dots = page.querySelectorAll<HTMLElement>("[data-dot]");

  let digits: number[] = [];
  let pressLock: ((key: PadKey) => void) | undefined;

  function setDigits(next: number[]): void {
    digits = next;
    for (const [place, dot] of dots.entries()) dot.hidden = place >= digits.length;
    if (status) status.textContent = counts[digits.length] ?? "";
    page.toggleAttribute("data-full", digits.length === dots.length);
  }

  function press(key: PadKey, event: Event): void {
    noteEarlyPress(event);
    if (pressLock) pressLock(key);
    else if (digits.length === dots.length) return;
    else setDigits(key === "delete" ? digits.slice(0, -1) : [...digits, key]);
  }

  /** As the lock's pad does, it takes a touch as it ends: two quick thumbs make no click. */
  function onTouch(event: Event): void {
    const button = event.target instanceof Element && event.target.closest("fieldset button");
    if (!button || !event.cancelable) return;
    event.preventDefault();
    if ("changedTouches" in event && !isLiftedOver(button, event as TouchEvent)) return;
    press(button.textContent ? Number(button.textContent) : "delete", event);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const key = padKeyOf(event);
    if (key === undefined || (event.repeat && key !== "delete")) return;
    event.preventDefault();
    press(key, event);
  }

  /** Whoever comes back may be somebody else. */
  const forget = () => document.hidden && setDigits([]);

  function remove(): void {
    page.remove();
    document.removeEventListener("keydown", onKeyDown);
    document.removeEventListener("visibilitychange", forget);
  }

  keepTouches(page);
  page.addEventListener("click", onTouch);
  page.addEventListener("touchend", onTouch);
  document.addEventListener("keydown", onKeyDown);
  document.addEventListener("visibilitychange", forget);
  setDigits([]);
  document.body.prepend(page);
  page.querySelector<HTMLElement>('[role="dialog"]')?.focus();
  setEarlyPad({
    element: page,
    remove,
    hasDigits: () => digits.length > 0,
    isFull: (length) => length === dots.length && length === digits.length,
    take() {
      const pin = typed(digits.join(""));
      digits = [];
      pressLock = () => {};
      return pin;
    },
    giveWay(length, pressOwn) {
      remove();
      // A finger that was still on the pad of a PIN that was taken has typed one digit too many.
      pressLock ??= pressOwn;
      if (length === dots.length) for (const digit of digits) pressOwn(digit);
      digits = [];
    },
  });
}

/** Shows the lock's stand-in, if the PIN is due. Resolves once it is painted, or at once. */
export async function showEarlyPad(): Promise<void> {
  const kept = lockDueNow();
  if (!kept) return;
  document.documentElement.dataset.theme = kept.theme;
  document.documentElement.lang = kept.language;
  try {
    await loadStyles(kept.styles);
  } catch {
    // Without them the start shows its splash, as it does for whoever has no PIN.
    return;
  }
  draw(kept);
  await new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, FRAME_MS);
  });
}
