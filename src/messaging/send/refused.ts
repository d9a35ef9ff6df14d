/** Undoes here what the server has refused. */

import { sayNews } from "@/core/store";
import { translateText } from "@/core/texts";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { dbService } from "@/db";
import type { Amendment, GroupChange, Version } from "@/db/messages/ifRefused";
import type { PendingSocketEvent } from "@/db/pendingEvents";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { amendInTurn } from "../arrivals/order";
import { clearUpAfter } from "../chats/clearUp";
import { reactionOf, withReaction } from "../chats/reactions";
import { assertSignedIn } from "../friends/store";
import { recordOf } from "./text";

/** What an edit replaces: a text as it was written, or the caption of a picture. */
export function editableWordsOf({
  type,
  content,
}: Pick<MessageRecord, "type" | "content">): string {
  return hasTrait(type, "captioned") ? (visualContentOf(content).text ?? "") : content;
}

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

function bringBackWords(row: MessageRecord, before: Version, account: string): Promise<unknown>[] {
  const { text = "", edited, isMentioned, mentionedUsers } = before;
  const metaData = { ...row.metaData, isMentioned, mentionedUsers };
  return [
    dbService.storeEditedText(row, text, account, metaData, edited),
    dbService.editRepliedMessagesByCreated(row),
    // A caption may have been removed, or an edit repeated.
    ...(["", text].includes(editableWordsOf(row)) ? [] : keepRefusedWords(row, account)),
  ];
}

function bringBackReaction(
  row: MessageRecord,
  { at, emoji }: Version,
  account: string,
): Promise<unknown>[] {
  const { conversationId, created: messageId } = row;
  const reactions = withReaction(row.reactions, account, emoji);
  return [
    dbService.updateMessageReactionsByCreated(row, reactions, account),
    emoji
      ? dbService.addOrUpdateReaction({
          conversationId,
          messageId,
          sender: account,
          receiver: undefined,
          emoji,
          messageReactions: reactions,
          created: undefined,
          time: String(at),
          reactionFor: account,
        })
      : dbService.deleteReaction(row, account),
  ];
}

interface Undoing {
  /** What the change is about to replace. */
  keep(row: MessageRecord, account: string): Omit<Version, "at">;
  bringBack(row: MessageRecord, before: Version, account: string): Promise<unknown>[];
}

/** How each kind of change to a message is undone. */
const UNDOING = {
  [EMsgTypes.editMessage]: {
    keep(row) {
      const { isMentioned, mentionedUsers } = row.metaData;
      return { text: editableWordsOf(row), edited: row.edited, isMentioned, mentionedUsers };
    },
    bringBack: bringBackWords,
  },
  [EMsgTypes.reaction]: {
    keep: (row, account) => ({ emoji: reactionOf(row.reactions, account) }),
    bringBack: bringBackReaction,
  },
} satisfies Readonly<Record<string, Undoing>>;
type Kind = keyof typeof UNDOING;

/**
 * To be called in turn, before the change. An own message that hasn't left yet will bring the others what it
 * shows by then.
 */
export async function amendmentOf(
  row: MessageRecord,
  { type, created }: { type: Kind; created: string },
  account: string,
): Promise<Amendment | undefined> {
  if (row.isMine && !row.isMsgSent) return undefined;
  const { conversationId, created: about, user } = row;
  const at = await dbService.getNotedTime({ conversationId, type, user: account }, about, account);
  const before = { at, ...UNDOING[type].keep(row, account) };
  return { conversationId, created: about, user, type, at: Number(created), before };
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
  if (!row?.content || row.isMsgDeleted || !isKeyOf(UNDOING, type)) return;
  await dbService.inOneCommit(() =>
    Promise.all([
      ...UNDOING[type].bringBack(row, before, account),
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
