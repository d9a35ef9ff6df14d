/** What each picker makes of the directory. */
import { matching } from "@/contacts/list/search";
import { currentUserNumber } from "@/core/account";
import { isSpecialNumber } from "@/core/helpers/people";
import { type TextKey, translateText } from "@/core/texts";
import { enumeration, type ValueOf } from "@/wire/enumeration";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import type { Directory } from "./directory";
import { noteToSelfTarget, type Target } from "./target";

export const EForwardMediaFilterTabs = enumeration(
  "RecentsChats",
  "AllContacts",
  "Groups",
  "Favorites",
);
export type EForwardMediaFilterTabs = ValueOf<typeof EForwardMediaFilterTabs>;

/**
 * Forwarding spends one of these places on the note to self, which leaves four for people.
 */
const MOST_RECENTS = 5;
/** From this length on, lists get tabs instead of standing one under another. */
const TABS_FROM = 10;

export type Section = [heading: TextKey | null, targets: readonly Target[]];

/**
 * The two shapes are told apart by `"tabs" in offer`, so an offer with sections must not carry
 * that key.
 */
export type Offer = {
  /** Empty where there is no search field. */
  searchable: readonly Target[];
} & (
  | { sections: Section[] }
  | { tabs: Record<EForwardMediaFilterTabs, readonly Target[]>; firstTab: EForwardMediaFilterTabs }
);

const numberOf = (target: Target) => (target.kind === "person" ? target.friend.userNumber : "");

/**
 * Expects the latest chat first. Official chats are removed before the cut, so they take no place:
 * one of them ahead of six others still gives five recents.
 */
function recentsOf(chats: readonly Target[]): Target[] {
  const { marketing, limitedSupport } = OFFICIAL_NUMBERS;
  return chats
    .filter((chat) => numberOf(chat) !== marketing && numberOf(chat) !== limitedSupport)
    .slice(0, MOST_RECENTS);
}

/** A group stays on the phone after one has left it, and before one joins. */
const isOpenToMe = (target: Target) =>
  target.kind !== "group" || target.group.chatContainIDs.includes(currentUserNumber());

export function offerForForwarding(directory: Directory): Offer {
  // Special numbers are refused for people; groups must still have me as a member. The same test
  // goes over all four lists, and `searchable` is built from the results, so a search can't bring
  // back what was dropped.
  const isRead = (target: Target) =>
    target.kind === "person" ? !isSpecialNumber(numberOf(target)) : isOpenToMe(target);
  const groups = directory.groups.filter(isRead);
  const self = noteToSelfTarget();
  const chats = directory.chats.filter((chat) => chat.kind === "person" && isRead(chat));
  const contacts = directory.contacts.filter(isRead);
  const favorites = directory.favorites.filter(isRead);
  // The note to self goes first so that it survives the cut. The tab shows it there, while the
  // sections slice it off again because they list it under the other contacts.
  const recents = recentsOf([self, ...chats]);
  const searchable = [self, ...chats, ...groups, ...contacts];

  // Either list reaching ten is enough for tabs; they aren't added up. The note to self doesn't
  // count: nine contacts stay in sections though ten rows stand there.
  if (contacts.length < TABS_FROM && groups.length < TABS_FROM) {
    const sections: Section[] = [
      ["RECENT_CHATS", recents.slice(1)],
      ["FAVORITE", favorites],
      ["OTHER_CONTACTS", [self, ...contacts]],
      ["GROUPS", groups],
    ];
    return { searchable, sections };
  }
  return {
    searchable,
    tabs: {
      RecentsChats: recents,
      AllContacts: [self, ...contacts],
      Groups: groups,
      Favorites: favorites,
    },
    firstTab: chats.length + groups.length > 0 ? "RecentsChats" : "AllContacts",
  };
}

/** Whoever is left out is still found by a search. */
function contactsBut({ contacts }: Directory, leftOut?: string): Target[] {
  return contacts.filter(
    ({ friend }) => friend.userNumber !== leftOut && !friend.isBlockedByFriend,
  );
}

/** Whose card to send to `partner`. */
export function offerOfContacts(directory: Directory, partner?: string): Offer {
  return { searchable: directory.contacts, sections: [[null, contactsBut(directory, partner)]] };
}

/** Where to send the card of a person, or of a group. Nobody needs his own. */
export function offerForCard(
  directory: Directory,
  subject: { userNumber?: string; chatId?: string },
): Offer {
  // For a group's card `userNumber` is undefined, which no person's number equals, so nobody is
  // left out.
  const isSubject = (target: Target) =>
    target.kind === "person" && numberOf(target) === subject.userNumber;
  const takesCards = (target: Target) =>
    target.kind !== "noteToSelf" && !isSubject(target) && isOpenToMe(target);
  const contacts = contactsBut(directory, subject.userNumber);
  const recents = recentsOf(directory.chats.filter(takesCards));
  const groups = directory.groups.filter(takesCards);
  const favorites = directory.favorites.filter(takesCards);

  // Used for the count alone. Unlike forwarding, contacts and groups are added up here: nine
  // contacts and one other group make ten and bring tabs.
  const otherGroups = groups.filter(({ chatId }) => chatId !== subject.chatId);
  if (contacts.length + otherGroups.length < TABS_FROM) {
    const sections: Section[] = [
      ["RECENT_CHATS", recents],
      ["ALL_CONTACTS", contacts],
      ["GROUPS", groups],
      ["FAVORITE", favorites],
    ];
    // An empty `searchable` makes the browser leave out the search field, as fewer than ten
    // contacts and other groups are listed.
    return { searchable: [], sections };
  }
  // Takes the directory's full contacts, not the filtered ones, so a search reaches people whom
  // the tabs omit. Targets may repeat here; `searchOffer` merges them.
  return {
    searchable: [...directory.contacts, ...recents, ...favorites, ...groups],
    tabs: { RecentsChats: recents, AllContacts: contacts, Groups: groups, Favorites: favorites },
    firstTab: "RecentsChats",
  };
}

/**
 * Shapes a target into the record that `matching` searches. The note to self has no record, so it
 * is given its translated name and one's own number, and can be found by either.
 */
function wordsOf(target: Target) {
  if (target.kind === "person") return target.friend;
  if (target.kind === "group") return { groupName: target.group.groupName };
  return { userName: translateText("NOTE_TO_SELF"), userNumber: currentUserNumber() };
}

/** Each target once, at its first place. */
export function searchOffer({ searchable }: Offer, text: string): Target[] {
  // A map keeps a key where it was first set but takes the value set last. A person in both chats
  // and contacts thus stands at his chat's place, with the object from the contacts.
  const distinct = new Map(searchable.map((target) => [target.chatId, target]));
  // Matching one target at a time keeps the order of `searchable`: with forwarding, the note to
  // self, then chats, groups and contacts.
  return [...distinct.values()].filter((target) => matching([wordsOf(target)], text).length > 0);
}
