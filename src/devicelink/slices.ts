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
  const envelope = lengthOf(sliceMessage(tableName, ""));
  const limit = LARGEST_MESSAGE - envelope;
  const array: string[] = [];
  let size = 0;
  let start = 0;
  while (start < text.length) {
    let end = start;
    let cost = 0;
    while (end < text.length) {
      const codePoint = text.codePointAt(end) ?? 0;
      const more = costOf(codePoint);
      if (cost + more > limit && end > start) break;
      cost += more;
      end += codePoint > 0xffff ? 2 : 1;
    }
    array.push(sliceMessage(tableName, text.slice(start, end)));
    size += envelope + cost;
    start = end;
  }
  array.push(sliceMessage(tableName, END));
  return { size: (size + envelope + END.length) / KB, array };
}

/**
 * One message for each chat, with as many of its newest messages as fit. They are blobs, and made one by
 * one: a long history may be more than a page's own memory holds.
 */
export async function getChatsSendingSize<Chat extends { chatId: string }>(
  conversations: readonly Chat[],
  /** Gives the inside of a JSON list of at most `room` bytes, for good. */
  messagesOf: (chatId: string, room: number) => Promise<Uint8Array<ArrayBuffer>>,
  groupKeysOf: Readonly<Record<string, readonly object[]>>,
): Promise<{ size: number; conversationsData: Blob[] }> {
  const conversationsData: Blob[] = [];
  for (const conversation of conversations) {
    const { chatId } = conversation;
    const keys = groupKeysOf[chatId];
    const start = `{"type":"conversation_object","data":{"conversation":${JSON.stringify(conversation)},"messages":[`;
    const end = `]${keys ? `,"groupKeys":${JSON.stringify(keys)}` : ""}}}`;
    const room = LARGEST_MESSAGE - lengthOf(start) - lengthOf(end);
    const messages = await messagesOf(chatId, room);
    conversationsData.push(new Blob([start, messages, end]));
    // Given away to nobody, their memory is free at once.
    structuredClone(null, { transfer: [messages.buffer] });
  }
  return {
    size: conversationsData.reduce((sum, { size }) => sum + size, 0) / KB,
    conversationsData,
  };
}
