/** Who may write in a chat, and what they are told. The server enforces the same. */
import { type FriendProfile, isBlocked } from "@/wire/records/friend";
import type { ChatLimits } from "./limits";

export interface WritingFacts
  extends ChatLimits,
    Pick<FriendProfile, "isBlockedByMe" | "isBlockedByFriend" | "imHisFriend"> {
  isNoteToSelf: boolean;
  isStartedByMe: boolean;
  /** The chat waits among my requests. */
  isSpamChat: boolean;
  /** The partner is an official account, which nobody reads. */
  isSpecial: boolean;
  isSupport: boolean;
  isEditing: boolean;
  isSelecting: boolean;
  hasPendingContact: boolean;
}

export type WritingArea =
  | "composer"
  | "contactCard"
  | "selection"
  | "allowanceUsed"
  | "requestLimit"
  | "blockedByMe"
  | "blockedByFriend"
  | "nothing";

/** What is said where the footer isn't in sight. */
export const REFUSALS = {
  blockedByMe: "SHARE_REFUSED_BLOCKED",
  blockedByFriend: "NOT_ACCEPTING_MESSAGES",
  nothing: "NOT_ACCEPTING_MESSAGES",
  requestLimit: "YOU_CAN_ONLY_SEND",
  allowanceUsed: "SHARE_REFUSED_UNTIL_REPLY",
  composer: null,
  contactCard: null,
  selection: null,
} as const satisfies Record<WritingArea, string | null>;

function isOpen(facts: WritingFacts): boolean {
  if (facts.isNoteToSelf) return true;
  if (isBlocked(facts)) return false;
  // An edit adds no message, so no limit holds it back.
  if (facts.imHisFriend || facts.isEditing) return true;
  return !facts.isMsgLimitExceeded && !facts.isUnknownLimitReached;
}

/** The first row that applies. */
type Rules = [applies: (facts: WritingFacts) => boolean, area: WritingArea][];

const WHILE_OPEN: Rules = [
  [(facts) => facts.isSelecting, "selection"],
  [(facts) => facts.isSpecial, "nothing"],
  [(facts) => facts.hasPendingContact && !facts.isEditing, "contactCard"],
  [() => true, "composer"],
];

const WHILE_CLOSED: Rules = [
  [(facts) => facts.isSelecting && isBlocked(facts), "selection"],
  [(facts) => facts.isSelecting, "nothing"],
  [(facts) => facts.isUnknownLimitReached, "allowanceUsed"],
  [(facts) => facts.isMsgLimitExceeded, "requestLimit"],
  [(facts) => facts.isBlockedByMe, "blockedByMe"],
  [(facts) => facts.isBlockedByFriend, "blockedByFriend"],
];

export function writingAreaOf(facts: WritingFacts): WritingArea {
  const rules = isOpen(facts) ? WHILE_OPEN : WHILE_CLOSED;
  return rules.find(([applies]) => applies(facts))?.[1] ?? "nothing";
}

function takesNotes({ isEditing, isSpecial, isSupport, isNoteToSelf }: WritingFacts): boolean {
  return !(isEditing || isSpecial || isSupport || isNoteToSelf);
}

/** How many more messages a stranger may be sent; 0 where there is nothing to say about it. */
export function allowanceLeft(facts: WritingFacts): number {
  const isCounting = facts.isUnknown && !facts.isUnknownLimitReached && !facts.imHisFriend;
  if (!isCounting || !takesNotes(facts) || isBlocked(facts)) return 0;
  return facts.left;
}

/** Whether to say what a reply to this request brings about. */
export function showsRequestNote(facts: WritingFacts): boolean {
  const isBlockedBothWays = facts.isBlockedByMe && facts.isBlockedByFriend;
  return takesNotes(facts) && facts.isSpamChat && !facts.isStartedByMe && !isBlockedBothWays;
}
