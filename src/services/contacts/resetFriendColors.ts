import { currentUserNumber } from "@/core/account";
import { logFailure, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { getFriendColor } from "@/core/helpers/nextFriendColor";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";

async function recolour(userNumber: string, account: string): Promise<void> {
  const color = globalState.friendColor[getFriendColor()];
  const stored = dbService.updateFriend({ userNumber, color }, null, {
    account,
    skipRefresh: true,
  });
  await tolerate("Giving a friend a new colour", stored);
}

/** Hands the colours out again from the first, once for each installation. Never rejects. */
export async function resetFriendColors(): Promise<void> {
  if (prefs.RESET_COLORS_V25.get()) return;
  const account = currentUserNumber();
  try {
    const friends = await dbService.getAllFriendsNumbers(account);
    globalState.friendsColorCount = 0;
    prefs.FRIEND_COLOR.set(0);
    for (const { userNumber } of friends) await recolour(userNumber, account);
    // Refreshed once at the end: after each friend it would cost as much as for all.
    await dbService.getAndDispatchContacts(false, account);
    prefs.RESET_COLORS_V25.set(true);
  } catch (error) {
    logFailure("Resetting the friends' colours", error);
  }
}
