import * as z from "zod/mini";
import { recordFrom } from "@/wire/json";
import type { MessageKey } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { insertRow, readRows, write } from "../engine/execute";
import { insertSelecting } from "../engine/statements";
import type { Row } from "../schema/catalogue";

export type DeliveryReport = Row<"messageDeliveryReports">;

const SENT = "sent";
/** The status on the author's other devices, which learn only who hasn't got the message yet. */
const AWAITED = "remainingDeliveredTo";
/** Nothing is left for the member to fetch. */
export const RECEIVED = "pendingDownloads";

const id = z.union([z.string(), z.number()]);
const reportContent = z.object({
  created: z.union([id, z.array(id)]),
  userNumber: id,
  type: z.string(),
});

interface ReportEvent {
  chatId: string;
  created: string;
  /** `{created, userNumber, type}` or its JSON text. `created` may name several messages. */
  content: unknown;
}

/**
 * Adds one member's word on one group message or several; earlier reports stay. Who comes late to a message that has
 * been erased here leaves no trace of it.
 */
export async function addDeliveryStatus({ chatId, created, content }: ReportEvent): Promise<void> {
  const report = reportContent.parse(recordFrom(content));
  const reported = [report.created].flat().map(String);
  await write(
    `${insertSelecting("messageDeliveryReports", {
      chatId: "?",
      messageId: "value",
      userNumber: "?",
      status: "?",
      dateAdded: "?",
    })} FROM json_each(?) WHERE NOT EXISTS (SELECT 1 FROM erasedMessages
      WHERE erasedFor = ? AND erasedMessages.chatId IN (?, '') AND erasedMessages.messageId = value)`,
    [
      ...[chatId, String(report.userNumber), report.type, created, JSON.stringify(reported)],
      ...[currentAccount(), chatId],
    ],
  );
}

/** Notes to whom the server has passed an own message: one row, however many they are. */
export async function addSentReport(
  { conversationId: chatId, created }: MessageKey,
  members: readonly string[],
): Promise<void> {
  const userNumber = JSON.stringify(members);
  const report = { chatId, messageId: created, userNumber, status: SENT, dateAdded: created };
  await insertRow("messageDeliveryReports", report);
}

/** Notes who was still to get these own messages as their copies came here, a row for each message. */
export async function addAwaitedReports(
  chatId: string,
  messages: readonly { created: string; members: readonly string[] }[],
): Promise<void> {
  if (messages.length === 0) return;
  await write(
    `${insertSelecting("messageDeliveryReports", {
      chatId: "?",
      messageId: "value ->> 'created'",
      userNumber: "value ->> 'members'",
      status: "?",
      dateAdded: "value ->> 'created'",
    })} FROM json_each(?)`,
    [chatId, AWAITED, JSON.stringify(messages)],
  );
}

/** A row for each member that a stored report names. */
const REPORTED = `messageDeliveryReports r CROSS JOIN
  json_each(iif(r.userNumber LIKE '[%', r.userNumber, json_array(r.userNumber))) AS member`;
const REPORTS = `(SELECT r.id, r.chatId, r.messageId, member.value AS userNumber, r.status, r.dateAdded
  FROM ${REPORTED} WHERE r.chatId = ? AND r.messageId = ?)`;

/** Every member's latest report, the most recent first. */
export function getMessageDeliveryStatus({
  conversationId,
  created,
}: MessageKey): Promise<DeliveryReport[]> {
  return readRows(
    `SELECT max(id) AS id, chatId, messageId, userNumber, status, dateAdded FROM ${REPORTS}
     GROUP BY userNumber ORDER BY id DESC, userNumber`,
    [conversationId, created],
  );
}

export async function membersWith(
  status: string,
  { conversationId, created }: MessageKey,
): Promise<{ userNumber: string }[]> {
  return readRows(
    `SELECT DISTINCT userNumber FROM ${REPORTS} WHERE status = ? ORDER BY userNumber`,
    [conversationId, created, status],
  );
}

/** To whom the server has passed the message. Empty when another device sent it. */
export async function getRecipientsOf(key: MessageKey): Promise<string[]> {
  return (await membersWith(SENT, key)).map(({ userNumber }) => userNumber);
}

/** Those whom the server has passed a message, and who haven't reported it. */
const MISSING = `FROM ${REPORTED} WHERE r.status = '${SENT}' AND NOT EXISTS (
  SELECT 1 FROM messageDeliveryReports AS report WHERE report.chatId = r.chatId
    AND report.messageId = r.messageId AND report.userNumber = member.value AND report.status = '${RECEIVED}')`;
/** Of a row of `messages`: whether `getMissingRecipients` finds anybody. */
export const HAS_MISSING_RECIPIENTS = `EXISTS (
  SELECT 1 ${MISSING} AND r.chatId = conversationId AND r.messageId = created)`;

export async function getMissingRecipients(key: MessageKey): Promise<string[]> {
  const rows = await readRows<{ userNumber: string }>(
    `SELECT DISTINCT member.value AS userNumber ${MISSING} AND r.chatId = ? AND r.messageId = ?`,
    [key.conversationId, key.created],
  );
  return rows.map(({ userNumber }) => userNumber);
}

/** Without a note of who was sent the message, all present members are awaited. */
const IS_AWAITED = `instr(coalesce((SELECT sent.userNumber FROM messageDeliveryReports AS sent
    WHERE sent.chatId = conversationId AND sent.messageId = created
      AND sent.status IN ('${SENT}', '${AWAITED}')),
  json_quote(member.value)), json_quote(member.value)) > 0`;
const HAS_IT = `EXISTS (SELECT 1 FROM messageDeliveryReports AS report
  WHERE report.chatId = conversationId AND report.messageId = created
    AND report.userNumber = member.value AND report.status = '${RECEIVED}')`;

/** Own messages that some members have and that aren't marked, since others hadn't got them yet. */
export async function getPartlyDelivered(chatId: string, account: string): Promise<string[]> {
  const rows = await readRows<{ created: string }>(
    `SELECT created FROM messages WHERE isMessageFor = ? AND conversationId = ? AND user = ?
       AND deliveredTime IS NULL AND EXISTS (SELECT 1 FROM messageDeliveryReports
         WHERE chatId = conversationId AND messageId = created AND status = '${RECEIVED}')`,
    [account, chatId, account],
  );
  return rows.map(({ created }) => created);
}

/**
 * Marks these own messages as delivered where everybody who was sent them, and is still `present`,
 * has them, the last of them since `at`.
 */
export async function markDeliveredToAll(
  chatId: string,
  createds: readonly string[],
  { present, at, account }: { present: readonly string[]; at: number; account: string },
): Promise<void> {
  if (present.length === 0) return;
  await write(
    `UPDATE messages SET deliveredTime = ? WHERE isMessageFor = ? AND conversationId = ?
       AND created IN (SELECT value FROM json_each(?)) AND user = ? AND deliveredTime IS NULL
       AND NOT EXISTS (SELECT 1 FROM json_each(?) AS member WHERE ${IS_AWAITED} AND NOT ${HAS_IT})`,
    [at, ...[account, chatId, JSON.stringify(createds), account, JSON.stringify(present)]],
  );
}
