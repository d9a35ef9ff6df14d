import { ExpectedError } from "@/wire/expected";
import { globalState } from "./globalState";

/** The empty text while nobody is signed in. */
export function currentUserNumber(): string {
  return globalState.currentUser ?? "";
}

export function requireCurrentUser(): string {
  if (!globalState.currentUser) throw new ExpectedError("Nobody is signed in");
  return globalState.currentUser;
}
