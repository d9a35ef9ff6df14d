/** What an edit or a reaction changes of a message, read from one version of it and shown in another. */
import { isKeyOf } from "@/core/theme/isKeyOf";
import { dbService } from "@/db";
import type { Version } from "@/db/messages/ifRefused";
import { EMsgTypes } from "@/wire/enums";
import { type Amended, hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { amendInTurn } from "../arrivals/order";
import { reactionOf, withReaction } from "./reactions";

/** What an edit replaces: a text as it was written, or the caption of a picture. */
export function editableWordsOf({
  type,
  content,
}: Pick<MessageRecord, "type" | "content">): string {
  return hasTrait(type, "captioned") ? (visualContentOf(content).text ?? "") : content;
}

interface Amending {
  /** In which columns of the message it shows. By these, a restore finds what this phone has missed. */
  columns: readonly [keyof MessageRecord, ...(keyof MessageRecord)[]];
  read(row: MessageRecord, author: string): Omit<Version, "at">;
  show(row: MessageRecord, version: Version, author: string, account: string): Promise<unknown>[];
}

/** `author` is whoever makes it. */
export const AMENDING = {
  [EMsgTypes.editMessage]: {
    columns: ["content"],
    read(row) {
      const { isMentioned, mentionedUsers } = row.metaData;
      return { text: editableWordsOf(row), edited: row.edited, isMentioned, mentionedUsers };
    },
    show(row, { text = "", edited, isMentioned, mentionedUsers }, _author, account) {
      const metaData = { ...row.metaData, isMentioned, mentionedUsers };
      return [
        dbService.storeEditedText(row, text, account, metaData, edited),
        dbService.editRepliedMessagesByCreated(row),
      ];
    },
  },
  [EMsgTypes.reaction]: {
    columns: ["reactions"],
    read: (row, author) => ({ emoji: reactionOf(row.reactions, author) }),
    show(row, { at, emoji }, sender, account) {
      const { conversationId, created: messageId } = row;
      const reactions = withReaction(row.reactions, sender, emoji);
      return [
        dbService.updateMessageReactionsByCreated(row, reactions, account),
        emoji
          ? dbService.addOrUpdateReaction({
              conversationId,
              messageId,
              sender,
              receiver: undefined,
              emoji,
              messageReactions: reactions,
              created: undefined,
              time: String(at),
              reactionFor: account,
            })
          : dbService.deleteReaction(row, sender),
      ];
    },
  },
} satisfies Readonly<Record<Amended, Amending>>;

/** Follows a change that another phone has noted and shows in `there`, unless this one knows of a later one. */
export function followChange(
  there: MessageRecord,
  { type, author, at }: { type: string; author: string; at: number },
  account: string,
): Promise<void> {
  const { conversationId, created } = there;
  return amendInTurn(conversationId, async () => {
    const row = await dbService.getMessagebyCreated(there, account);
    if (!row || !isKeyOf(AMENDING, type)) return;
    const change = { conversationId, type, user: author, created: String(at), time: String(at) };
    if (!(await dbService.noteIfLatest(change, created, account))) return;
    const version = { at, ...AMENDING[type].read(there, author) };
    await Promise.all(AMENDING[type].show(row, version, author, account));
  });
}
