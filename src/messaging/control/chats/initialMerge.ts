/** Brings the stored chats in line with the list that the server sends on every connection. */

import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { inBackground, logFailure, tolerate, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { momentOfArrival } from "@/transport";
import { partnerInChat } from "@/wire/chatId";
import { isRecord, recordFrom, unwrapJson } from "@/wire/json";
import {
  type ConversationRecord,
  conversationChanges,
  TOLD_OF_GROUPS,
  toConversation,
} from "@/wire/records/conversation";
import { groupKeyDataShape } from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { createFirstGroup } from "../../chats/groups";
import { readServerChat, type ServerChat } from "../../chats/serverChat";
import { processMutedConversations } from "../../chats/settings";
import { differences, updateChat, withMuteSettled } from "../../chats/updateChat";
import { groupEngine } from "../../engines";
import { checkFriendAndSave } from "../../friends/lookup";
import { sendMyScreenshotLocksToFriend } from "../locks/chatLocks";
import { unlessGone } from "./erased";
import { addRequest } from "./requests";

type Fields = Partial<ConversationRecord>;

const GROUP_FIELDS = Object.keys(TOLD_OF_GROUPS) as (keyof typeof TOLD_OF_GROUPS)[];

/** A friend opened this chat while none of the account's devices was there to say that it is protected. */
async function protectMissedChat(
  { chatId, partner, fields }: ServerChat,
  account: string,
): Promise<void> {
  // The account's own entry says that the friend has been told.
  const isTold = fields.enableChatLock && account in fields.enableChatLock;
  if (isTold || account !== currentUserNumber()) return;
  await sendMyScreenshotLocksToFriend(chatId, partner, { onlyIfProtected: true });
}

/** The list has just brought this entry back, after all else of the chat had gone. */
function forgetEntry(chatId: string, account: string): void {
  prefs.serverEntry.of(chatId, account).remove();
}

/**
 * How many partners are asked for ahead. A new phone knows nobody but the contacts, and each of the
 * others costs a question to the server.
 */
const ASKED_AHEAD = 5;

/** Fetches the partners of chats ahead: chats are merged one at a time, but their partners needn't be. */
function meetAhead(chatId: string, account: string): void {
  const isStored = (id: string) => dbService.getCachedConversationById(id, account) !== null;
  if (isStored(chatId)) return;
  const listed = globalState.chatIdsFromServer ?? [];
  const next = listed[listed.indexOf(chatId) + ASKED_AHEAD];
  if (!next || isStored(next)) return;
  const partner = partnerInChat(next, account);
  if (partner) inBackground("Fetching a friend ahead", checkFriendAndSave(partner));
}

async function mergeChat(chat: ServerChat, account: string, moment: number): Promise<void> {
  meetAhead(chat.chatId, account);
  await tolerate("Fetching a friend", checkFriendAndSave(chat.partner));
  const stored = await dbService.getConversationsbyId(chat.chatId, account);
  if (account !== currentUserNumber()) return;
  // A chat that was begun on both phones has this phone's time until it is merged.
  const isMissed = stored?.created !== chat.fields.created;
  if (stored) {
    await updateChat(stored, chat, account);
  } else {
    const unless = await unlessGone(moment, chat.chatId, account);
    if (!unless) return forgetEntry(chat.chatId, account);
    writeLogToFile("Creating new chat offline");
    const record = toConversation(chat.fields);
    await dbService.addConversation(processMutedConversations(record), false, account, unless);
  }
  // Done only once: the server keeps no such event for a friend who has blocked the account.
  if (isMissed) await protectMissedChat(chat, account);
}

/** Never rejects, so that the walk through the list goes on. */
export async function processChatInit(entry: unknown, moment: number): Promise<void> {
  const account = currentUserNumber();
  const chat = readServerChat(entry, account);
  // A chat that is asked for by itself may have been erased since it was named.
  if (!chat || chat.fields.isDeleted?.[account]) return;
  const merge = chat.fields.isSpam ? addRequest : mergeChat;
  await tolerate("Merging a chat", merge(chat, account, moment));
}

/** What the server says of a group, as the fields of a conversation. */
export function groupFieldsFrom(entry: Record<string, unknown>): Fields {
  const fields = conversationChanges({
    ...entry,
    chatId: entry.groupId ?? entry.chatId,
    admin: entry.admins,
    chatContainIDs: entry.groupParticipants ?? entry.chatContainIDs,
    creator: entry.createdBy,
    created: entry.createdDate,
    imageUrl: entry.groupImage,
  });
  const admins = fields.admin && { admin: [...new Set(fields.admin)] };
  return { ...fields, ...admins, isGroup: true, isSpam: false, isInFriendsSpam: false };
}

/** A phone that has just signed in is given each group's key with the group. */
async function applyKeyData(entry: Record<string, unknown>): Promise<void> {
  const data = checked(groupKeyDataShape, entry);
  if (data) await groupEngine.ask((groups) => groups.createGroupKey(data));
}

async function mergeGroup(
  entry: Record<string, unknown>,
  account: string,
  moment: number,
): Promise<void> {
  const fields = groupFieldsFrom(entry);
  const { chatId } = fields;
  if (!chatId) return;
  const stored = await dbService.getConversationsbyId(chatId, account);
  if (!stored) {
    // An invitation that came since the erasure is still to be read, and brings its group.
    if (!(await unlessGone(moment, chatId, account))) return forgetEntry(chatId, account);
    await createFirstGroup({ ...entry, ...fields });
    return applyKeyData(entry);
  }

  writeLogToFile("Updating existing group");
  const changes = withMuteSettled(stored, differences(stored, fields, GROUP_FIELDS));
  // Whoever has left isn't told of a picture that is gone, though its address may be stored here.
  const lacksPicture = Boolean(fields.imageUrl) && stored.thumbLocalUrl === "";
  if (Object.keys(changes).length === 0 && !lacksPicture) return;
  const groups = await groupEngine.ask((engine) => engine);
  if (groups) await groups.updateGroup(stored, changes);
  else await dbService.updateConversationsbyId(chatId, changes, account);
}

/** Never rejects. An entry whose member lists can't be read changes nothing. */
export async function processGroupInit(
  payload: unknown,
  moment = momentOfArrival(),
): Promise<void> {
  const entry = recordFrom(payload);
  const isList = (value: unknown) => Array.isArray(value) || isRecord(value);
  if (![entry.admins, entry.groupParticipants, entry.users].map(unwrapJson).every(isList)) return;
  try {
    await mergeGroup(entry, requireCurrentUser(), moment);
  } catch (error) {
    logFailure("Merging a group", error);
  }
}
