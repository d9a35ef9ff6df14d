import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { NO_VOICE_FILTER } from "@/device/voices/names";
import { textFrom } from "@/wire/fields";
import { isOn } from "@/wire/json";
import type { ChatDetails, ConversationRecord } from "@/wire/records/conversation";
import { currentAccount } from "../engine/account";
import { readRow } from "../engine/execute";
import { cachedConversation } from "./cache";
import { changeConversation } from "./change";
import { findProtection, protect, takeOverSavingChoices } from "./protections";
import { getConversationsbyId, selectConversations } from "./read";

export type MuteStatus = Pick<ChatDetails, "isMuted" | "mutedAt" | "mutedDuration">;
export type OfflineLock = Pick<ChatDetails, "offlineLocked" | "offlineLockedBy">;

export async function updateConversationBubbleSetting(
  chatId: string,
  bubbleMessageTimer: number,
  account = currentAccount(),
): Promise<void> {
  await changeConversation(chatId, { bubbleMessageTimer }, account);
}

export async function updateConversationMuteStatus(
  chatId: string,
  { isMuted, mutedAt, mutedDuration }: MuteStatus,
  account = currentAccount(),
): Promise<void> {
  await changeConversation(chatId, { isMuted, mutedAt, mutedDuration }, account);
}

export async function updateConversationOfflineLock(
  chatId: string,
  offlineLocked: boolean,
  offlineLockedBy: string,
): Promise<void> {
  await changeConversation(chatId, { offlineLocked, offlineLockedBy }, currentAccount());
}

export async function getChatOfflineData(chatId: string): Promise<OfflineLock | null> {
  const chat = await getConversationsbyId(chatId);
  return chat && { offlineLocked: chat.offlineLocked, offlineLockedBy: chat.offlineLockedBy };
}

/** The chats on which the account itself has put the offline lock. */
export async function getOfflineLockedConversations(): Promise<ConversationRecord[] | null> {
  const chats = await selectConversations(
    "isChatFor = ? AND offlineLocked = 1 AND offlineLockedBy = isChatFor",
    [currentAccount()],
  );
  return chats.length > 0 ? chats : null;
}

/** It writes before it waits. */
export function saveVoiceFilter(
  voiceFilter: string,
  chatId: string,
  account = currentAccount(),
): Promise<void> {
  return protect(chatId, "voiceFilter", voiceFilter, account);
}

export async function getVoiceFilterName(chatId: string): Promise<string> {
  const name = findProtection(chatId, "voiceFilter", currentAccount());
  return textFrom(await tolerate("Reading a voice filter", name)) || NO_VOICE_FILTER;
}

/** Whether others may save what is sent to the chat. It writes before it waits. */
export function saveSavingChoice(
  isAllowed: boolean,
  chatId: string,
  account = currentAccount(),
): Promise<void> {
  prefs.ALLOW_DOWNLOAD.of(chatId, account).set(isAllowed);
  return protect(chatId, "isSavingForbidden", !isAllowed, account);
}

/** Not while nobody knows. */
export async function maySaveFrom(chatId: string, account = currentAccount()): Promise<boolean> {
  // A start that opens no account leaves them where they were.
  await tolerate("Moving the choices of who may save", takeOverSavingChoices());
  const forbidden = findProtection(chatId, "isSavingForbidden", account);
  return !isOn(await tolerate("Reading who may save", forbidden, true));
}

export async function addConvoPushIdByConvoId(
  chatId: string,
  pushId: string,
  account = currentAccount(),
): Promise<void> {
  await changeConversation(chatId, { pushId }, account);
}

/** All members of a chat share its push id, so any account on this device that has it will do. */
export async function getConvoPushIdByConvoId(chatId: string): Promise<string> {
  const cached = cachedConversation(chatId)?.pushId;
  if (cached) return cached;
  const sql = "SELECT pushId FROM conversations WHERE chatId = ? AND pushId != '' ORDER BY id";
  const row = await tolerate("Reading a push id", readRow<{ pushId: string }>(sql, [chatId]));
  return row?.pushId ?? "";
}

/** The chat that a notification means, of whichever account; the signed-in one's comes first. */
export async function getConvoByPushId(pushId: string): Promise<ConversationRecord | null> {
  if (!pushId) return null;
  const chats = selectConversations("pushId = ? ORDER BY isChatFor = ? DESC, id LIMIT 1", [
    pushId,
    currentAccount(),
  ]);
  return (await tolerate("Looking for a push's chat", chats, []))[0] ?? null;
}
