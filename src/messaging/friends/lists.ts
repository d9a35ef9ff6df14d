/*
 * Puts together one list of people from the account's database and two answers of the server, and
 * can send news to everybody on it. A failure while listing comes back as an ERROR reply, not as a
 * rejection, so callers must look at the status.
 */
import { apiService } from "@/api";
import { requireCurrentUser } from "@/core/account";
import { inBackground, logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { EScoketEvents, EUPDATEUSERINFO } from "@/wire/enums";
import { creator, getFriendFromServer, unhurried } from "./lookup";
import { emitUserPrivacyChanged } from "./ownDetails";
import { assertSignedIn } from "./store";

export interface FriendListEntry {
  userNumber: string;
  friendName?: string;
}

export type FriendListReply =
  { status: "OK"; data: FriendListEntry[] } | { status: "ERROR"; data: string };

const NO_LIST: FriendListReply = { status: "ERROR", data: "Refrence doesn't exist" };

/** My contacts, those who added me and the server's list; the first mention of a number stays. */
export async function getAllFriends(): Promise<FriendListReply> {
  try {
    const contacts = await dbService.getMyFriends();
    const addedMe = await apiService.getFriendsWhoAddedMe();
    const listed = await apiService.getAllFriends();
    // Only this answer is indispensable. If the question of who added me is refused, the list
    // merely goes without those people.
    if (listed.status !== "ok") return NO_LIST;

    const named = [...contacts, ...(addedMe.status === "ok" ? addedMe.data : [])].map(
      ({ userName, userNumber }) => ({ friendName: userName, userNumber }),
    );
    // A map keeps the order of insertion, so contacts come first. Somebody who is "Ben" there and
    // "Benjamin" in the server's list appears once, as "Ben".
    const entries = new Map<string, FriendListEntry>();
    for (const entry of [...named, ...listed.data]) {
      if (!entries.has(entry.userNumber)) entries.set(entry.userNumber, entry);
    }
    return { status: "OK", data: [...entries.values()] };
  } catch (error) {
    logFailure("Listing the friends", error);
    return NO_LIST;
  }
}

/** Gives the same list, and then fetches everybody on it anew and tells them my key and permissions. */
export async function listAndTellFriends(): Promise<FriendListReply> {
  // Taken before the waiting starts: if another account signs in during the listing, the check
  // below rejects before anything is sent in the wrong name.
  const from = requireCurrentUser();
  const reply = await getAllFriends();
  if (reply.status !== "OK" || reply.data.length === 0) return reply;
  assertSignedIn(from);

  const me = creator();
  await emitUserPrivacyChanged(me);
  for (const { userNumber: to } of reply.data) {
    // Not awaited: the look-ups take turns in two lanes, and the reply is returned while they may
    // still be running.
    const refreshing = unhurried(() => getFriendFromServer(to, from));
    inBackground("Refreshing a friend", refreshing);
    socketService.emitSocketEvent(EScoketEvents.UPDATE_USER_REAL_TIMEINFO, {
      type: EUPDATEUSERINFO.FRIEND_UPDATED,
      from,
      to,
      data: { publicKey: me.publicKey },
    });
  }
  return reply;
}

export function resetFriendsSyncStateForUser(userNumber: string): void {
  prefs.REQUIRE_FRIENDS_V8.of(userNumber).remove();
}
