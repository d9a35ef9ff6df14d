/** Undoes here what the server has refused. */

import { sayNews } from "@/core/store";
import { translateText } from "@/core/texts";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { dbService } from "@/db";
import type { GroupChange } from "@/db/messages/ifRefused";
import type { PendingSocketEvent } from "@/db/pendingEvents";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { amendInTurn } from "../arrivals/order";
import { AMENDING, editableWordsOf } from "../chats/amendments";
import { clearUpAfter } from "../chats/clearUp";
import { assertSignedIn } from "../friends/store";
import { recordOf } from "./text";

/** Refused words stay in the chat as any others do: as a message that wasn't delivered, and can be sent again. */
function keepRefusedWords(row: MessageRecord, account: string): Promise<unknown>[] {
  const text = editableWordsOf(row);
  const { isMentioned, mentionedUsers, replyingTo } = row.metaData;
  const metaData = {
    ...(replyingTo && { replyingTo }),
    ...(mentionedUsers !== undefined && { isMentioned, mentionedUsers }),
  };
  const route = { account, chatId: row.conversationId };
  const message = recordOf({ text, metaData, disappearsAfter: row.duration }, route);
  return [
    dbService.addMessage(message, { account }),
    dbService.updateMessageRefused(message, account),
  ];
}

/** Unless something newer has been said since, the message shows again what the others see. To be called in turn. */
async function undoAmendment(eventId: number, account: string): Promise<void> {
  // An earlier refusal may just have changed what comes back.
  const refused = await dbService.getIfRefused(eventId, account);
  if (!refused || !("before" in refused)) return;
  const { conversationId, created, user, type, at, before } = refused;
  const note = { conversationId, type, user: account };
  const isNewest = (await dbService.getNotedTime(note, created, account)) === at;
  if (!isNewest) return dbService.skipRefused(refused, account);

  const row = await dbService.getMessagebyCreated({ conversationId, created, user }, account);
  assertSignedIn(account);
  if (!row?.content || row.isMsgDeleted || !isKeyOf(AMENDING, type)) return;
  // A caption may have been removed, or an edit repeated.
  const isKept =
    type === EMsgTypes.editMessage && !["", before.text].includes(editableWordsOf(row));
  await dbService.inOneCommit(() =>
    Promise.all([
      ...AMENDING[type].show(row, before, account, account),
      ...(isKept ? keepRefusedWords(row, account) : []),
      dbService.setNotedTime({ ...note, at: before.at }, created, account),
    ]),
  );
}

/** For a change whose refusal comes when nobody waits for an answer any more. */
export async function sayRefused(
  { groupId, isErasure }: Omit<GroupChange, "lines">,
  account: string,
): Promise<void> {
  const group = await dbService.getConversationsbyId(groupId, account);
  assertSignedIn(account);
  if (!group) return;
  const text = translateText(isErasure ? "ERASURE_REFUSED" : "CHANGE_REFUSED", group.groupName);
  // The picture is a bin.
  sayNews(text, { hideIcon: true });
}

/** The chat doesn't say what hasn't happened. */
async function takeBackLines({ groupId: chatId, lines }: GroupChange, account: string) {
  if (lines.length === 0) return;
  const reach = { account, author: account };
  const deleted = await dbService.getAnddeleteMessagesByArrayIdsForMe(chatId, lines, reach);
  await clearUpAfter(deleted, { chatId, account });
}

export async function undoRefusedEvent(
  { id, eventFor: account }: PendingSocketEvent,
  isAwaited: boolean,
): Promise<void> {
  const refused = await dbService.getIfRefused(id, account);
  if (!refused) return;
  if ("before" in refused) {
    return amendInTurn(refused.conversationId, () => undoAmendment(id, account));
  }
  await takeBackLines(refused, account);
  if (!isAwaited) await sayRefused(refused, account);
}
