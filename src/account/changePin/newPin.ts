import { isRefused, refusalCode } from "@/api/errors";
import { failureText } from "@/api/refusalText";
import { isUnanswered } from "@/api/undecided";
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { device } from "@/device";
import { setProtection } from "@/services/security/protections";
import { maskedNumber } from "@/wire/numbers";
import { type Recovery, resetPin, savePin } from "./savePin";

/** For which account the PIN is chosen, and by what proof if the present one was forgotten. */
export type PinChoice = {
  /** The reverse PIN is switched on with the new PIN. */
  isFromReversePin?: boolean;
} & (
  | ({ isforgotPinFromLogin?: false } & Partial<Pick<Recovery, "recoveryMeta">>)
  | (Recovery & { isforgotPinFromLogin: true })
);

/** Resolves with what to announce. */
async function store(pin: string, choice: PinChoice): Promise<TextKey> {
  if (choice.isforgotPinFromLogin) {
    await resetPin(pin, choice);
    return "ALERT39";
  }
  const { isStored } = await savePin(pin, choice.recoveryMeta);
  if (!isStored) return "PIN_CHANGED_BUT_NOT_SAVED";
  if (choice.recoveryMeta && corvelService.get().isPinUnconfirmed) return "PIN_CHANGED_UNTIL_CODE";
  try {
    if (choice.isFromReversePin) await setProtection("isReversePinEnabled", true);
    return "ALERT39";
  } catch (error) {
    logFailure("Switching the reverse PIN on", error);
    return "PIN_CHANGED_WITHOUT_REVERSE";
  }
}

/** It was replaced on another device since it was given. */
const isProofOutdated = (error: unknown) =>
  isRefused(error) && ["not_matched", "invalid-creds"].includes(refusalCode(error.data) ?? "");

const PIN_PROBLEMS: ReadonlySet<unknown> = new Set([
  "alert30",
  "is_decoy_pin",
  "decoy_pin_cannot_be_yarvo_pin_reverse",
]);

/** The server takes no such PIN, however often it is sent. */
const isPinRefused = (error: unknown) =>
  isRefused(error) && PIN_PROBLEMS.has(refusalCode(error.data));

function reasonOf(error: unknown, { recoveryMeta, ...choice }: PinChoice): string {
  if (!recoveryMeta || !isProofOutdated(error)) return failureText(error);
  const number = choice.isforgotPinFromLogin ? choice.userNumber : currentUserNumber();
  return translateText("RESET_YOUR_PIN_FOR_YOUR_YARVO_NUMBER", maskedNumber(number));
}

/** Resolves with what to tell the person, and whether he has to choose another PIN. Never rejects. */
export async function changePin(
  pin: string,
  choice: PinChoice,
): Promise<{ isChanged: boolean; needsAnother?: boolean; text: string }> {
  const hadNetwork = device.network.isConnected();
  try {
    return { isChanged: true, text: translateText(await store(pin, choice)) };
  } catch (error) {
    logFailure("Changing the PIN", error);
    // Only the answer may have been lost. Whoever was told that the old PIN holds would type it until he is logged out.
    const text =
      hadNetwork && isUnanswered(error)
        ? translateText("PIN_MAY_BE_CHANGED")
        : translateText("PIN_NOT_CHANGED", reasonOf(error, choice));
    return { isChanged: false, needsAnother: isPinRefused(error), text };
  }
}
