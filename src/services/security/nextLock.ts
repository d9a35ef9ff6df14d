/** When the next start asks for the PIN. The page that stands in for the lock can ask nobody else. */
import { languageTag, OFFERED } from "@/assets/locales/languages";
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { ownRecord } from "@/core/corvel/current";
import type { KeptLock } from "@/core/earlyPad";
import { globalState } from "@/core/globalState";
import { keepLock, keptLock } from "@/core/keptLock";
import { prefService, prefs } from "@/core/prefs";
import { device } from "@/device";
import { numberFrom } from "@/wire/fields";
import { getDontAskChoice, isPinSkipped } from "./dontAsk";
import { ownPin } from "./ownPin";

const NEVER = Number.MAX_SAFE_INTEGER;

/** Until then the PIN isn't asked for, if the window was ever opened. */
export const skipWindowEnd = () =>
  Number(corvelService.get().pinDisabledTime) + globalState.disablePinDuration * 60_000;

/**
 * The next page goes on with a sign-in that the server has accepted, up to the account's PIN. Else 0, also where the sign-out
 * before it couldn't be stored: then that account is still here, and owes all that it did.
 */
const digitsOfSignIn = () =>
  currentUserNumber() === "" ? numberFrom(prefs.BEGINNING.get().pinLength) : 0;

function looksTheSame({ theme, language, counts = [] }: Partial<KeptLock>): boolean {
  const digits = digitsOfSignIn() || globalState.digitPin;
  const chosen = prefService.getDefaultLanguage();
  return (
    theme === prefs.colorScheme.get() &&
    language === languageTag(OFFERED.includes(chosen) ? chosen : "en") &&
    counts.length === digits + 1
  );
}

/** Where something else is asked for as well, or in its place, the start shows that itself. */
function dueFrom(): number {
  if (digitsOfSignIn()) return 0;
  const user = corvelService.get();
  const isMoreAsked =
    isSecondStepOwed(user) ||
    user.isPassCodeEnabled ||
    user.stealthWipeout ||
    prefs.REMOVAL_OWED.of(user.userNumber ?? "").get() ||
    prefs.isBiometricEnabledForUnlock.get();
  if (!ownPin() || isMoreAsked) return NEVER;
  return isPinSkipped(user) ? skipWindowEnd() : 0;
}

/** Whether a start asks for nothing but the PIN, now or once that is due again. */
export const isPinAloneAsked = () => dueFrom() < NEVER;

/** After each change of what the lock asks for, or of its look. */
export function noteNextLock(): void {
  const kept = keptLock();
  if (!kept.html) return;
  const next = {
    dueFrom: looksTheSame(kept) ? dueFrom() : NEVER,
    isDontAskOn: getDontAskChoice(),
    isForSignIn: digitsOfSignIn() > 0,
  };
  const names = ["dueFrom", "isDontAskOn", "isForSignIn"] as const;
  if (names.some((name) => next[name] !== kept[name])) keepLock(next);
}

/** Once, at start-up. Nothing starts anew before the app has been left, or has started itself over. */
export function watchNextLock(): void {
  noteNextLock();
  ownRecord.subscribe(noteNextLock);
  device.appState.onChange(noteNextLock);
}
