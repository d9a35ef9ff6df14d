import { utf8ToBytes } from "@/wire/bytes";

/** What a channel takes as one message everywhere. */
export const LARGEST_MESSAGE = 224 * 1024;
const KB = 1024;

export const END = "[END]";

export const TABLES = [
  "user",
  "conversations",
  "messages",
  "settings",
  "friends",
  "userDevices",
  "groupKeys",
] as const;
export type LinkTable = (typeof TABLES)[number];

const lengthOf = (text: string) => utf8ToBytes(text).length;

/** The bytes that a code point takes inside a JSON string. */
function costOf(codePoint: number): number {
  if (codePoint < 32) return [8, 9, 10, 12, 13].includes(codePoint) ? 2 : 6;
  if (codePoint === 34 || codePoint === 92) return 2;
  if (codePoint < 0x80) return 1;
  if (codePoint < 0x800) return 2;
  return codePoint < 0x1_0000 ? 3 : 4;
}

const sliceMessage = (tableName: LinkTable, data: string) =>
  JSON.stringify({ tableName, type: "db_transfer", data });

/** What is cut into slices, and what the receiver joins them to. */
export const tableText = (tableName: LinkTable, data: readonly object[]) =>
  JSON.stringify({ type: "db_transfer", tableName, data });

/** A table's messages, the end marker last, and their size in KB. */
export function seperateDataChunks(
  text: string,
  tableName: LinkTable,
): { size: number; array: string[] } {
  const limit = LARGEST_MESSAGE - lengthOf(sliceMessage(tableName, ""));
  const array: string[] = [];
  let start = 0;
  while (start < text.length) {
    let end = start;
    let cost = 0;
    while (end < text.length) {
      const codePoint = text.codePointAt(end) ?? 0;
      cost += costOf(codePoint);
      if (cost > limit && end > start) break;
      end += codePoint > 0xffff ? 2 : 1;
    }
    array.push(sliceMessage(tableName, text.slice(start, end)));
    start = end;
  }
  array.push(sliceMessage(tableName, END));
  return { size: array.reduce((sum, message) => sum + lengthOf(message), 0) / KB, array };
}

/** One message for each chat, with as many of its newest messages as fit, oldest first. */
export function getChatsSendingSize<Chat extends { chatId: string | null }>(
  conversations: readonly Chat[],
  messagesOf: Readonly<Record<string, readonly object[]>>,
  groupKeysOf: Readonly<Record<string, readonly object[]>>,
): { size: number; conversationsData: string[] } {
  let size = 0;
  const conversationsData = conversations.map((conversation) => {
    const chatId = conversation.chatId ?? "";
    const keys = groupKeysOf[chatId];
    const start = `{"type":"conversation_object","data":{"conversation":${JSON.stringify(conversation)},"messages":[`;
    const end = `]${keys ? `,"groupKeys":${JSON.stringify(keys)}` : ""}}}`;
    let room = LARGEST_MESSAGE - lengthOf(start) - lengthOf(end);
    const taken: string[] = [];
    for (const message of (messagesOf[chatId] ?? []).toReversed()) {
      const text = JSON.stringify(message);
      // With the comma before it.
      room -= lengthOf(text) + 1;
      if (room < 0) break;
      taken.push(text);
    }
    const text = start + taken.reverse().join(",") + end;
    size += lengthOf(text) / KB;
    return text;
  });
  return { size, conversationsData };
}
