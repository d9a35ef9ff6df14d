/** Following somebody's link or QR code leaves one banner on each side of the new chat. */
import { requireCurrentUser } from "@/core/account";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { checkFriendAndSave } from "../friends/lookup";
import { addMessage } from "./send";

interface Chat {
  chatId: string;
}

function banner({ chatId }: Chat, type: EMsgTypes, user: string): MessageRecord {
  const created = String(getUniqueMessageTime());
  return messageFrom({
    conversationId: chatId,
    created,
    time: created,
    bubbleMessageAddedTime: created,
    type,
    user,
    messageType: EMsgSendTypes.normal,
    isMsgSent: true,
  });
}

/** The friend's banner, which is not stored here. */
export async function addMessageByInviteLink(chat: Chat, to: string, byQR = false): Promise<void> {
  const account = requireCurrentUser();
  await checkFriendAndSave(to);
  const type = byQR ? EMsgTypes.addedByQRCode : EMsgTypes.addedByInviteLink;
  await addMessage(banner(chat, type, account), { to });
}

/** My banner, which shows as coming from the friend. */
export async function addMessageSentYouInviteLink(
  chat: Chat,
  friendNumber: string,
  byQR = false,
): Promise<void> {
  const account = requireCurrentUser();
  await checkFriendAndSave(friendNumber);
  const type = byQR ? EMsgTypes.sentYouQRCode : EMsgTypes.sentYouInvitationLink;
  await dbService.addMessage(banner(chat, type, account), { account });
}
