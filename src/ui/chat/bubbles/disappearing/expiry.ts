import { isOneToOne } from "@/wire/chatId";
import { EMsgSendTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { isNoteToSelf } from "../../message/states";

const UNITS = [
  ["d", 86_400],
  ["h", 3600],
  ["m", 60],
] as const;

export function isDisappearing({ messageType }: Pick<MessageRecord, "messageType">): boolean {
  return messageType === EMsgSendTypes.bubble;
}

/** The last moment of a disappearing message, in server time; null while no clock runs. */
export function deadlineOf(message: MessageRecord): number | null {
  const start = Number.parseInt(message.bubbleMessageAddedTime, 10);
  if (!isDisappearing(message) || message.isMsgDeleted || Number.isNaN(start)) return null;
  return message.duration > 0 ? start + message.duration * 1000 : null;
}

export function hasExpired(message: MessageRecord, now: number): boolean {
  if (isDisappearing(message) && message.isBubbleTimerFinished) return true;
  return (deadlineOf(message) ?? now) < now;
}

/**
 * The clock of an own message starts with the reader's report instead, or as he is blocked, unless it has no reader but
 * its author.
 */
export function waitsToBeSeen(message: MessageRecord): boolean {
  const isForMe = !message.isMine || isNoteToSelf(message);
  return isDisappearing(message) && isForMe && message.bubbleMessageAddedTime === "";
}

function showsTimer(message: MessageRecord): boolean {
  const hasStarted = message.bubbleMessageAddedTime !== "";
  if (!isOneToOne(message.conversationId) || message.isMine) return hasStarted;
  const needsNoFile = !hasTrait(message.type, "uploaded");
  return needsNoFile || message.isMediaDownloaded || (message.isBubbleMsgSeen && hasStarted);
}

/** "row" puts the countdown right of the bubble, "row-reverse" left of it. */
export function getMessageTimerSide(message: MessageRecord) {
  if (!isDisappearing(message)) return { showTimer: false, timerSide: "row" } as const;
  if (message.isBubbleTimerFinished) return { showTimer: false, timerSide: "row-reverse" } as const;
  const timerSide = message.isMine ? "row-reverse" : "row";
  return { showTimer: showsTimer(message), timerSide } as const;
}

/** The largest unit only: "4m". */
export function countdownLabel(seconds: number): string {
  const [letter, length] = UNITS.find(([, unit]) => seconds >= unit) ?? ["s", 1];
  return `${Math.floor(Math.max(0, seconds) / length)}${letter}`;
}
