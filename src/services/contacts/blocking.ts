import { apiService } from "@/api";
import { logFailure } from "@/core/debugLog";
import { blockUser } from "@/messaging/control/friends/blocking";
import { type FriendProfile, friendProfileFrom } from "@/wire/records/friend";
import { alertFailure } from "./failures";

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
    const outcome = await blockUser(user);
    return outcome.status === "ok" ? friendProfileFrom(outcome.user) : null;
  } catch (error) {
    alertFailure("Changing a block", error);
    return null;
  }
}
