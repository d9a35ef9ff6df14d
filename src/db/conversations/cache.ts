import {
  type ConversationInput,
  type ConversationRecord,
  type MemberFlags,
  toConversation,
} from "@/wire/records/conversation";
import { createAccountMemory, currentAccount } from "../engine/account";
import { noteChatChange } from "../engine/announcing";

export type ChatLocks = Record<"enableChatLock" | "chatLockedFor" | "blockUponSsFor", MemberFlags>;

export interface ConversationMemory {
  /** Readers get these very records, so a chat keeps its identity for as long as it is cached. */
  conversationCache: Map<string, ConversationRecord>;
  /** The cache holds every chat of the list. Its size can't tell: single lookups fill it too. */
  isComplete: boolean;
  conversationListLoad?: Promise<void> | undefined;
  /** Of the top of the list alone. */
  firstChatsLoad?: Promise<void> | undefined;
  unreadChatCountLoad?: Promise<number> | undefined;
  /** Locks that arrived before their chat did. */
  pendingChatLockEntries: Map<string, ChatLocks>;
}

const memories = createAccountMemory<ConversationMemory>(() => ({
  conversationCache: new Map(),
  isComplete: false,
  pendingChatLockEntries: new Map(),
}));

/** Take the memory before the statement: rows that come back after a sign-out are then dropped with it. */
export function conversationMemory(account: string): ConversationMemory {
  return memories.of(account);
}

export function cachedConversation(
  chatId: string,
  account = currentAccount(),
): ConversationRecord | undefined {
  return memories.of(account).conversationCache.get(chatId);
}

/** Caches a row that was just read, unless the chat has been cached meanwhile. */
export function remember(memory: ConversationMemory, row: ConversationInput): ConversationRecord {
  const chat = memory.conversationCache.get(String(row.chatId)) ?? toConversation(row);
  memory.conversationCache.set(chat.chatId, chat);
  return chat;
}

/** For a writer that has changed the row by a statement of its own. */
export function patchCachedConversation(
  chatId: string,
  changes: Partial<ConversationRecord>,
  account = currentAccount(),
): void {
  const cached = cachedConversation(chatId, account);
  if (cached) Object.assign(cached, changes);
}

/**
 * Announces the change itself: this may come long after the commit, when files had to go first, and
 * the list reads the cache.
 */
export function forgetConversation(chatId: string, account = currentAccount()): void {
  const wasCached = memories.of(account).conversationCache.delete(chatId);
  if (wasCached) noteChatChange({ account, chatId, part: "details" });
}

/** After rows were changed behind the cache: the next list is read from the database again. */
export function clearConversationState(account = currentAccount()): void {
  const { conversationCache, pendingChatLockEntries } = memories.of(account);
  for (const chatId of conversationCache.keys()) forgetConversation(chatId, account);
  memories.forget(account);
  memories.of(account).pendingChatLockEntries = pendingChatLockEntries;
}
