/** Nothing in the app calls these. They are part of what this room offers. */

import dayjs from "dayjs";
import { agoText, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import type { MessageRow } from "./messageRows";
import { local, type Time, TWELVE_HOURS, WEEKDAYS } from "./timeLabels";

/** Milliseconds of an ISO 8601 time in UTC, with or without its "Z". */
function parseUtc(dateTime: string): number {
  return Date.parse(dateTime.endsWith("Z") ? dateTime : `${dateTime}Z`);
}

const DRAWN_FIELDS = [
  "isBubbleMsgSeen",
  "edited",
  "isMsgDeleted",
  "isMessageDelivered",
  "bubbleMessageAddedTime",
  "content",
  "isMsgSent",
  "mediaProgress",
  "isRepliedMessageDeleted",
  "isMediaDeliveryFailed",
  "pendingDownloads",
  "remainingDeliveredTo",
  "isMediaAvailable",
  "isRepliedMessageEdited",
  "isDecryptionFailed",
  "lastDelivered",
  "deliveredTime",
  "created",
  "isMediaUploaded",
] as const;

/** Decoded anew at every read, so they are compared by what they hold. */
const DRAWN_RECORDS = ["metaData", "reactions"] as const;

const ROW_PROPERTIES = ["isReplying", "isCheckBoxShow", "isSearchMessages", "searchText"] as const;

const isSame = (one: unknown, other: unknown) => (one ?? null) === (other ?? null);

const holdsSame = (one: unknown, other: unknown) =>
  one === other || JSON.stringify(one ?? {}) === JSON.stringify(other ?? {});

/** True when the bubble need not be drawn again. */
export function areMessageEqual(previous: MessageRow, next: MessageRow): boolean {
  const isHighlighted =
    previous.index !== undefined && previous.index === next.highlightedMsgIndex?.index;
  return (
    !isHighlighted &&
    Boolean(previous.showArrow) === Boolean(next.showArrow) &&
    ROW_PROPERTIES.every((name) => isSame(previous[name], next[name])) &&
    DRAWN_FIELDS.every((name) => isSame(previous.message[name], next.message[name])) &&
    DRAWN_RECORDS.every((name) => holdsSame(previous.message[name], next.message[name]))
  );
}

/** Whether a new message continues its author's run, and so needs no name above it. */
export function isSameUserMessageAbove(
  message: Pick<MessageRecord, "conversationId" | "user">,
): boolean {
  const above = dbService.getLastMessageForChatInPreferences(message.conversationId);
  return above !== null && above.user === message.user && !hasTrait(above.type, "endsRun");
}

const SECONDS_IN = [
  ["year", 31_536_000],
  ["month", 2_592_000],
  ["day", 86_400],
  ["hour", 3600],
  ["minute", 60],
] as const;

export function getTimeAgo(dateTime: string): string {
  const then = parseUtc(dateTime);
  if (Number.isNaN(then)) return "";
  const seconds = (Date.now() - then) / 1000;
  for (const [unit, length] of SECONDS_IN) {
    const count = Math.floor(seconds / length);
    if (count >= 1) return agoText(count, unit);
  }
  return translateText("JUST_NOW");
}

export function getRelativeTime(time: Time | null | undefined): string {
  if (!time) return "";
  const moment = local(time);
  const days = Math.trunc(dayjs().diff(moment, "hour") / 24);
  if (days < 1) return moment.format(TWELVE_HOURS);
  if (days === 1) return translateText("YESTERDAY");
  return days < WEEKDAYS.length ? agoText(days, "day") : moment.format("MMM D, YYYY");
}
