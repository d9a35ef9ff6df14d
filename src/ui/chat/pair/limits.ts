/** How much may be written to somebody who hasn't answered. */
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import type { WrittenCounts } from "@/db/messages/lookups";
import { ECALLSTATES } from "@/wire/enums";
import type { ChatDetails } from "@/wire/records/conversation";
import type { PersonPeer } from "../session/peer";

const UNKNOWN_CONTACT_LIMIT = 3;

export interface ChatLimits {
  /** How many more messages the partner takes before he answers. Infinite where nothing limits them. */
  left: number;
  /** No more may go into the partner's requests until he accepts. */
  isMsgLimitExceeded: boolean;
  /** The partner takes messages from everyone, but has neither added me nor written. */
  isUnknown: boolean;
  isUnknownLimitReached: boolean;
}

export const NO_LIMITS: ChatLimits = {
  left: Number.POSITIVE_INFINITY,
  isMsgLimitExceeded: false,
  isUnknown: false,
  isUnknownLimitReached: false,
};

interface Standing {
  me: string;
  peer: PersonPeer;
  chat: Pick<ChatDetails, "creator" | "leftUntilAnswer">;
  isInFriendsSpam: boolean;
}

/** How many messages the partner takes, as long as the server hasn't been asked. */
function firstAllowance({ me, peer, chat, isInFriendsSpam }: Standing): number {
  if (chat.creator !== me) return Number.POSITIVE_INFINITY;
  if (isInFriendsSpam) return globalState.sendMsgLimit;
  const takesEveryone = peer.person.allowMessages === ECALLSTATES.ALLOW_EVERYONE;
  return takesEveryone ? UNKNOWN_CONTACT_LIMIT : Number.POSITIVE_INFINITY;
}

/** Only then do the written messages have to be counted. */
export function isStrangerToPartner({ me, peer: { person } }: Standing): boolean {
  return !person.imHisFriend && person.userNumber !== me && !isSpecialNumber(me, true);
}

/**
 * The server's own count, less what is still on its way there. The rows that it has counted may
 * have been erased since.
 */
export function limitsOf(standing: Standing, written: WrittenCounts | null): ChatLimits {
  if (!written || written.otherMessagesCount > 0) return NO_LIMITS;
  const { leftUntilAnswer } = standing.chat;
  const left = leftUntilAnswer
    ? Number(leftUntilAnswer) - written.waitingCount
    : firstAllowance(standing) - written.myMessagesCount;
  const isLimited = left !== Number.POSITIVE_INFINITY;
  const isRequest = standing.isInFriendsSpam;
  return {
    left,
    isMsgLimitExceeded: isRequest && left <= 0,
    isUnknown: !isRequest && isLimited,
    isUnknownLimitReached: !isRequest && left <= 0,
  };
}
