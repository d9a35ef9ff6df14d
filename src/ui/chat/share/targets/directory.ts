/*
 * Reads contacts, chats, groups and favorites from the database and turns them into the targets
 * that pickers choose from. The four reads run side by side, and if one fails the whole promise
 * rejects, so a caller gets a full directory or none.
 */
import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { dbService } from "@/db";
import { cachedPartner, isNoteToSelf } from "@/ui/home/partner";
import { type ChatDetails, toChatDetails } from "@/wire/records/conversation";
import { friendProfileFrom } from "@/wire/records/friend";
import {
  type GroupTarget,
  groupTarget,
  noteToSelfTarget,
  type PersonTarget,
  personTarget,
  type Target,
} from "./target";

/** All that a picker could offer, without any keys. Chats and groups stand latest first. */
export interface Directory {
  contacts: PersonTarget[];
  chats: Target[];
  groups: GroupTarget[];
  favorites: Target[];
}

export const EMPTY_DIRECTORY: Directory = { contacts: [], chats: [], groups: [], favorites: [] };

/**
 * The empty array stands for a chat whose partner isn't cached. `flatMap` drops it, so three chats
 * with one unknown partner give two targets. Callers must therefore use `flatMap`, not `map`.
 */
function targetOf(chat: ChatDetails): Target | [] {
  if (chat.isGroup) return groupTarget(toChatDetails(chat));
  if (isNoteToSelf(chat.chatId)) return noteToSelfTarget();
  const friend = cachedPartner(chat.chatId);
  return friend ? personTarget(friend) : [];
}

/** While concealing there is nobody. */
export async function fetchDetails(): Promise<Directory> {
  if (isConcealing()) return EMPTY_DIRECTORY;
  const [contacts, chats, groups, favorites] = await Promise.all([
    dbService.getAndDispatchContacts(),
    dbService.getChatsAndGroups(),
    dbService.getOnlyGroupChats(),
    dbService.getFavoriteConversations(),
  ]);
  // One's own number is taken out here, so that it doesn't turn up as an ordinary person; the note
  // to self is a target kind of its own.
  const others = contacts.filter(({ userNumber }) => userNumber !== currentUserNumber());
  return {
    contacts: others.map(friendProfileFrom).map(personTarget),
    chats: chats.flatMap(targetOf),
    groups: groups.map(toChatDetails).map(groupTarget),
    favorites: favorites.flatMap(targetOf),
  };
}
