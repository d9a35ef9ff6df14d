import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { settleChangedPin } from "@/core/changedPin";
import { corvelService } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { createHash, passwordDigest } from "@/wire/digest";
import { PINLENGTH } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { forgetFormerReversePin } from "./untoldReversePin";

export function reversed(pin: string): string {
  return [...pin].reverse().join("");
}

/** The empty text when this device doesn't know the digits. */
export function ownPin(): string {
  return corvelService.get().digitPin?.join("") ?? "";
}

/** The PIN's length, in the form that the server wants. */
export const pinStatusOf = (pin: string) => (pin.length === 6 ? PINLENGTH.SIX : PINLENGTH.FOUR);

/** The fields of the account's record that must change together when its PIN does. */
export async function pinFields(digits: readonly string[]) {
  return {
    pin: await createHash(digits.join("")),
    digitPin: [...digits],
    pinLength: digits.length,
  };
}

async function acceptedPinFields(pin: string) {
  const record = corvelService.get();
  const { userNumber, isPsdChange } = record;
  return {
    ...(await pinFields([...pin])),
    // While a code is owed, it may be the one that waits for that.
    ...(!isSecondStepOwed(record) && { isPinUnconfirmed: false }),
    // Until the account has a password of its own, its tokens are renewed with the PIN.
    ...(!isPsdChange && { password: await passwordDigest(userNumber ?? "", pin) }),
  };
}

/** Has this phone go by a PIN that was typed here, and that the server has accepted as the one of `changedPinDT`. */
export async function goByAcceptedPin(pin: string, changedPinDT?: string): Promise<void> {
  const isSameAccount = watchAccount();
  const fields = await acceptedPinFields(pin);
  const forgetting = forgetFormerReversePin(currentUserNumber(), fields.pin);
  await tolerate("Forgetting a former reverse PIN", forgetting);
  if (!isSameAccount()) throw new ExpectedError("The account changed after the check");
  const change = { changedPinDT: settleChangedPin(changedPinDT) };
  await tolerate("Saving the changed PIN", corvelService.set({ ...fields, ...change }));
}

/**
 * The server may know a PIN that this phone doesn't: one from another device, or its owner's own beside one that
 * somebody has chosen here by a proof.
 */
export const isForServerToJudge = () =>
  Boolean(globalState.isPinChanged || corvelService.get().isPinUnconfirmed);

export async function checkPassword(password: string): Promise<boolean> {
  const { userNumber, password: digest } = corvelService.get();
  return Boolean(userNumber) && (await passwordDigest(userNumber ?? "", password)) === digest;
}
