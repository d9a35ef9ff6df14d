import type { Corvel } from "@/core/corvel";
import { secrets } from "@/core/prefs";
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

/** Of what was typed, and of the same digits backwards. */
export const digestsOf = (entry: Typed) =>
  Promise.all([createHash(entry), createHash(reversed(entry))]);

/** Whether it may be a new PIN, or its reverse, whose change was interrupted. Then only the server can tell. */
export async function isBeingChosen(entry: Typed, account: string): Promise<boolean> {
  const { pin } = secrets.pendingSecret.of(account).get() ?? {};
  return typeof pin === "string" && (await digestsOf(entry)).includes(pin);
}

/** If PINs are equal, the reverse PIN wins over the decoy PIN, and the decoy over the real one. */
export async function meaningOf(entry: Typed, user: Corvel): Promise<PinMeaning> {
  const [digest, backwards] = await digestsOf(entry);
  // Without the second check, a PIN that reads the same both ways would erase everything at every unlock.
  if (user.isReversePinEnabled && backwards === user.pin && digest !== user.pin) return "reverse";
  if (isDecoy(digest, user)) return "decoy";
  return digest === user.pin ? "real" : "wrong";
}
