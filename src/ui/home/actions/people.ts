/** What a row does about the person behind it. */
import { requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { requireSocketConnection } from "@/core/server/connection";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { notASpam } from "@/messaging/control/friends/actions";
import { toggleBlock } from "@/services/contacts/blocking";
import { removeFriend } from "@/services/contacts/removal";
import { saveContact } from "@/services/contacts/saveContact";
import { suggestedName } from "@/services/contacts/suggestedName";
import { showMainSpinner } from "@/services/device/spinner";
import { createChatID } from "@/wire/chatId";
import type { FriendProfile } from "@/wire/records/friend";

/** Blocks or unblocks somebody, and tells whether that was done. */
export async function changeBlock(friend: FriendProfile): Promise<boolean> {
  return requireSocketConnection() && (await toggleBlock(friend)) !== null;
}

/**
 * Removes a contact, and tells whether that was done. With `isDelete` the chat stays, and nobody is
 * blocked.
 */
export async function terminate(friend: FriendProfile, isDelete = false): Promise<boolean> {
  if (!requireSocketConnection()) return false;
  try {
    const onLoading = () => showMainSpinner(true);
    return (await removeFriend(friend, { isDelete, onLoading })).status === "ok";
  } finally {
    showMainSpinner(false);
  }
}

/** Saves the requester under their own name and makes the request a chat; tells whether it did. */
export async function acceptRequest(userNumber: string): Promise<boolean> {
  const account = requireCurrentUser();
  const friend = await dbService.getFriendByNumber(userNumber, account);
  if (!friend) return false;
  if (friend.isBlockedByMe) {
    alertService.show(translateText("UNBLOCK_TO_ACCEPT"));
    return false;
  }
  if (friend.isInMyContacts) {
    await notASpam(createChatID(account, userNumber), userNumber);
    return true;
  }
  const outcome = await saveContact(userNumber, suggestedName(friend));
  if (outcome.status !== "OK") alertService.show(outcome.data);
  return outcome.status === "OK";
}
