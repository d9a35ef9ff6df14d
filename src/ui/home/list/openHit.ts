/*
 * Looks up the messages of one chat that hold the searched text, then opens that chat as a group
 * or a direct one with those messages at hand.
 */
import { watchChatInFront } from "@/core/state/chatInFront";
import { dbService } from "@/db";
import { openQuickChat, openQuickGroupChat } from "@/services/chat/opening";
import { mentionNames } from "@/services/texts/mentions";
import type { FriendFields } from "@/wire/records/friend";
import { partnerOf } from "../partner";

/** Opens the chat at the newest message that holds the text. */
export async function openHit(
  chatId: string,
  searchText: string,
  partner: FriendFields | null,
): Promise<void> {
  const isWanted = watchChatInFront();
  const messages = await dbService.findTextMatches(chatId, searchText, await mentionNames());
  // The watch began before the lookup, so that what happened in the meantime can still call the
  // opening off.
  if (!isWanted()) return;
  // Without a match the chat opens all the same, only not in search.
  const search = { isSearching: messages.length > 0, searchedData: { messages, searchText } };
  if (partnerOf(chatId) === undefined) await openQuickGroupChat(chatId, search);
  else if (partner) await openQuickChat(chatId, partner, search);
}
