import { useState } from "react";
import { useOwnRecord } from "@/core/corvel";
import type { Typed } from "@/core/typed";
import { provePin } from "@/services/lock/entries";
import { warningOnRecord } from "@/services/security/guesses";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { useWhenLeft } from "./useWhenLeft";

/**
 * For pages of the open app that ask for the PIN: they sign out for wrong ones as the lock does, so they warn as well.
 * The second part judges an entry, and the first says what came of it.
 */
export function useWrongAttempts() {
  useOwnRecord();
  const [refused, setRefused] = useState<WrongAttemptInfo>();
  // A lock may come, which forgives it or counts on.
  useWhenLeft(() => setRefused(undefined));

  async function prove(pin: Typed) {
    const proof = await provePin(pin);
    setRefused(proof.isRight ? undefined : proof.wrongAttempt);
    return proof;
  }
  return [refused ?? warningOnRecord(), prove] as const;
}
