import { partnerInChat } from "@/wire/chatId";
import { numberFrom, readGivenFields, textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import {
  type ConversationRecord,
  memberFlagsFrom,
  TOLD_OF_PAIRS,
} from "@/wire/records/conversation";

export interface ServerChat {
  chatId: string;
  /** The account itself in the note to self. */
  partner: string;
  /** Only what the entry gives. */
  fields: Partial<ConversationRecord>;
}

/** As a phone keeps it: null is how JSON says that there is no limit. */
export const leftFrom = (left: unknown) => String(left === null ? Infinity : numberFrom(left));

/** A one-to-one chat as `account` is to hold it; null for anything that isn't a chat of that account. */
export function readServerChat(entry: unknown, account: string): ServerChat | null {
  const given = recordFrom(entry);
  const chatId = textFrom(given.chatId);
  const partner = partnerInChat(chatId, account);
  if (!partner) return null;

  // Keys, pins, favourites and the like are each phone's own affair.
  const shared = readGivenFields(TOLD_OF_PAIRS, given);
  const { leftUntilAnswer: left } = given;
  const requests = memberFlagsFrom(given.isSpam);
  const fields = {
    ...shared,
    chatId,
    chatContainIDs: shared.creator === partner ? [partner, account] : [account, partner],
    isSpam: requests[account] === true,
    isInFriendsSpam: requests[partner] === true,
    // The server says this only when asked about this one chat.
    ...(left !== undefined && { leftUntilAnswer: leftFrom(left) }),
  };
  return { chatId, partner, fields };
}
