/** How much may be written to somebody who hasn't answered. The server enforces the same. */
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { ECALLSTATES, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import type { PersonPeer } from "../session/peer";

export const UNKNOWN_CONTACT_LIMIT = 3;

export interface ChatLimits {
  /** Messages that went into the partner's requests; 0 while the chat isn't among them. */
  sentSpamCount: number;
  /** No more may go there until the partner accepts. */
  isMsgLimitExceeded: boolean;
  /** The partner takes messages from everyone, but has neither added me nor written. */
  isUnknown: boolean;
  sentUnknownCount: number;
  isUnknownLimitReached: boolean;
}

export const NO_LIMITS: ChatLimits = {
  sentSpamCount: 0,
  isMsgLimitExceeded: false,
  isUnknown: false,
  sentUnknownCount: 0,
  isUnknownLimitReached: false,
};

function countsIntoRequest({ type }: Pick<MessageRecord, "type">): boolean {
  return type !== EMsgTypes.acceptedCall && !hasTrait(type, "capture");
}

interface Standing {
  me: string;
  peer: PersonPeer;
  chat: { creator: string };
  isInFriendsSpam: boolean;
  messages: readonly Pick<MessageRecord, "type">[];
}

export interface WrittenCounts {
  myMessagesCount: number;
  otherMessagesCount: number;
}

/** Only then do the written messages have to be counted. */
export function isStrangerToPartner({ me, peer }: Standing): boolean {
  const takesEveryone = peer.person.allowMessages === ECALLSTATES.ALLOW_EVERYONE;
  const isExempt = peer.person.userNumber === me || isSpecialNumber(me, true);
  return takesEveryone && !peer.person.imHisFriend && !isExempt;
}

export function limitsOf(standing: Standing, written: WrittenCounts | null): ChatLimits {
  const { me, peer, chat, messages } = standing;
  const isRequest = standing.isInFriendsSpam && peer.person.userNumber !== me;
  const sentSpamCount = isRequest ? messages.filter(countsIntoRequest).length : 0;
  const isUnknown = written?.otherMessagesCount === 0;
  const sentUnknownCount = isUnknown ? written.myMessagesCount : 0;
  return {
    sentSpamCount,
    isMsgLimitExceeded: chat.creator === me && sentSpamCount >= globalState.sendMsgLimit,
    isUnknown,
    sentUnknownCount,
    isUnknownLimitReached: sentUnknownCount >= UNKNOWN_CONTACT_LIMIT,
  };
}

/** How many more messages may follow before one of these is reached. Infinite where none holds. */
export function roomWithin(
  { sentSpamCount, isUnknown, sentUnknownCount }: ChatLimits,
  { me, peer, chat, isInFriendsSpam }: Omit<Standing, "messages">,
): number {
  if (chat.creator !== me || peer.person.userNumber === me) return Number.POSITIVE_INFINITY;
  return Math.min(
    isInFriendsSpam ? globalState.sendMsgLimit - sentSpamCount : Number.POSITIVE_INFINITY,
    isUnknown ? UNKNOWN_CONTACT_LIMIT - sentUnknownCount : Number.POSITIVE_INFINITY,
  );
}
