/*
 * Works out who a chat is with and what to call it, from the chat id and the current account. The
 * other functions build on `partnerOf`, so their answers change when the account does.
 */
import { currentUserNumber } from "@/core/account";
import { translateText } from "@/core/texts";
import { getFriendInPreferences } from "@/db/profiles/preferenceCopy";
import { partnerInChat } from "@/wire/chatId";
import { formatNumber } from "@/wire/numbers";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";

/** The own number for the note to self; `undefined` for a group. */
export function partnerOf(chatId: string): string | undefined {
  return partnerInChat(chatId, currentUserNumber());
}

export function isNoteToSelf(chatId: string): boolean {
  return partnerOf(chatId) === currentUserNumber();
}

export function cachedPartner(chatId: string): FriendProfile | null {
  return getFriendInPreferences(partnerOf(chatId));
}

/**
 * An empty name counts as no name, hence `||` and not `??`.
 */
export function displayName(friend: FriendProfile | null, userNumber: string): string {
  return friend?.userName || formatNumber(userNumber);
}

export function chatTitle(
  { chatId, isGroup, groupName }: Pick<ChatDetails, "chatId" | "isGroup" | "groupName">,
  friend: FriendProfile | null,
): string {
  // Groups are settled first because they have no partner; the steps below assume a chat between
  // two people or the own notes.
  if (isGroup) return groupName;
  if (isNoteToSelf(chatId)) return translateText("NOTE_TO_SELF");
  return displayName(friend, partnerOf(chatId) ?? "");
}
