import { dbService } from "@/db";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";

export interface MessageRow {
  message: Partial<MessageRecord> & { pendingDownloads?: unknown };
  index?: number;
  highlightedMsgIndex?: { index: number } | null;
  isReplying?: unknown;
  isCheckBoxShow?: boolean;
  isSearchMessages?: boolean;
  searchText?: string;
  showArrow?: boolean;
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
