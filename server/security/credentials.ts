import type { Context } from "../context";
import { hashSecret } from "./hashing";

export interface PinPair {
  PIN: string;
  RPIN: string;
}

/** The hashes that stand for a PIN, and for the password made from it where one is given. */
export async function hashPin({ settings }: Context, pair: PinPair, password?: string) {
  const hash = (secret: string) => hashSecret(secret, settings.hashCost);
  const [pin, reversedPin, passwordHash] = await Promise.all([
    hash(pair.PIN),
    hash(pair.RPIN),
    password && hash(password),
  ]);
  return { pin, reversedPin, ...(passwordHash ? { password: passwordHash } : {}) };
}
