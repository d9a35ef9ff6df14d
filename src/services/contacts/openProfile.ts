import { currentUserNumber } from "@/core/account";
import { navigationEmit, Screens } from "@/core/navigation";
import { checkIfFriends } from "@/messaging/friends/lookup";
import { showProfile } from "@/services/contacts/showProfile";

/** Opens one's own profile or a friend's. False for a stranger, who has none to show. */
export async function openProfile(userNumber: string): Promise<boolean> {
  if (userNumber === currentUserNumber()) {
    navigationEmit({ type: "navigate", routeName: Screens.editProfile });
    return true;
  }
  const { isFriend, user } = await checkIfFriends(userNumber);
  if (isFriend) showProfile({ otherUser: user, otherUserNumber: user.userNumber });
  return isFriend;
}
