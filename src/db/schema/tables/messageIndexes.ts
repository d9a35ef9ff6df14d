import type { Index } from "../table";

// The engine uses a partial index only for statements that repeat its condition word for word.
export const UNSENT = "isMine = 1 AND isMsgSent IS NOT 1";
export const AWAITING_REPORT = "isMine = 1 AND isLastMessageDelivered IS NOT 0";
export const NO_TEXT = "type <> 'text'";
export const TOMBSTONE = "isDeleted = 1 AND isMsgDeleted = 1";
export const REPLY = "(instr(metaData, 'replyingTo') OR instr(imageMetaData, 'replyingTo'))";
export const DISAPPEARING = "messageType = 'bubble'";
/** No backup holds these messages. A statement that repeats the condition stays out of the change journal too. */
export const FLEETING = `(${DISAPPEARING} OR isViewOnce = 1)`;
export const NOT_DOWNLOADED = `isMine = 0 AND isMediaDownloaded IS NOT 1 AND ${NO_TEXT}`;
/** Of the notes on changes, those on settings. */
export const CHOICE = "messageId LIKE 'setting %'";
/** Of a chat that isn't here, the protections that wait for it, each with the name under which it does. */
export const WAITING = { voiceFilter: "voice", isSavingForbidden: "saving" } as const;
export const IS_WAITING = `messageId IN ('${Object.values(WAITING).join("', '")}')`;
export const DOWNLOAD_INTERRUPTED = "mediaProgress NOT IN (0, 100)";

const IN_CHAT = "isMessageFor, conversationId";

/** An ordinary received message enters only the first three and `unread`. */
export const messageIndexes = {
  byKey: { on: `${IN_CHAT}, created, ifnull(user, '')`, unique: true },
  // The last two columns let a page be chosen without reading a single row.
  byTime: { on: `${IN_CHAT}, time, type, showLogInChat` },
  byType: { on: "isMessageFor, type, conversationId" },
  // Sums a chat's calls and notices up without reading them, which lie all over the file.
  events: { on: `${IN_CHAT}, type, created, time, showLogInChat`, where: NO_TEXT },
  unread: { on: `${IN_CHAT}, renderTime, time`, where: "renderTime = 0" },
  dotted: { on: `${IN_CHAT}, dotBadge`, where: "dotBadge = 1" },
  unsent: { on: IN_CHAT, where: UNSENT },
  awaitingReport: { on: IN_CHAT, where: AWAITING_REPORT },
  tombstones: { on: IN_CHAT, where: TOMBSTONE },
  replies: { on: IN_CHAT, where: REPLY },
  disappearing: { on: IN_CHAT, where: DISAPPEARING },
  interrupted: { on: "isMessageFor", where: DOWNLOAD_INTERRUPTED },
  notDownloaded: { on: "isMessageFor, type", where: NOT_DOWNLOADED },
  downloading: { on: "type", where: "isMediaDownloading = 1" },
  undecrypted: { on: "isMessageFor", where: "isDecryptionFailed = 1" },
} satisfies Record<string, Index>;
