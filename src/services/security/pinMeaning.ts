import type { Corvel } from "@/core/corvel";
import type { Typed } from "@/core/typed";
import { createHash } from "@/wire/digest";
import { reversed } from "./ownPin";

export type PinMeaning = "reverse" | "decoy" | "real" | "wrong";

export const isDecoy = (digest: string, user: Corvel) =>
  Boolean(user.isDecoyPinEnabled) && digest === user.decoyPin;

/**
 * Whether there is a PIN that opens an empty app. Somebody who watches could time it, so the real one gets no head start.
 */
export const hasConcealingPin = (user: Corvel) =>
  Boolean(user.isDecoyPinEnabled || user.isReversePinEnabled);

/** If PINs are equal, the reverse PIN wins over the decoy PIN, and the decoy over the real one. */
export async function meaningOf(entry: Typed, user: Corvel): Promise<PinMeaning> {
  const [digest, backwards] = await Promise.all([createHash(entry), createHash(reversed(entry))]);
  // Without the second check, a PIN that reads the same both ways would erase everything at every unlock.
  if (user.isReversePinEnabled && backwards === user.pin && digest !== user.pin) return "reverse";
  if (isDecoy(digest, user)) return "decoy";
  return digest === user.pin ? "real" : "wrong";
}
