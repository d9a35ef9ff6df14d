import { corvelService } from "@/core/corvel";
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

export async function checkPassword(password: string): Promise<boolean> {
  const { userNumber, password: digest } = corvelService.get();
  return Boolean(userNumber) && (await passwordDigest(userNumber ?? "", password)) === digest;
}
