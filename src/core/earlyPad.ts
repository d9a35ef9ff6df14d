/**
 * The number pad that a start shows until the lock itself is there. It looks as the lock did last, without the
 * account's name and picture. It judges nothing: the lock gets the digits. `app/boot/earlyPad.ts` draws it.
 */
import { latinDigits } from "@/wire/numbers";
import type { Typed } from "./typed";

export type PadKey = number | "delete";

/** What the next start knows of the lock before that is there. It tells nobody more than the lock itself would. */
export interface KeptLock {
  /** The release that drew it. Another one may draw it otherwise. */
  release: string;
  styles: string[];
  html: string;
  theme: string;
  language: string;
  /** What a screen reader hears with no digit, one digit and so on. */
  counts: string[];
  /** When the PIN is next asked for, and nothing else with it. */
  dueFrom: number;
  isDontAskOn: boolean;
  /** The page that asks for the PIN of a sign-in offers no such choice. */
  isForSignIn: boolean;
}

/** Named after its content, as all that it loads is. */
export const runningRelease = (): string =>
  document.querySelector<HTMLScriptElement>('script[type="module"]')?.src ?? "";

/** What a key of a keyboard means on a number pad. */
export function padKeyOf(event: KeyboardEvent): PadKey | undefined {
  if (event.ctrlKey || event.metaKey || event.altKey) return undefined;
  if (event.key === "Backspace") return "delete";
  const key = latinDigits(event.key);
  return /^\d$/.test(key) ? Number(key) : undefined;
}

/** The browser takes a thumb that shakes for one that scrolls, and no touch of that counts. */
export function keepTouches(pad: Element): void {
  const keep = (event: Event) => event.cancelable && event.preventDefault();
  pad.addEventListener("touchmove", keep, { passive: false });
}

/** A quick thumb rolls off the key by as many pixels. */
const BESIDE_KEY = 12;

/** Whoever has slid off a key doesn't want it. One that went from under the finger counts. */
export function isLiftedOver(key: Element, { changedTouches }: TouchEvent): boolean {
  if (!key.isConnected) return true;
  const { left, right, top, bottom } = key.getBoundingClientRect();
  return [...changedTouches].some(
    ({ clientX: x, clientY: y }) =>
      x > left - BESIDE_KEY &&
      x < right + BESIDE_KEY &&
      y > top - BESIDE_KEY &&
      y < bottom + BESIDE_KEY,
  );
}

export interface EarlyPad {
  element: HTMLElement;
  hasDigits(): boolean;
  isFull(length: number): boolean;
  /** Gives a whole PIN away, and goes on showing its dots. */
  take(): Typed;
  /** Goes, and passes on what was typed for so many digits, with whatever a finger is still on. */
  giveWay(length: number, press: (key: PadKey) => void): void;
  remove(): void;
}

/** Since the page was opened, in milliseconds. Undefined while nobody has pressed a key of the pad. */
let pressedAt: number | undefined;

/** Takes the event's own time: a start keeps a slow phone busy, and it hears of a press late. */
export function noteEarlyPress({ timeStamp }: Event): void {
  pressedAt = timeStamp;
}

export const lastEarlyPress = (): number | undefined => pressedAt;

let earlyPad: EarlyPad | undefined;
/** Something has been shown since the page was opened, such as why the app can't start. */
let isTooLate = false;

export function setEarlyPad(pad: EarlyPad): void {
  if (isTooLate) pad.remove();
  else earlyPad = pad;
}

export const currentEarlyPad = (): EarlyPad | undefined => earlyPad;

/** For the lock, as it appears: the pad is its own from here on. */
export function takeOverEarlyPad(): void {
  earlyPad = undefined;
}

/** With what was typed there. */
export function dropEarlyPad(): void {
  earlyPad?.remove();
  earlyPad = undefined;
}

/** The start shows something. If that is the lock, it is drawn before the next task, and takes the pad over. */
export function endEarlyPad(): void {
  isTooLate = true;
  setTimeout(dropEarlyPad);
}
