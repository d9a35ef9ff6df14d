import type { Corvel } from "@/core/corvel";
import type { TextKey } from "@/core/texts";
import { reversed } from "@/services/security/ownPin";
import { createHash } from "@/wire/digest";

const digestsOf = (pin: string) => Promise.all([createHash(pin), createHash(reversed(pin))]);

/** Why these digits can't be the account's PIN: the lock would take them for something else. */
export async function newPinProblem(pin: string, user: Corvel): Promise<TextKey | undefined> {
  const [forwards, backwards] = await digestsOf(pin);
  const decoy = user.isDecoyPinEnabled ? user.decoyPin : undefined;
  if (forwards === decoy) return "YARVO_PIN_CANNOT_BE_DECOY_PIN";
  if (user.isReversePinEnabled && forwards === backwards) return "ALERT30";
  // A device that has yet to hear of the change would erase its chats, if it takes the reverse PIN to be on. The server
  // refuses it, too.
  if (backwards === user.pin && forwards !== backwards) {
    return "DECOY_PIN_CANNOT_BE_YARVO_PIN_REVERSE";
  }
  return backwards === decoy ? "YARVO_PIN_CANNOT_BE_DECOY_PIN_REVERSE" : undefined;
}

export async function decoyPinProblem(decoy: string, user: Corvel): Promise<TextKey | undefined> {
  const [forwards, backwards] = await digestsOf(decoy);
  if (forwards === user.pin) return "DECOY_PIN_CANNOT_BE_YARVO_PIN";
  return backwards === user.pin ? "DECOY_PIN_CANNOT_BE_YARVO_PIN_REVERSE" : undefined;
}
