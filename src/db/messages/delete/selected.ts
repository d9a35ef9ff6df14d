import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { partnerInChat } from "@/wire/chatId";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { currentAccount } from "../../engine/account";
import { write } from "../../engine/execute";
import { DISAPPEARING } from "../../schema/tables/messageIndexes";
import {
  and,
  byAuthor,
  byKey,
  type Filter,
  inChat,
  ofAccount,
  oneOf,
  REACTED_TO,
  REACTION,
  typeHas,
  where,
} from "../filter";
import { markRepliesToDeleted } from "../replies";
import { BLANKED, removal, selectMessages, setStatement } from "../rows";
import { markersFor, WRITTEN_AT } from "./markers";
import { createdsOf, eraseRows, shred } from "./remove";

// The operations below give the rows as they were; deleting the files that those name is the caller's step.

/** Limits for a delete that somebody else asked for. */
interface Reach {
  /** Only this person's messages. */
  author?: string | undefined;
  account?: string;
}

async function thenMarkReplies(chat: Filter, deleting: Promise<MessageRecord[]>) {
  const deleted = await deleting;
  await markRepliesToDeleted(chat, createdsOf(deleted));
  return deleted;
}

export function deleteMessagebyCreated(key: MessageKey): Promise<MessageRecord[]> {
  return shred(byKey(currentAccount(), key));
}

/**
 * The chat list no longer tells of the person's other reactions to the message. This one may have been stored before, and
 * comes again: erased, it would be kept out.
 */
export async function forgetOtherReactions(
  { conversationId, created }: MessageKey,
  reaction: Pick<MessageRecord, "user" | "created">,
  account: string,
): Promise<void> {
  const others = and(byAuthor(reaction.user), where("created <> ?", reaction.created));
  const theirs = and(inChat(account, conversationId), REACTION, others);
  const known = await selectMessages(and(theirs, where(`${REACTED_TO} = ?`, created)));
  if (known.length > 0) await shred(and(theirs, oneOf("created", createdsOf(known))));
}

export async function deleteMessageByType(type: string, chatId: string): Promise<void> {
  const { sql, params } = removal(and(inChat(currentAccount(), chatId), where("type = ?", type)));
  await write(sql, params);
}

export function getAnddeleteMessagesByArrayIds(
  chatId: string,
  createds: readonly string[],
  account = currentAccount(),
  author?: string,
): Promise<MessageRecord[]> {
  const chat = inChat(account, chatId);
  return thenMarkReplies(chat, shred(and(chat, oneOf("created", createds), byAuthor(author))));
}

/** `onlySeen` spares all but disappearing messages that their reader has seen. */
export function getAnddeleteMessagesByArrayIdsForMe(
  chatId: string,
  createds: readonly string[],
  options: Reach & { onlySeen?: boolean } = {},
): Promise<MessageRecord[]> {
  const { author, onlySeen, account = currentAccount() } = options;
  const chat = inChat(account, chatId);
  const rows = and(
    chat,
    oneOf("created", createds),
    byAuthor(author),
    onlySeen && `${DISAPPEARING} AND isBubbleMsgSeen = 1`,
  );
  return thenMarkReplies(chat, eraseRows(rows, [markersFor(rows), removal(rows)]));
}

interface ForEveryone extends Reach {
  /** Whom the tombstones name; the other member of the chat unless given. */
  deleter?: string;
  /** Messages of the same selection that go without leaving a tombstone. */
  removeIds?: readonly string[];
}

export async function getAnddeleteMessagesByArrayIdsForEveryOne(
  chatId: string,
  createds: readonly string[],
  { deleter, author, removeIds = [], account = currentAccount() }: ForEveryone = {},
): Promise<MessageRecord[]> {
  const chat = inChat(account, chatId);
  const listed = (ids: readonly string[]) => and(chat, oneOf("created", ids), byAuthor(author));
  const tombstone = {
    ...BLANKED,
    isDeleted: true,
    isMsgDeleted: true,
    forceCalculateMessageHeightFlag: true,
    metaData: { deletedBy: deleter ?? partnerInChat(chatId, account) },
    imageMetaData: "",
    reactions: "",
  };
  const ids = [...createds, ...removeIds];
  const before = await eraseRows(listed(ids), [
    setStatement(tombstone, listed(createds)),
    markersFor(listed(removeIds)),
    removal(listed(removeIds)),
  ]);

  const removed = new Set(removeIds);
  await markRepliesToDeleted(
    chat,
    createdsOf(before).filter((created) => !removed.has(created)),
  );
  emitLocalEvent(EListners.MESSAGES_DELETED_FOR_EVERYONE, { chatId, ids: createdsOf(before) });
  return before;
}

/**
 * Deletes what the member wrote up to that moment, or all without one. The notices of his joining
 * and leaving stay.
 */
export function deleteParticipantMessagesByGroupId(
  member: string,
  groupId: string,
  {
    upTo,
    account = currentAccount(),
    onlySent = false,
  }: { upTo?: number | undefined; account?: string; onlySent?: boolean } = {},
): Promise<MessageRecord[]> {
  const group = inChat(account, groupId);
  const written = and(
    group,
    byAuthor(member),
    `NOT ${typeHas("event")}`,
    upTo !== undefined && where(`${WRITTEN_AT} <= ?`, upTo),
    onlySent && "isMsgSent = 1",
  );
  return thenMarkReplies(group, shred(written));
}

/** Other accounts on the phone keep theirs: one that has blocked the sender isn't told that he is gone. */
export function deleteMessagesBySender(
  sender: string,
  account = currentAccount(),
): Promise<MessageRecord[]> {
  return shred(and(ofAccount(account), byAuthor(sender)));
}
