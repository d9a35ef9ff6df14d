import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { logFailure } from "@/core/debugLog";
import { blockUser } from "@/messaging/control/friends/blocking";
import { checkIfFriends, getChangedFriend } from "@/messaging/friends/lookup";
import { type FriendProfile, friendProfileFrom } from "@/wire/records/friend";
import { showMainSpinner } from "../device/spinner";

/** As the server lists them; none when it can't say. */
export async function getBlockedFriends(): Promise<{ userNumber: string; userAlias: string }[]> {
  try {
    const reply = await apiService.getBlockedFriends();
    return reply.status === "ok" ? reply.data : [];
  } catch (error) {
    logFailure("Listing the blocked", error);
    return [];
  }
}

/** Asks, then blocks or unblocks. Null when the person said no, or has been shown why it failed. */
export async function toggleBlock(user: { userNumber: string }): Promise<FriendProfile | null> {
  try {
    const outcome = await blockUser(user, { onLoading: () => showMainSpinner(true) });
    return outcome.status === "ok" ? friendProfileFrom(outcome.user) : null;
  } catch (error) {
    alertFailure("Changing a block", error);
    return null;
  } finally {
    showMainSpinner(false);
  }
}

/**
 * Asks the person, then lifts a block that the server has listed. If this phone doesn't know of the
 * block, another device may have lifted it after the list was made: then there is nothing to ask.
 */
export async function liftBlock(user: { userNumber: string }): Promise<FriendProfile | null> {
  try {
    const { user: known } = await checkIfFriends(user.userNumber);
    const friend = known.isBlockedByMe ? known : await getChangedFriend(user.userNumber);
    if (!friend.isBlockedByMe) return friendProfileFrom(friend);
  } catch (error) {
    alertFailure("Reading a block", error);
    return null;
  }
  return toggleBlock(user);
}
