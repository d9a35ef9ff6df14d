/** What a new message changes: whether it counts as unread, moves its chat up, or starts a day. */
import { createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";

function canBeUnread(type: string): boolean {
  return hasTrait(type, "countsAsUnread");
}

export function movesChatUp(type: string): boolean {
  return !hasTrait(type, "still");
}

interface Circumstances {
  account: string;
  isChatOpen: boolean;
  callNotMissed: boolean;
}

/** Whether a new message counts as read, and whether its chat gets a dot. */
export function arrivalFlags(
  { user, type, conversationId }: Pick<MessageRecord, "user" | "type" | "conversationId">,
  { account, isChatOpen, callNotMissed }: Circumstances,
): Pick<MessageRecord, "renderTime" | "dotBadge"> {
  if (user === account) {
    return { renderTime: true, dotBadge: conversationId === createChatID(account, account) };
  }
  if (isChatOpen) return { renderTime: true, dotBadge: false };
  const isAnsweredCall = type === EMsgTypes.acceptedCall && callNotMissed;
  return {
    renderTime: isAnsweredCall || !canBeUnread(type),
    dotBadge: type === EMsgTypes.reaction,
  };
}

/** By the phone's own calendar. A chat's first message starts a day too. */
export function startsAnotherDay(time: string, previousTime: string | undefined): boolean {
  const dayOf = (moment: string) => new Date(Number(moment)).toDateString();
  return previousTime === undefined || dayOf(time) !== dayOf(previousTime);
}
