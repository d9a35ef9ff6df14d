import { WHOCANPOSTINGROUP } from "../enums";
import {
  numberFrom,
  type RecordOf,
  readFields,
  readGivenFields,
  textFrom,
  timeFrom,
  userNumberFrom,
  userNumbersFrom,
} from "../fields";
import { isEmptyJson, isOn, isRecord, recordFrom, unwrapJson } from "../json";

/** A yes or no for each member, by user number. */
export type MemberFlags = Record<string, boolean>;

/** A group lists its members and invitees; a one-to-one chat maps each of its two to a counter. */
export type ChatUsers = string[] | Record<string, { unread_count: number }>;

function memberMap<Value>(value: unknown, read: (entry: unknown) => Value): Record<string, Value> {
  if (isEmptyJson(value)) return {};
  const entries = Object.entries(recordFrom(value));
  return Object.fromEntries(entries.map(([member, entry]) => [member, read(entry)]));
}

export function memberFlagsFrom(value: unknown): MemberFlags {
  return memberMap(value, isOn);
}

function usersFrom(value: unknown): ChatUsers {
  const users = unwrapJson(value);
  if (!isRecord(users)) return userNumbersFrom(users);
  return memberMap(users, (entry) => ({
    unread_count: isRecord(entry) ? numberFrom(entry.unread_count) : 0,
  }));
}

/**
 * What only the account's own devices know of a chat. The server's list brings it without these, so a restored backup
 * adds them.
 */
export const OWN_CHOICES = {
  isFavorite: isOn,
  /** Empty while the chat isn't pinned. */
  chatPinTime: timeFrom,
  /** Seconds that new messages live; 0 keeps them. Of two people's chat the server knows it too. */
  bubbleMessageTimer: numberFrom,
  voiceFilter: textFrom,
  /** To those who are sent media in the chat. */
  isSavingForbidden: isOn,
  /** The theme picker's own descriptors, kept as it writes them. */
  background: textFrom,
  chatColors: textFrom,
};

/** What the server tells of every chat. */
const TOLD_OF_ALL = {
  users: usersFrom,
  pushId: textFrom,
  mutedAt: timeFrom,
  /** Minutes. */
  mutedDuration: numberFrom,
};

/** All that is taken from the server's word of two people's chat. */
export const TOLD_OF_PAIRS = {
  ...TOLD_OF_ALL,
  creator: userNumberFrom,
  created: timeFrom,
  /** Orders the chat list. */
  updated: timeFrom,
  isDeleted: memberFlagsFrom,
  isFriends: memberFlagsFrom,
  bubbleMessageTimer: OWN_CHOICES.bubbleMessageTimer,
  offlineLockedBy: userNumberFrom,
  /** Who has screenshot protection on. */
  enableChatLock: memberFlagsFrom,
  /** Who is locked out for having taken a screenshot. */
  chatLockedFor: memberFlagsFrom,
  /** Who locks the other out upon a screenshot. */
  blockUponSsFor: memberFlagsFrom,
};

/** What the server may tell anew of a group that is stored. */
export const TOLD_OF_GROUPS = {
  ...TOLD_OF_ALL,
  /** The present members. */
  chatContainIDs: userNumbersFrom,
  groupName: textFrom,
  groupDescription: textFrom,
  imageUrl: textFrom,
  inviteLink: textFrom,
  whoCanPost: (value: unknown): WHOCANPOSTINGROUP =>
    value === WHOCANPOSTINGROUP.ADMIN_ONLY ? value : WHOCANPOSTINGROUP.EVERYONE,
  admin: userNumbersFrom,
  invitedAdmins: userNumbersFrom,
  leftUsers: userNumbersFrom,
  rejectedUsers: userNumbersFrom,
  pendingRequests: userNumbersFrom,
  rejectedRequests: userNumbersFrom,
  removedRequests: userNumbersFrom,
  /** Anybody may join by its link, and every message has a key of its own. */
  isPublicGroup: isOn,
  categoryId: textFrom,
  /** All that a group's visitor is told of who is in it. */
  memberCount: numberFrom,
};

/** What this phone keeps or works out by itself, be it from what the server says in other words. */
const WORKED_OUT = {
  id: numberFrom,
  chatId: textFrom,
  /** The account whose copy of the chat this is. */
  isChatFor: userNumberFrom,
  updatedCount: numberFrom,
  count: numberFrom,
  /** The owner holds the chat as a message request. */
  isSpam: isOn,
  /** The other member holds the chat as a message request. */
  isInFriendsSpam: isOn,

  /**
   * How many more messages the other member takes before he answers, by the server's count. Empty until it has
   * said so, and "Infinity" where nothing limits them.
   */
  leftUntilAnswer: textFrom,

  isPinned: isOn,
  isMuted: isOn,
  offlineLocked: isOn,
  font: numberFrom,
  draft: textFrom,
  chatColorsDark: textFrom,
  chatColorsLight: textFrom,
  /** How often each member has asked to be let back in. */
  ssUnblockRequestFor: (value: unknown) => memberMap(value, numberFrom),
  isGroup: isOn,
  thumbLocalUrl: textFrom,
  deletedUsers: userNumbersFrom,
};

const DETAIL_FIELDS = { ...WORKED_OUT, ...TOLD_OF_PAIRS, ...TOLD_OF_GROUPS, ...OWN_CHOICES };

const FIELDS = {
  ...DETAIL_FIELDS,
  publicKey: textFrom,
  privateKey: textFrom,
  sharedKey: textFrom,
};

/** One chat as one account holds it, decoded: what is missing is empty, 0 or false, never null. */
export type ConversationRecord = RecordOf<typeof FIELDS>;

/** A conversation without its keys, which is all that may be kept outside the database. */
export type ChatDetails = RecordOf<typeof DETAIL_FIELDS>;

/** Any fields of a conversation, in any encoding; every `ConversationRecord` is one. */
export type ConversationInput = { readonly [Name in keyof ConversationRecord]?: unknown };

/** The three screenshot maps as they travel: each a map, its JSON text, or missing. */
export interface ChatLockMaps {
  enableChatLockObj?: MemberFlags | string | undefined;
  chatLockedForObj?: MemberFlags | string | undefined;
  blockUponSsForObj?: MemberFlags | string | undefined;
}

export function toConversation(input: ConversationInput): ConversationRecord {
  return readFields(FIELDS, input);
}

export function toChatDetails(input: ConversationInput): ChatDetails {
  return readFields(DETAIL_FIELDS, input);
}

/** The fields that `input` gives, decoded. */
export function conversationChanges(input: ConversationInput): Partial<ConversationRecord> {
  return readGivenFields(FIELDS, input);
}

/** The numbers in `users`, whichever form the chat keeps them in. */
export function usersOf({ users }: Pick<ChatDetails, "users">): string[] {
  return Array.isArray(users) ? users : Object.keys(users);
}
