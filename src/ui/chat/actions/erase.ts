/*
 * Erases selected messages from one chat, either for this account alone or for both sides.
 * `deletemessage` asks which, hands the messages to one of the two erasing functions, and reloads
 * the session after success and failure alike. Both functions keep the same order: the database
 * first, then the notice that goes out, then the chat refresh together with the files of the rows
 * that the database handed back. Call banners take a path of their own, since they are hidden and
 * not deleted.
 */
import { alertService } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { announceHiddenCalls } from "@/messaging/chats/callLogs";
import { refreshChatAfterDelete } from "@/messaging/chats/updates";
import { assertSignedIn } from "@/messaging/friends/store";
import {
  emitDeleteForMeMessageArray,
  emitMessageDeleteMessageArray,
} from "@/messaging/send/notices";
import { deleteFilesForMessages } from "@/services/files/mediaFolder";
import { deleteChatOptionsActionSheet, ECHATDELETEOPTS } from "@/services/menus/erasing";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import type { ChatState } from "../session/state";
import type { ChatSession } from "../session/types";

type Chat = Pick<ChatState, "chatId" | "me" | "otherUser">;
type Messages = readonly MessageRecord[];

function isCallBanner({ type }: MessageRecord): boolean {
  return hasTrait(type, "call");
}

/**
 * `created` identifies a message within its chat here. The Set drops repeats and keeps the order,
 * so 5, 7, 5 becomes 5, 7.
 */
const idsOf = (messages: Messages) => [...new Set(messages.map(({ created }) => created))];

export function mayEraseForEveryone(
  { isNoteToSelf, otherUser }: Pick<ChatState, "isNoteToSelf" | "otherUser">,
  messages: Messages,
): boolean {
  // One call banner in the selection is enough to rule it out for all of the messages.
  return !isNoteToSelf && !isSpecialNumber(otherUser.userNumber) && !messages.some(isCallBanner);
}

/** Calls are only hidden: they stay in the call list. */
export async function deleteMessageForMe(
  { chatId, me, otherUser }: Chat,
  messages: Messages,
): Promise<void> {
  assertSignedIn(me);
  const calls = idsOf(messages.filter(isCallBanner));
  const ids = idsOf(messages.filter((message) => !isCallBanner(message)));
  if (ids.length > 0) {
    const deleted = await dbService.getAnddeleteMessagesByArrayIds(chatId, ids);
    // Checked again because the account can change during the await above, and the notice must not
    // go out under another one.
    assertSignedIn(me);
    // My other devices follow it. The partner's phone lets only disappearing messages go.
    emitDeleteForMeMessageArray(otherUser.userNumber, ids);
    await Promise.all([refreshChatAfterDelete(chatId), deleteFilesForMessages(deleted)]);
  }
  if (calls.length > 0) {
    await announceHiddenCalls(chatId, await dbService.hideCallLogsInChat(chatId, calls));
  }
}

/** Leaves a marker on both phones, whoever wrote the messages. */
export async function deleteMessagesForEveryone(
  { chatId, me, otherUser }: Chat,
  messages: Messages,
): Promise<void> {
  assertSignedIn(me);
  const ids = idsOf(messages);
  // An upload that is still running looks into this list before it sends.
  const uploading = ids.filter((id) => globalState.activelySendingMedia.includes(id));
  const unfinished = await dbService.getDeletedMessagebyCreated(chatId, ids);
  // Filled before the erase below, so an upload that looks in while the database is still working
  // already finds its id.
  globalState.deletedMediaMessagesArrays = [
    ...new Set([...globalState.deletedMediaMessagesArrays, ...uploading, ...unfinished]),
  ];
  const erased = await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(chatId, ids, {
    deleter: me,
    account: me,
  });
  assertSignedIn(me);
  emitMessageDeleteMessageArray(otherUser.userNumber, ids);
  await Promise.all([refreshChatAfterDelete(chatId), deleteFilesForMessages(erased)]);
}

/** Asks for whom, erases, and ends the selection. Never rejects. */
export async function deletemessage(session: ChatSession, messages: Messages): Promise<void> {
  const choice = await deleteChatOptionsActionSheet(!mayEraseForEveryone(session.get(), messages));
  // Leaving here skips the reload too, and the selection stays as it was.
  if (choice === ECHATDELETEOPTS.CANCEL) return;
  const erase =
    choice === ECHATDELETEOPTS.ERASE_FOR_ME ? deleteMessageForMe : deleteMessagesForEveryone;
  try {
    // The state is read anew, since time has passed while the sheet was open.
    await erase(session.get(), messages);
    // Reached only if erasing succeeded; after a failure the messages stay selected for another
    // try.
    session.endSelection();
  } catch (error) {
    logFailure("Erasing messages", error);
    alertService.show(translateText("ERASE_FAILED"));
  }
  // Needed after a failure too, as part of the work may be done: the messages can be gone when
  // hiding the calls fails.
  await session.reload();
}
