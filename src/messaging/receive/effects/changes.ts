/** Changes to messages that are already stored. Either member may erase; only the author may edit. */
import * as z from "zod/mini";
import { isImageOrVideo } from "@/core/helpers/content";
import { prefs } from "@/core/prefs";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { Version } from "@/db/messages/ifRefused";
import { partnerInChat } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { unwrapJson } from "@/wire/json";
import { type MessageKey, type MessageRecord, metaDataFrom } from "@/wire/records/message";
import { checked, idShape } from "@/wire/socket/shapes";
import { writtenAt } from "@/wire/time";
import type { Incoming, MessageHandler, Outcome } from "../../arrivals/incoming";
import { amendInTurn } from "../../arrivals/order";
import { clearUpAfter } from "../../chats/clearUp";

export const idsShape = z.array(idShape);
const editShape = z.object({ created: idShape, content: z.string() });
const companionKeyShape = z.object({ created: idShape, key: z.string() });

type Chat = Pick<Incoming, "chatId" | "account">;

/** A message that isn't here may yet come with a backup. Nobody erases what is still to be written. */
async function keepOutMissing(
  { chatId, account }: Chat,
  ids: readonly string[],
  { deleted, author }: { deleted: readonly MessageRecord[]; author: string | undefined },
): Promise<void> {
  const found = new Set(deleted.map(({ created }) => created));
  const now = getAccurateTime();
  const missing = ids.filter((id) => !found.has(id) && Number(id) <= now);
  const partner = partnerInChat(chatId, account);
  const authors = author ? [author] : partner ? [account, partner] : [];
  const named = authors.flatMap((user) => missing.map((id) => [user, id] as const));
  if (named.length > 0) await dbService.keepOutNamed(named, chatId, account);
}

/** With an `author`, only his messages go. */
export async function leaveTombstones(
  chat: Chat,
  deleter: string,
  ids: string[],
  author?: string,
): Promise<void> {
  const reach = { deleter, account: chat.account, author };
  const deleted = await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(
    chat.chatId,
    ids,
    reach,
  );
  await clearUpAfter(deleted, chat);
  await keepOutMissing(chat, ids, { deleted, author });
}

export const processDeleteForEveryone: MessageHandler = async (incoming) => {
  const { message } = incoming;
  const ids = checked(idsShape, unwrapJson(message.content));
  if (!ids) return "done";
  await leaveTombstones(incoming, message.user, ids);
  return "done";
};

/** Follows another device of the account. With an `author`, only his messages go. */
export async function eraseHereToo(chat: Chat, ids: string[], author?: string): Promise<void> {
  const { chatId, account } = chat;
  const reach = { account, author };
  const deleted = await dbService.getAnddeleteMessagesByArrayIdsForMe(chatId, ids, reach);
  await clearUpAfter(deleted, chat);
  await keepOutMissing(chat, ids, { deleted, author });
}

/**
 * A friend says this of disappearing messages whose time has run out. With an earlier release he also says it of what he
 * has erased for himself, so nothing goes that its reader hasn't seen.
 */
export const processDeleteForMe: MessageHandler = async (incoming) => {
  const { message, chatId, account, isOwnCopy } = incoming;
  const ids = checked(idsShape, unwrapJson(message.content));
  if (!ids) return "done";
  if (isOwnCopy) await eraseHereToo(incoming, ids);
  else {
    const reach = { onlySeen: true, account };
    const deleted = await dbService.getAnddeleteMessagesByArrayIdsForMe(chatId, ids, reach);
    await clearUpAfter(deleted, incoming);
  }
  return "done";
};

/**
 * Whether its author has made no later change of that kind to the message. If he has, on this phone, the server may
 * yet refuse that one: the message then shows what this one has `brought`.
 */
async function isLatestChange(
  { message, account, isOwnCopy }: Incoming,
  { conversationId, created, user }: MessageKey,
  brought: Omit<Version, "at">,
): Promise<boolean> {
  if (await dbService.noteIfLatest(message, created, account)) return true;
  if (isOwnCopy && user) {
    const changed = { conversationId, created, user, type: message.type };
    await dbService.noteOvertaken(changed, { at: writtenAt(message), ...brought }, account);
  }
  return false;
}

/** Whether the person has yet to decide about a backup, which may bring messages that aren't here. */
export function mayStillRestore(account: string): boolean {
  // The phone alone restores, so nobody is ever asked here.
  if (prefs.IS_LINKED_DEVICE.of(account).get()) return false;
  const isAsked = backupPrefs.isLoginSettled.of(account);
  return (
    backupPrefs.restorePending.of(account).isStored() || (isAsked.isStored() && !isAsked.get())
  );
}

/**
 * What becomes of a change whose messages aren't all here, such as an edit: the server keeps it for as long as a backup may
 * bring them. To be asked before they are looked for.
 */
export const outcomeIfMissing = (account: string): Outcome =>
  mayStillRestore(account) ? "keep" : "done";

interface ReceivedChange {
  /** What a message shows by it. */
  brings: Omit<Version, "at">;
  /** Whether it has a place in this message. */
  suits(stored: MessageRecord): boolean;
  store(stored: MessageRecord): Promise<unknown>;
}

/** The one way in which somebody's change to the message `key` is taken in, behind earlier changes in its chat. */
export function takeInChange(
  incoming: Incoming,
  key: MessageKey,
  { brings, suits, store }: ReceivedChange,
): Promise<Outcome> {
  return amendInTurn(incoming.chatId, async () => {
    const { account } = incoming;
    const ifMissing = outcomeIfMissing(account);
    const stored = await dbService.getMessagebyCreated(key, account);
    // What is kept of a message that isn't here shows nowhere, and a friend could fill the phone with it.
    if (!stored) return ifMissing;
    if (suits(stored) && (await isLatestChange(incoming, key, brings))) await store(stored);
    return "done";
  });
}

/**
 * What is sealed in somebody's change, if it has the shape. Where no key opens it, its author's phone hears of that, and
 * makes the change again.
 */
async function openChange<Shape extends z.ZodMiniType>(
  { message, source, isOwnCopy }: Incoming,
  shape: Shape,
): Promise<z.output<Shape> | null> {
  const opened = await source.decrypt(message);
  if (!opened && !isOwnCopy) source.reportUnreadable(message);
  return checked(shape, unwrapJson(opened?.text));
}

/** An "edit" of a type whose content isn't words would choose a file or an address. */
const hasWords = ({ type }: MessageRecord) => type === EMsgTypes.text || isImageOrVideo(type);

export const processIncomingEditMessageEvent: MessageHandler = async (incoming) => {
  const { message, chatId, account } = incoming;
  const edit = await openChange(incoming, editShape);
  if (!edit) return "done";
  const { content: text, created } = edit;
  const { isMentioned, mentionedUsers } = metaDataFrom(message.metaData);
  const key = { conversationId: chatId, created, user: message.user };
  return takeInChange(incoming, key, {
    brings: { text, edited: true, isMentioned, mentionedUsers },
    suits: hasWords,
    async store(stored) {
      const metaData = isMentioned
        ? { ...stored.metaData, isMentioned, mentionedUsers }
        : undefined;
      await dbService.storeEditedText(stored, text, account, metaData);
      await dbService.editRepliedMessagesByCreated(key);
    },
  });
};

/** The key of a file that is kept in the companion app. */
export const processCompanionKey: MessageHandler = async (incoming) => {
  const opened = await incoming.source.decrypt(incoming.message);
  if (!opened) return incoming.road === "batch" ? "done" : "keep";
  const meta = checked(companionKeyShape, unwrapJson(opened.text));
  if (!meta) return "done";
  const key = {
    conversationId: incoming.chatId,
    created: meta.created,
    user: incoming.message.user,
  };
  await dbService.updateVemmoMetaByCreated(key, meta.key);
  return "done";
};
