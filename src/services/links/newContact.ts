/*
 * Turns a friend gained through a link into a chat: the friends are fetched anew, the conversation
 * is created, and the banners follow. createConversation has to finish first, since the later
 * steps need its chat.
 */
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { notASpam } from "@/messaging/control/friends/actions";
import { createConversation } from "@/messaging/outbox/conversations";
import {
  addMessageByInviteLink,
  addMessageSentYouInviteLink,
} from "@/messaging/send/inviteBanners";
import type { FriendRecord } from "@/wire/records/friend";

/** Begins the chat with whoever has become a contact by his link, with a banner on each side. */
export async function greetInviter(
  friend: FriendRecord,
  { isFromQrScreen, withOwnBanner = true }: { isFromQrScreen?: boolean; withOwnBanner?: boolean },
): Promise<void> {
  const { userNumber } = friend;
  emitLocalEvent(EListners.FETCH_FRIENDS);
  const chat = await createConversation(friend, { addOtherFriend: true, isSpam: false });
  await notASpam(chat.chatId, userNumber);
  // Not awaited, so greetInviter may finish before this banner is sent. A failure of the own
  // banner, in contrast, rejects the call.
  inBackground("Sending the banner", addMessageByInviteLink(chat, userNumber, isFromQrScreen));
  if (withOwnBanner) await addMessageSentYouInviteLink(chat, userNumber, isFromQrScreen);
}
