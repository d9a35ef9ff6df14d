/** The shapes of the store's state. */
import { enumeration, type ValueOf } from "@/wire/enumeration";
import type { CallLogRecord } from "@/wire/records/callLog";
import type { ConversationRecord } from "@/wire/records/conversation";

export const ECallLogsType = enumeration("ALL_CALLS", "MISSED_CALLS");
export type ECallLogsType = ValueOf<typeof ECallLogsType>;

export interface CallLogsState {
  callLogs: readonly CallLogRecord[];
  /** "Request" is the contacts screen's tab of pending requests. */
  selectedTab: ECallLogsType | "Request";
  filteredCallLogs: readonly CallLogRecord[];
  searchStatus: boolean;
}

/** The batch of messages that waited on the server. */
export interface BatchState {
  isProcessed: boolean;
  /** The chats whose messages are still being worked through. */
  processedIds: readonly string[];
}

export interface ConversationSelection {
  isSelection: boolean;
  /** By chat id. */
  selectionArray: Readonly<Record<string, ConversationRecord>>;
  isSelectAll: boolean;
}

export interface ToastRecord {
  toastId: string;
  toastMessage: string;
  /** The position of the word that is shown in bold. */
  boldIndex?: number;
  hideIcon?: boolean;
  /** Called when the person has closed the notice. A change of account takes it off the screen without this call. */
  onClose?: () => void;
}

export interface Tutorial {
  readonly category: string;
  readonly url: string;
  readonly title: string;
  readonly description: string;
}
