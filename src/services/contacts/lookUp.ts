/*
 * Turns a typed number into a profile, or into a reason with a sentence to show. The lockout is
 * checked before the server is asked, a hit clears the count of misses, and an unknown number adds
 * to it. Errors raised by the request are turned into results too, so callers branch on the result
 * instead of catching.
 */
import { RefusalError, refusalCode } from "@/api/errors";
import { translateText } from "@/core/texts";
import { getFriendFromServer } from "@/messaging/friends/lookup";
import { type FriendProfile, friendProfileFrom } from "@/wire/records/friend";
import {
  onWrongSearchAttempt,
  resetSearchBlockStatus,
  searchBlockStatus,
} from "../checks/searchLockout";
import { explainFailure } from "./failures";

/**
 * Declaring `found` as undefined in the second form lets callers test `found` to tell the two
 * apart.
 */
export type Lookup =
  | { found: FriendProfile }
  | { found?: undefined; reason: "unknown" | "lockedOut" | "failed"; text: string };

/** Asks the server for a number that a person has typed. Misses count towards the lockout. */
export async function lookUpNumber(userNumber: string): Promise<Lookup> {
  if (searchBlockStatus().status) {
    return { reason: "lockedOut", text: translateText("BLOCKED_SEARCH_ALERT") };
  }
  try {
    const friend = await getFriendFromServer(userNumber);
    resetSearchBlockStatus();
    return { found: friendProfileFrom(friend) };
  } catch (error) {
    // Only this refusal counts as a miss. A lost connection or another refusal falls through to
    // "failed", so a bad line can't lock anybody out.
    if (error instanceof RefusalError && refusalCode(error.data) === "friend_not_exists") {
      onWrongSearchAttempt();
      return { reason: "unknown", text: translateText("USER_NOT_EXISTS") };
    }
    return { reason: "failed", text: explainFailure("Looking a number up", error) };
  }
}
