/** When the clock of a received disappearing message starts. */
import { mediaStateOf } from "@/messaging/media";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait, type TypeWith } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { isDisappearing, waitsToBeSeen } from "./expiry";

interface ClockRule {
  /** `shown`: its bubble is seen with the file there. `opened`: its bubble calls `startClock`. */
  starts: "shown" | "opened";
  /** A group's message brings its author's start time, which this reader's own may replace. */
  inGroup: "keeps" | "restarts";
}

const WORDS: ClockRule = { starts: "shown", inGroup: "keeps" };
const VIEW_ONCE: ClockRule = { starts: "opened", inGroup: "keeps" };

const FILES: Record<TypeWith<"uploaded">, ClockRule> = {
  [EMsgTypes.image]: { starts: "shown", inGroup: "keeps" },
  [EMsgTypes.multiImages]: { starts: "shown", inGroup: "restarts" },
  [EMsgTypes.vemmoMediaFile]: { starts: "shown", inGroup: "restarts" },
  [EMsgTypes.video]: { starts: "opened", inGroup: "keeps" },
  [EMsgTypes.voice]: { starts: "opened", inGroup: "restarts" },
  [EMsgTypes.file]: { starts: "opened", inGroup: "restarts" },
};

function ruleOf({ type, metaData, isMine }: MessageRecord): ClockRule {
  if (!hasTrait(type, "uploaded")) return WORDS;
  return metaData.viewOnce && !isMine ? VIEW_ONCE : FILES[type];
}

export function startsWhenShown(message: MessageRecord): boolean {
  const isHere = !hasTrait(message.type, "uploaded") || mediaStateOf(message) === "ready";
  return isHere && ruleOf(message).starts === "shown";
}

/** Whether seeing or opening the message would still start its clock. */
export function isClockWaiting(message: MessageRecord): boolean {
  const { isMine, isBubbleMsgSeen, conversationId } = message;
  if (waitsToBeSeen(message)) return true;
  if (!isDisappearing(message) || isMine || isBubbleMsgSeen) return false;
  return !isOneToOne(conversationId) && ruleOf(message).inGroup === "restarts";
}
