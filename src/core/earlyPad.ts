/**
 * The number pad that a start shows until the lock itself is there. It looks as the lock did last, without the
 * account's name and picture. It judges nothing: the lock's own pad gets the digits. `app/boot/earlyPad.ts` draws it.
 */
import { latinDigits } from "@/wire/numbers";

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

interface EarlyPad {
  /** Takes it away, and passes on what was typed for so many digits, with whatever a finger is still on. */
  giveWay(length: number, press: (key: PadKey) => void): void;
  remove(): void;
}

let earlyPad: EarlyPad | undefined;
/** Something has been shown since the page was opened, such as why the app can't start. */
let isTooLate = false;

export function setEarlyPad(pad: EarlyPad): void {
  if (isTooLate) pad.remove();
  else earlyPad = pad;
}

/** For the lock, as it appears. */
export function takeOverEarlyPad(length: number, press: (key: PadKey) => void): void {
  earlyPad?.giveWay(length, press);
  earlyPad = undefined;
}

/** The start shows something. If that is the lock, it is drawn before the next task, and still gets the digits. */
export function endEarlyPad(): void {
  isTooLate = true;
  earlyPad?.remove();
  setTimeout(() => {
    earlyPad = undefined;
  });
}
