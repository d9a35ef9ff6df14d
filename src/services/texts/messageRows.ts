/*
 * Gives the shape of one message row; only `message` is required, and its own fields may be
 * missing.
 */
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
