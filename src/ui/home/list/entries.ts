/** What the list holds, with and without a search. */
import { nameHolds } from "@/core/helpers/search";
import type { TextKey } from "@/core/texts";
import type { TextMatches } from "@/db/messages/search";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { cachedPartner, chatTitle, isNoteToSelf, partnerOf } from "../partner";

/**
 * The prefixes keep keys apart when one conversation stands in two sections: the chat `7` gives
 * `chat_7` as a row and `msg_7` as a hit. A title uses its text key.
 */
export type Entry = { key: string } & (
  | { kind: "title"; title: TextKey }
  | { kind: "chat"; chat: ConversationRecord }
  | { kind: "contact"; contact: FriendProfile }
  | { kind: "hits"; hits: TextMatches }
);

export interface SearchHits {
  contacts: readonly FriendProfile[];
  messages: readonly TextMatches[];
}

export const NO_HITS: SearchHits = { contacts: [], messages: [] };

/** A contact goes by the saved name only. */
export function personMatches(person: FriendProfile, text: string): boolean {
  // The number and the user name are searched for everyone, the alias only while the person isn't
  // among my contacts.
  const alias = person.isInMyContacts ? "" : person.userAlias;
  return [person.userNumber, person.userName, alias].some((name) => nameHolds(name, text));
}

function chatMatches(chat: ConversationRecord, text: string): boolean {
  // Neither of these goes through a partner's profile, so the title is what gets searched.
  if (chat.isGroup || isNoteToSelf(chat.chatId)) {
    return nameHolds(chatTitle(chat, null), text);
  }
  const friend = cachedPartner(chat.chatId);
  // A direct chat whose partner isn't cached matches no search, though it can still stand in the
  // list without one.
  return friend !== null && personMatches(friend, text);
}

/** Groups can't be selected, so they step aside while chats are. */
export function shownChats(
  chats: readonly ConversationRecord[],
  { text, isSelecting }: { text: string; isSelecting: boolean },
): ConversationRecord[] {
  // Two tests must hold. A direct chat without a partner is dropped even when nothing is searched
  // for, and an empty `text` skips the matching altogether.
  return chats.filter(
    (chat) =>
      (chat.isGroup ? !isSelecting : partnerOf(chat.chatId) !== undefined) &&
      (!text || chatMatches(chat, text)),
  );
}

function section(title: TextKey, entries: Entry[]): Entry[] {
  // A title never stands alone. Two chats, no contacts and one message hit give five entries:
  // title, two chats, title, hit.
  return entries.length > 0 ? [{ kind: "title", key: title, title }, ...entries] : [];
}

export function entriesOf(chats: readonly ConversationRecord[], found?: SearchHits): Entry[] {
  const rows = chats.map((chat): Entry => ({ kind: "chat", key: `chat_${chat.chatId}`, chat }));
  // Leaving `found` out means no search and so no titles. `NO_HITS` is not the same: it still puts
  // a title above the chats.
  if (!found) return rows;
  const contacts = found.contacts.map(
    (contact): Entry => ({ kind: "contact", key: `contact_${contact.userNumber}`, contact }),
  );
  const messages = found.messages.map(
    (hits): Entry => ({ kind: "hits", key: `msg_${hits.conversationId}`, hits }),
  );
  return [
    ...section("SEARCH_SECTION_CHATS", rows),
    ...section("CONTACTS", contacts),
    ...section("MESSAGES", messages),
  ];
}
