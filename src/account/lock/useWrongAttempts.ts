import { useOwnRecord } from "@/core/corvel";
import { warningOnRecord } from "@/services/security/guesses";
import type { WrongAttemptInfo } from "@/services/security/lockouts";

/** For pages of the open app that ask for the PIN: they sign out for wrong ones as the lock does, so they warn as well. */
export function useWrongAttempts(): WrongAttemptInfo {
  useOwnRecord();
  return warningOnRecord();
}
