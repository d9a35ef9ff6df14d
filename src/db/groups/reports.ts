import * as z from "zod/mini";
import { recordFrom } from "@/wire/json";
import type { MessageKey } from "@/wire/records/message";
import { insertRow, readRows } from "../engine/execute";
import type { Row } from "../schema/catalogue";

export type DeliveryReport = Row<"messageDeliveryReports">;

const id = z.union([z.string(), z.number()]);
const reportContent = z.object({ created: id, userNumber: id, type: z.string() });

interface ReportEvent {
  chatId: string;
  created: string;
  /** `{created, userNumber, type}` or its JSON text. */
  content: unknown;
}

/** Adds one member's word on one group message; earlier reports stay. */
export async function addDeliveryStatus({ chatId, created, content }: ReportEvent): Promise<void> {
  const report = reportContent.parse(recordFrom(content));
  await insertRow("messageDeliveryReports", {
    chatId,
    messageId: report.created,
    userNumber: report.userNumber,
    status: report.type,
    dateAdded: created,
  });
}

/** Every member's latest report, the most recent first. */
export function getMessageDeliveryStatus({
  conversationId,
  created,
}: MessageKey): Promise<DeliveryReport[]> {
  return readRows(
    `SELECT * FROM messageDeliveryReports WHERE id IN (
       SELECT max(id) FROM messageDeliveryReports WHERE chatId = ? AND messageId = ? GROUP BY userNumber)
     ORDER BY id DESC`,
    [conversationId, created],
  );
}

/** The members who have received the message, whatever they reported afterwards. */
export function getUsersFromDeliveryReports({
  conversationId,
  created,
}: MessageKey): Promise<{ userNumber: string }[]> {
  return readRows(
    `SELECT DISTINCT userNumber FROM messageDeliveryReports
     WHERE chatId = ? AND messageId = ? AND status = 'pendingDownloads' ORDER BY userNumber`,
    [conversationId, created],
  );
}

/** A member's place in the group, which picks the colour of his name. */
export function getParticipantIndexByQuon(
  members: readonly string[],
  userNumber: string,
): number | undefined {
  const index = members.indexOf(userNumber);
  return index < 0 ? undefined : index;
}
