/** What the chat list needs at once while it draws, kept for each chat in the preferences. */

import { prefService } from "@/core/prefs";
import { isMemberOf } from "@/wire/enumeration";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { numberFrom } from "@/wire/fields";
import { isRecord, parseJson } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import {
  type ChatDetails,
  type ConversationInput,
  toChatDetails,
} from "@/wire/records/conversation";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { notePreviewChange } from "../engine/announcing";

const CHAT_ENTRY_KINDS = ["chatDetails", "lastMessage", "unreadCount"] as const;
type ChatEntryKind = (typeof CHAT_ENTRY_KINDS)[number];

export interface LastMessage extends MessageRecord {
  /** Why the chat's row shows a dot. */
  dotType?: string;
  /** A group event put into words. */
  outerMessage?: string;
}

export function chatEntryKey(kind: ChatEntryKind, chatId: string, account: string): string {
  return `${kind}_${chatId}_${account}`;
}

function readEntry(kind: ChatEntryKind, chatId: string, account: string) {
  const text = prefService.getSetting(chatEntryKey(kind, chatId, account));
  const entry = text ? parseJson(text) : undefined;
  return isRecord(entry) ? entry : null;
}

export function removeChatEntries(chatId: string, account = currentAccount()): void {
  prefService.removeSettings(CHAT_ENTRY_KINDS.map((kind) => chatEntryKey(kind, chatId, account)));
}

export function setChatDetailsInPrefrences(
  record: ConversationInput,
  account = currentAccount(),
): void {
  const details = toChatDetails(record);
  const key = chatEntryKey("chatDetails", details.chatId, account);
  prefService.setSetting(key, JSON.stringify(details));
}

export function getChatDetailsInPrefrences(
  chatId: string,
  account = currentAccount(),
): ChatDetails | null {
  const entry = readEntry("chatDetails", chatId, account);
  return entry && toChatDetails(entry);
}

export function removeChatDetailsInPrefrences(chatId: string, account = currentAccount()): void {
  prefService.removeSetting(chatEntryKey("chatDetails", chatId, account));
}

/** The entry outlives a delete for everyone, so it holds no key and nothing that somebody wrote. */
function previewOf(message: Partial<LastMessage>): Partial<LastMessage> {
  const { mediaHash, nmk, vemmoMeta, translatedText, imageMetaData, ...preview } = message;
  const { type = "", content, metaData, ...bare } = preview;
  const isGroupEvent = isMemberOf(EGroupTypes, type) && !hasTrait(type, "groupEnvelope");
  if (isGroupEvent || hasTrait(type, "call") || type === EMsgTypes.reaction) return preview;

  const { viewOnce = false, viewOnceViewed = false, deletedBy } = metaData ?? {};
  return { ...bare, type, metaData: { viewOnce, viewOnceViewed, ...(deletedBy && { deletedBy }) } };
}

export function setLastMessageForChatInPreferences(
  chatId: string,
  message: Partial<LastMessage>,
  account = currentAccount(),
): void {
  if (hasTrait(message.type ?? "", "setting")) return;
  const key = chatEntryKey("lastMessage", chatId, account);
  const preview = JSON.stringify(previewOf(message));
  if (prefService.getSetting(key) === preview) return;
  prefService.setSetting(key, preview);
  notePreviewChange(chatId, account);
}

export function getLastMessageForChatInPreferences(
  chatId: string,
  account = currentAccount(),
): LastMessage | null {
  const entry = readEntry("lastMessage", chatId, account);
  if (!entry) return null;
  const message: LastMessage = messageFrom(entry);
  if (typeof entry.dotType === "string") message.dotType = entry.dotType;
  if (typeof entry.outerMessage === "string") message.outerMessage = entry.outerMessage;
  return message;
}

export async function getLastMessageForChatInPreferencesAsync(
  chatId: string,
): Promise<LastMessage | null> {
  return getLastMessageForChatInPreferences(chatId);
}

export function removeLastMessageForChatInPreferences(
  chatId: string,
  account = currentAccount(),
): void {
  const key = chatEntryKey("lastMessage", chatId, account);
  if (!prefService.getSetting(key)) return;
  prefService.removeSetting(key);
  notePreviewChange(chatId, account);
}

export function setChatCountInPreferences(
  chatId: string,
  count: number,
  account = currentAccount(),
): void {
  if (count === 0) removeChatCountInPreferences(chatId, account);
  else prefService.setSetting(chatEntryKey("unreadCount", chatId, account), String(count));
}

export function getChatCountInPreferences(chatId: string, account = currentAccount()): number {
  return numberFrom(prefService.getSetting(chatEntryKey("unreadCount", chatId, account)));
}

export async function getChatCountInPreferencesAsync(chatId: string): Promise<number> {
  return getChatCountInPreferences(chatId);
}

export function removeChatCountInPreferences(chatId: string, account = currentAccount()): void {
  prefService.removeSetting(chatEntryKey("unreadCount", chatId, account));
}
