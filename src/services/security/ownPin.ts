import { isHeldForPin } from "@/core/changedPin";
import { corvelService } from "@/core/corvel";
import { createHash, passwordDigest } from "@/wire/digest";
import { PINLENGTH } from "@/wire/enums";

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

/**
 * The server may know a PIN that this phone doesn't: one from another device, or its owner's own beside one that
 * somebody has chosen here by a proof.
 */
export const isForServerToJudge = isHeldForPin;

export async function checkPassword(password: string): Promise<boolean> {
  const { userNumber, password: digest } = corvelService.get();
  return Boolean(userNumber) && (await passwordDigest(userNumber ?? "", password)) === digest;
}
