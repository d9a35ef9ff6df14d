import type { SqlParam } from "@/device";
import {
  type ChatDetails,
  type ConversationRecord,
  toConversation,
} from "@/wire/records/conversation";
import { currentAccount } from "../engine/account";
import { findRow, readRows } from "../engine/execute";
import { cachedConversation, conversationMemory, remember } from "./cache";
import { getChatDetailsInPrefrences } from "./entries";

/** Reads past the cache. `condition` is what follows WHERE; the table goes by `c`. */
export async function selectConversations(
  condition: string,
  params: readonly SqlParam[],
): Promise<ConversationRecord[]> {
  const rows = await readRows(`SELECT * FROM conversations c WHERE ${condition}`, params);
  return rows.map(toConversation);
}

/** The cached record itself, not a copy: a caller may change it and hand it to the update. */
export async function getConversationsbyId(
  chatId: string,
  account = currentAccount(),
): Promise<ConversationRecord | null> {
  if (!chatId) return null;
  const memory = conversationMemory(account);
  const cached = memory.conversationCache.get(chatId);
  if (cached) return cached;
  const row = await findRow("conversations", { isChatFor: account, chatId });
  return row && remember(memory, row);
}

/** Answers at once, without the database. */
export function getCachedConversationById(
  chatId: string,
  account = currentAccount(),
): ChatDetails | null {
  if (!chatId) return null;
  return cachedConversation(chatId, account) ?? getChatDetailsInPrefrences(chatId, account);
}
