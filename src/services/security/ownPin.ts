import { type Corvel, corvelService } from "@/core/corvel";
import { createHash, passwordDigest } from "@/wire/digest";

export function reversed(pin: string): string {
  return [...pin].reverse().join("");
}

/** The empty text when this device doesn't know the digits. */
export function ownPin(): string {
  return corvelService.get().digitPin?.join("") ?? "";
}

/** The fields of the account's record that must change together when its PIN does. */
export async function pinFields(digits: readonly string[]): Promise<Corvel> {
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
