import { useState } from "react";
import { useOwnRecord } from "@/core/corvel";
import { warningOnRecord } from "@/services/security/guesses";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { useWhenLeft } from "./useWhenLeft";

/**
 * For pages of the open app that ask for the PIN: they sign out for wrong ones as the lock does, so they warn as well.
 * The second part takes what is said of an entry that was refused here.
 */
export function useWrongAttempts() {
  useOwnRecord();
  const [refused, setRefused] = useState<WrongAttemptInfo>();
  // A lock may come, which forgives it or counts on.
  useWhenLeft(() => setRefused(undefined));
  return [refused ?? warningOnRecord(), setRefused] as const;
}
