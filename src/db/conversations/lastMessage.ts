/*
 * Finds the newest message of a chat that can stand as its preview, and repairs the stored preview
 * once messages are gone. Both exported functions rest on the same query. After a removal, the
 * preview is replaced or dropped first, and then the chat's `updated` time is set, by which the
 * list is sorted.
 */
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { orElse, readRow } from "../engine/execute";
import { placeholders } from "../engine/statements";
import { shownInChatFilter } from "../messages/filter";
import { cachedConversation } from "./cache";
import {
  removeLastMessageForChatInPreferences,
  setLastMessageForChatInPreferences,
} from "./entries";
import { updateConversationUpdated } from "./write";

/**
 * A message of a type that isn't named here is passed over, and an older one of a named type
 * becomes the preview.
 */
const DISPLAYABLE_TYPES = [
  EMsgTypes.text,
  EMsgTypes.image,
  EMsgTypes.multiImages,
  EMsgTypes.video,
  EMsgTypes.voice,
  EMsgTypes.file,
  EMsgTypes.vemmoMediaFile,
  EMsgTypes.shareContact,
  EMsgTypes.groupLink,
  EMsgTypes.screenShot,
  EMsgTypes.screenRecording,
  EMsgTypes.keyChanged,
  EMsgTypes.addedByInviteLink,
  EMsgTypes.sentYouInvitationLink,
  EMsgTypes.addedByQRCode,
  EMsgTypes.sentYouQRCode,
  EMsgTypes.acceptedCall,
  EMsgTypes.missedCall,
  EGroupTypes.ADD_USER,
  EGroupTypes.REMOVE_USER,
  EGroupTypes.INVITE_USER_AS_ADMIN,
  EGroupTypes.REJECT_INVITATION,
  EGroupTypes.REQUEST_TO_JOIN_GROUP,
  EGroupTypes.ERASED_GROUP_CONVERSATION,
];

async function readLastMessage(chatId: string, account: string): Promise<MessageRecord | null> {
  // The parameters follow the question marks: account, chat, then one for each type.
  const row = await readRow(
    `SELECT * FROM messages
     WHERE isMessageFor = ? AND conversationId = ?
       AND type IN (${placeholders(DISPLAYABLE_TYPES)}) AND ${shownInChatFilter}
     ORDER BY created DESC LIMIT 1`,
    [account, chatId, ...DISPLAYABLE_TYPES],
  );
  return row && messageFrom(row);
}

/** The newest message that the chat list can show as a preview. */
export function getLastMessageOfConversation(
  chatId: string,
  account = currentAccount(),
): Promise<MessageRecord | null> {
  return orElse(readLastMessage(chatId, account), null);
}

async function refreshPreview(chatId: string, account: string): Promise<void> {
  // This skips `getLastMessageOfConversation`, whose fallback of null would look like an empty
  // chat and remove the preview.
  const last = await readLastMessage(chatId, account);
  if (last) setLastMessageForChatInPreferences(chatId, last, account);
  else removeLastMessageForChatInPreferences(chatId, account);

  // If no message is left and the cached chat was created at 1000, it is filed under 1000. If the
  // chat isn't cached either, `updated` stays as it is.
  const time = last?.time || cachedConversation(chatId, account)?.created;
  if (time) await updateConversationUpdated(chatId, time, account);
}

/** After messages were removed: the chat's preview and its place in the list follow what is left. */
export async function setLastMessageOnMessageDelete(
  chatId: string,
  account = currentAccount(),
): Promise<void> {
  if (chatId) await orElse(refreshPreview(chatId, account), undefined);
}
