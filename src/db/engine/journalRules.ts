import { FLEETING } from "../schema/tables/messageIndexes";

export type JournalVerdict =
  | "not a write"
  | "not an update or delete"
  | "table not in backup"
  | "message not in backup"
  | "only device columns"
  | "no account in query"
  | "saved";

const CHANGE = /^\s*(?:UPDATE(?:\s+OR\s+\w+)?|DELETE\s+FROM)\s+(\w+)/i;
const VERB = /^\s*(?:UPDATE|DELETE)\b/i;
/** Up to the condition, or the end. */
const ASSIGNMENTS = /\bSET\b(.*?)(?:\bWHERE\b|$)/is;
const ASSIGNED = /(\w+)\s*=/g;
const ACCOUNT_COLUMNS = /ismessagefor|ischatfor|friendof|usernumber/i;

/**
 * Columns that tell how this phone draws, sends and fetches a message. Another phone finds them out anew. `isLastMessageSent`
 * isn't among them: it is set as a message leaves, which a backup that has it as unsent must hear of.
 */
const DEVICE_COLUMNS = new Set(
  `messageHeight messageWidth messageFont forceCalculateMessageHeightFlag mediaProgress
  isMediaDownloading isMediaDownloaded isMediaUploaded isMediaDecrypted isDownloadClicked
  isMediaUploadingFailed isMediaDownloadFailed isMediaDeliveryFailed thumbLocalUrl lastDelivered
  isMessageDelivered isMsgSent sentTime deliveredTime isBubbleMsgSeen isBubbleTimerFinished
  remainingDeliveredTo updatedCount badge updated count wrongPinCount wrongPinAttempt`
    .toLowerCase()
    .split(/\s+/),
);

function isOfDeviceAlone(sql: string): boolean {
  const [, assignments = ""] = ASSIGNMENTS.exec(sql) ?? [];
  const columns = [...assignments.matchAll(ASSIGNED)].map(([, column = ""]) => column);
  return columns.length > 0 && columns.every((name) => DEVICE_COLUMNS.has(name.toLowerCase()));
}

/** Whether a restored message would lack this change. Judged by the statement's text alone, since this runs often. */
export function shouldSaveThisChange(mode: string, sql: string): JournalVerdict {
  if (mode !== "WRITE") return "not a write";
  if (!VERB.test(sql)) return "not an update or delete";
  if (CHANGE.exec(sql)?.[1]?.toLowerCase() !== "messages") return "table not in backup";
  if (sql.includes(FLEETING)) return "message not in backup";
  if (/^\s*UPDATE/i.test(sql) && isOfDeviceAlone(sql)) return "only device columns";
  return ACCOUNT_COLUMNS.test(sql) ? "saved" : "no account in query";
}
