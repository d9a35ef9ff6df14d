import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { createHash, passwordDigest } from "@/wire/digest";
import { PINLENGTH } from "@/wire/enums";
import type { AccountRecord } from "@/wire/records/account";

export function reversed(pin: string): string {
  return [...pin].reverse().join("");
}

/** The empty text when this device doesn't know the digits. */
export function ownPin(): string {
  return corvelService.get().digitPin?.join("") ?? "";
}

/** The PIN's length, in the form that the server wants. */
export const pinStatusOf = (pin: string) => (pin.length === 6 ? PINLENGTH.SIX : PINLENGTH.FOUR);

/** The PIN's last change, as the own record keeps it: its time in seconds is empty for never. */
export function pinChangeOf({ changedPinDT, changedPinBy }: AccountRecord) {
  const time = Date.parse(changedPinDT);
  const seconds = Number.isNaN(time) ? "" : String(Math.floor(time / 1000));
  return { changedPinDT: seconds, changedPinBy };
}

/** The fields of the account's record that must change together when its PIN does. */
export async function pinFields(digits: readonly string[]) {
  return {
    pin: await createHash(digits.join("")),
    digitPin: [...digits],
    pinLength: digits.length,
  };
}

/** For a PIN that the server has just accepted, and which this phone may not have known. */
export async function acceptedPinFields(pin: string) {
  const { userNumber, isPsdChange } = corvelService.get();
  return {
    ...(await pinFields([...pin])),
    // Until the account has a password of its own, its tokens are renewed with the PIN.
    ...(!isPsdChange && { password: await passwordDigest(userNumber ?? "", pin) }),
  };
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
