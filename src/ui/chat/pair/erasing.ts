/*
 * Deletes chosen messages from a pair's chat, either on the user's own side or for both people,
 * and holds the test for whether the second way is allowed. Both ways first change the database,
 * then send a notice to the partner's number, and last bring the chat's last message and the media
 * files into line. The signed-in account is checked at the start and again before the notice.
 */
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { dbService } from "@/db";
import { announceHiddenCalls } from "@/messaging/chats/callLogs";
import { assertSignedIn } from "@/messaging/friends/store";
import {
  emitDeleteForMeMessageArray,
  emitMessageDeleteMessageArray,
} from "@/messaging/send/notices";
import { deleteFilesForMessages } from "@/services/files/mediaFolder";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import type { PairState } from "./state";

type Chat = Pick<PairState, "chatId" | "me" | "peer">;
type Messages = readonly MessageRecord[];

function isCallBanner({ type }: MessageRecord): boolean {
  return hasTrait(type, "call");
}

/**
 * Messages are named by their `created` value, and the set drops repeats: 5, 5, 7 becomes 5, 7.
 */
const idsOf = (messages: Messages) => [...new Set(messages.map(({ created }) => created))];

export function mayEraseForEveryone(
  { isNoteToSelf, peer }: Pick<PairState, "isNoteToSelf" | "peer">,
  messages: Messages,
): boolean {
  return !isNoteToSelf && !isSpecialNumber(peer.person.userNumber) && !messages.some(isCallBanner);
}

/** Calls are only hidden: they stay in the call list. */
export async function deleteMessageForMe(
  { chatId, me, peer }: Chat,
  messages: Messages,
): Promise<void> {
  assertSignedIn(me);
  const calls = idsOf(messages.filter(isCallBanner));
  // A mixed selection goes both ways: of one text and two calls with different `created` values,
  // one id is deleted and two are hidden. An empty group is skipped, so no notice goes out with an
  // empty list.
  const ids = idsOf(messages.filter((message) => !isCallBanner(message)));
  if (ids.length > 0) {
    const deleted = await dbService.getAnddeleteMessagesByArrayIds(chatId, ids);
    // The account may have changed during the wait, and the notice must not go out under another
    // one.
    assertSignedIn(me);
    // My other devices follow it. The partner's phone lets only disappearing messages go.
    emitDeleteForMeMessageArray(peer.person.userNumber, ids);
    await Promise.all([
      dbService.setLastMessageOnMessageDelete(chatId),
      deleteFilesForMessages(deleted),
    ]);
  }
  if (calls.length > 0) {
    // The argument is awaited first, so the calls are hidden before anything is announced.
    await announceHiddenCalls(chatId, await dbService.hideCallLogsInChat(chatId, calls));
  }
}

/** Leaves a marker on both phones, whoever wrote the messages. */
export async function deleteMessagesForEveryone(
  { chatId, me, peer }: Chat,
  messages: Messages,
): Promise<void> {
  assertSignedIn(me);
  const ids = idsOf(messages);
  // An upload that is still running looks into this list before it sends.
  const uploading = ids.filter((id) => globalState.activelySendingMedia.includes(id));
  const unfinished = await dbService.getDeletedMessagebyCreated(chatId, ids);
  globalState.deletedMediaMessagesArrays = [
    ...new Set([...globalState.deletedMediaMessagesArrays, ...uploading, ...unfinished]),
  ];
  // Has to come after the list above is filled: an upload that gets ready to send during this wait
  // would otherwise not find its message there.
  const erased = await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(chatId, ids, {
    deleter: me,
    account: me,
  });
  assertSignedIn(me);
  emitMessageDeleteMessageArray(peer.person.userNumber, ids);
  // Neither step needs the other's result. The files to remove are found through the rows that the
  // erasing returned.
  await Promise.all([
    dbService.setLastMessageOnMessageDelete(chatId),
    deleteFilesForMessages(erased),
  ]);
}
