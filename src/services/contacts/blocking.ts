import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { requireCurrentUser } from "@/core/account";
import { logFailure } from "@/core/debugLog";
import { blockUser, storeBlock } from "@/messaging/control/friends/blocking";
import { checkIfFriends } from "@/messaging/friends/lookup";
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
 * Asks, then lifts a block that the server lists. This phone may not know of it: without storing it
 * first, the question would be whether to block.
 */
export async function liftBlock(user: { userNumber: string }): Promise<FriendProfile | null> {
  try {
    const account = requireCurrentUser();
    const friend = (await checkIfFriends(user.userNumber)).user;
    if (!friend.isBlockedByMe) await storeBlock(friend.userNumber, true, account);
  } catch (error) {
    alertFailure("Reading a block", error);
    return null;
  }
  return toggleBlock(user);
}
