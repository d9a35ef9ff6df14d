import { deleteLogsOf, tolerate } from "@/core/debugLog";
import { noteErasure } from "@/core/erasedSince";
import { type Reach, reachesUpTo } from "@/core/erasure";
import { deleteLocalFilesWithoutAddingGarbage } from "@/core/media/mediaFiles";
import { removePrefsAndSecrets } from "@/core/prefs/owners";
import { chatInFront } from "@/core/state/chatInFront";
import { getAccurateTime, keepStampsAfter } from "@/core/time/clock";
import type { SqlStatement } from "@/device";
import { createChatID } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import { boundedTime, latestPlausible } from "@/wire/time";
import { chatIdsOf, forgetChat, forgetSharedPrefsOfLostChats } from "../conversations/forget";
import { currentAccount, forgetAccountMemory, requireAccount } from "../engine/account";
import { findRow, readRows, writeAll } from "../engine/execute";
import { wipeAllTraces } from "../engine/traces";
import { getAndDispatchContacts } from "../friends/contacts";
import { deleteAllMyFriends } from "../friends/write";
import { deleteAllMessageofRemovedAccount } from "../messages/delete/chats";
import { chatRemoval, deleteNotedFiles, noteFiles, noteWallpapers } from "../messages/delete/files";
import {
  cameAt,
  keepingOut,
  readNamelessMarkers,
  storeNamelessMarkers,
} from "../messages/delete/markers";
import { getLastExchange } from "../messages/delete/reach";
import { removeRows } from "../messages/delete/remove";
import {
  aboutToBeSent,
  and,
  type Filter,
  noneOf,
  ofAccount,
  REACTED_TO,
  REACTION,
  where,
} from "../messages/filter";
import { forgetMessages } from "../messages/lastMessage";
import { messagesBy, removal } from "../messages/rows";
import { tableNames, tableOf } from "../schema/catalogue";
import { ALL_ROWS } from "../schema/table";
import { deleteCurrentUser } from "../settings/currentUser";
import { closeAccount } from "./closing";
import { deleteQuonFromUsers } from "./users";

const TIME_DIGITS = 13;
/** Messages that a purge deletes in one commit, or one chat's if it has more. */
const LOT = 5000;

/**
 * The deletions that the catalogue asks for. Messages have gone by then, in lots, and their
 * deletion was journalled.
 */
function removalsOf(account: string, reach: Reach): SqlStatement[] {
  return tableNames.flatMap((table) => {
    const { owner, erased = { chats: ALL_ROWS } } = tableOf(table);
    const conditions = reachesUpTo(reach).flatMap((each) => erased[each] ?? []);
    if (table === "messages" || conditions.length === 0) return [];
    const rows = where(`(${conditions.join(" OR ")})`);
    return removal(owner ? and(rows, where(`${owner} = ?`, account)) : rows, table);
  });
}

async function eraseRows(account: string, reach: Reach): Promise<void> {
  if (reach !== "chats") await closeAccount(account);
  // Done before the rows go, which are the only record of the chats that have previews and drafts.
  for (const chatId of await chatIdsOf(account)) await forgetChat(chatId, account);
  await deleteAllMessageofRemovedAccount(account);
  if (reach !== "chats") await deleteAllMyFriends(account);
  const photos = and(
    where("isWallpaperFor = ?", account),
    reach === "chats" && "isGlobal IS NOT 1",
  );
  await writeAll([
    ...chatRemoval(where("isChatFor = ?", account)),
    noteWallpapers(photos),
    ...removalsOf(account, reach),
  ]);
}

/** What lies beside the rows. */
async function eraseTheRest(account: string, reach: Reach): Promise<void> {
  await deleteNotedFiles();
  forgetAccountMemory(account);
  // Also removes the note, if there is one, that this erasure is owed.
  await removePrefsAndSecrets(account, reach);
  await forgetSharedPrefsOfLostChats();
  // The logs name the people that the account wrote with. A log that can't be deleted holds up nothing else.
  await tolerate("Deleting the logs", deleteLogsOf(account));
}

/** Every step can be repeated, so a run that was cut short is finished by the next. */
async function erase(account: string, reach: Reach): Promise<void> {
  const erasing = eraseRows(account, reach);
  noteErasure(erasing, account);
  await erasing;
  await eraseTheRest(account, reach);
}

async function eraseChatsAndFriends(account: string): Promise<void> {
  await erase(account, "people");
  await wipeAllTraces();
  await getAndDispatchContacts(true, account);
}

/** When another device takes the account over. Without a number it also forgets who is signed in. */
export async function deleteMyData(userNumber?: string): Promise<void> {
  const account = userNumber || requireAccount();
  await eraseChatsAndFriends(account);
  if (!userNumber && account === currentAccount()) await deleteCurrentUser();
}

/** Resolves only when everything is gone. */
export async function deleteDataForSelfDestruct(userNumber?: string): Promise<void> {
  const account = userNumber || requireAccount();
  keepStampsAfter(boundedTime(await getLastExchange(account), getAccurateTime()));
  const markers = await tolerate("Listing what was here", readNamelessMarkers(account), []);
  // The chats go first, since only this makes space on a full disk.
  await eraseChatsAndFriends(account);
  // Messages that have never been here are new to the account, however long they have waited, and come in.
  await tolerate("Keeping out what was here", storeNamelessMarkers(markers, account));
}

export async function deleteAllConversationsofRemovedAccounts(account: string): Promise<void> {
  await erase(account, "chats");
  await wipeAllTraces();
}

export async function deleteAllFriendsofRemovedAccount(account: string): Promise<void> {
  // An empty number would mean the signed-in account, which is never the one being removed.
  if (!account) return;
  await erase(account, "people");
  await wipeAllTraces();
}

/**
 * What a removed account has here besides its chats and friends: its record, settings, keys, queued
 * events and files.
 */
export async function deleteRemainsOfRemovedAccount(account: string): Promise<void> {
  if (!account) return;
  const picture = (await findRow("user", { userNumber: account }))?.thumbLocalUrl;
  if (picture) await deleteLocalFilesWithoutAddingGarbage(picture);
  await erase(account, "account");
  await deleteQuonFromUsers(account);
  await wipeAllTraces();
}

/** Only what tells whose message it was: the first purge takes years at once. */
type PurgedMessage = Pick<MessageRecord, "isMessageFor" | "conversationId" | "created">;

/** Cuts the messages up between chats, so that nobody's message waits behind the first purge of years. */
async function lotsOf({ sql, params }: Filter): Promise<Filter[]> {
  const chats = await readRows<{ conversationId: string; messages: number }>(
    `SELECT conversationId, count(*) AS messages FROM ${messagesBy("byKey")} WHERE ${sql}
     GROUP BY conversationId ORDER BY conversationId`,
    params,
  );
  const lots: Filter[] = [];
  let [first, size] = [0, 0];
  for (const [last, { messages }] of chats.entries()) {
    size += messages;
    if (size < LOT && last < chats.length - 1) continue;
    const ends = [chats[first], chats[last]].map((chat) => chat?.conversationId);
    lots.push(where("conversationId BETWEEN ? AND ?", ...ends));
    [first, size] = [last + 1, 0];
  }
  return lots;
}

async function purge(old: Filter): Promise<PurgedMessage[]> {
  const purged = await readRows<PurgedMessage>(
    `SELECT isMessageFor, conversationId, created FROM messages WHERE ${old.sql}`,
    old.params,
  );
  try {
    await removeRows(old, (rows) => [...keepingOut(rows), noteFiles(rows)]);
  } finally {
    // Some messages may have gone although the purge failed, and no later purge would find those.
    await Promise.all([deleteNotedFiles(), forgetMessages(purged)]);
  }
  return purged;
}

/** A purge spares them by their ids: it is repeated on a restored phone, which doesn't know what was sent when. */
async function idsAboutToBeSent(account: string): Promise<string[]> {
  const { sql, params } = and(ofAccount(account), aboutToBeSent(account));
  const rows = await readRows<Pick<MessageRecord, "created">>(
    `SELECT created FROM ${messagesBy("unsent")} WHERE ${sql}`,
    params,
  );
  return rows.map(({ created }) => created);
}

/**
 * Deletes the messages that have been here for more than `age` seconds, and resolves with them. Notes to
 * self stay, and what still waits to be sent. What nobody has read, as in a muted group, may stay for twice as
 * long, and the chat in front waits for a later purge. The previews and counts of their chats follow.
 */
export async function purgeMessages(
  account: string,
  age: number | string,
): Promise<PurgedMessage[]> {
  const seconds = Number(age);
  // No age, or an unreadable one, means that purging is off, not that everything is old.
  if (!(seconds > 0)) return [];
  // The earlier of the two: were the server's clock to jump ahead, all messages would be old.
  const now = Math.min(getAccurateTime(), Date.now());
  const [cutoff, unreadCutoff] = [now - seconds * 1000, now - 2 * seconds * 1000];
  // Ids are compared as text, so a limit needs as many digits as they have.
  const idCutoff = String(Math.max(0, Math.floor(cutoff))).padStart(TIME_DIGITS, "0");
  const params = [account, idCutoff, createChatID(account, account)];
  const latest = latestPlausible(getAccurateTime());
  const old = and(
    where("isMessageFor = ? AND created < ? AND conversationId != ?", ...params),
    where(`${cameAt()} < iif(renderTime = 0, ?, ?)`, latest, unreadCutoff, cutoff),
    noneOf("created", await idsAboutToBeSent(account)),
  );
  const reactions = and(
    where("reactionFor = ? AND messageId < ? AND conversationId != ?", ...params),
    `NOT EXISTS (SELECT 1 FROM messages WHERE isMessageFor = reactionFor
      AND messages.conversationId = reactions.conversationId AND messages.created = messageId)`,
  );
  const newsOfReactions = and(
    REACTION,
    where(`isMessageFor = ? AND ${REACTED_TO} < ? AND conversationId != ?`, ...params),
    where(`${REACTED_TO} NOT IN (SELECT created FROM messages WHERE isMessageFor = ?)`, account),
  );
  const lots = await lotsOf(old);
  const purged: PurgedMessage[][] = [];
  try {
    for (const lot of lots) {
      // What has waited for this phone counts as read once its chat is open, and the purge runs beside that.
      const inFront = chatInFront.get();
      purged.push(
        await purge(and(old, lot, inFront !== "" && where("conversationId != ?", inFront))),
      );
    }
    await writeAll([removal(reactions, "reactions"), removal(newsOfReactions)]);
  } finally {
    if (purged.length > 0) await wipeAllTraces();
  }
  return purged.flat();
}
