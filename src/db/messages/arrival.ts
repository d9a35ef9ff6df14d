/** What a new message changes: whether it counts as unread, moves its chat up, or starts a day. */
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";

export function movesChatUp(type: string): boolean {
  return !hasTrait(type, "still");
}

interface Circumstances {
  account: string;
  callNotMissed: boolean;
}

/** Whether a person who isn't looking has to be told of a new message, by a count or a dot. */
export function countsAsNews(
  { user, type, metaData }: Pick<MessageRecord, "user" | "type" | "metaData">,
  { account, callNotMissed }: Circumstances,
): boolean {
  // A line of who was let in bears his name, and names whoever did it.
  const isOwnDeed = hasTrait(type, "event") && metaData.sender === account;
  if (user === account || isOwnDeed) return false;
  const isAnsweredCall = type === EMsgTypes.acceptedCall && callNotMissed;
  return type === EMsgTypes.reaction || (hasTrait(type, "countsAsUnread") && !isAnsweredCall);
}

/** Whether a new message counts as read, and whether its chat gets a dot. */
export function arrivalFlags(
  message: Pick<MessageRecord, "user" | "type" | "metaData" | "conversationId">,
  { isInSight, ...circumstances }: Circumstances & { isInSight: boolean },
): Pick<MessageRecord, "renderTime" | "dotBadge"> {
  const { account } = circumstances;
  if (message.user === account) {
    const isNote = message.conversationId === createChatID(account, account);
    return { renderTime: true, dotBadge: isNote };
  }
  const isUnseen = !isInSight && countsAsNews(message, circumstances);
  const isReaction = message.type === EMsgTypes.reaction;
  return { renderTime: !isUnseen || isReaction, dotBadge: isUnseen && isReaction };
}

/** By the phone's own calendar. A chat's first message starts a day too. */
export function startsAnotherDay(time: string, previousTime: string | undefined): boolean {
  const dayOf = (moment: string) => new Date(Number(moment)).toDateString();
  return previousTime === undefined || dayOf(time) !== dayOf(previousTime);
}
