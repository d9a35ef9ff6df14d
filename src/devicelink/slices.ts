/** Cuts an account's tables and chats into messages that a link's channel can take. */
import { type Bytes, bytesToUtf8, concatBytes, utf8ToBytes } from "@/wire/bytes";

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

/**
 * The text of a table, bit by bit as it is written: cut into slices here, and joined again by the
 * receiver.
 */
export async function* tableText(
  tableName: LinkTable,
  lots: AsyncIterable<readonly object[]>,
): AsyncGenerator<string> {
  yield `{"type":"db_transfer","tableName":"${tableName}","data":[`;
  let separator = "";
  for await (const rows of lots) {
    if (rows.length === 0) continue;
    yield separator + JSON.stringify(rows).slice(1, -1);
    separator = ",";
  }
  yield "]}";
}

/** A table's messages, the end marker last, and their size in KB. A text comes in whole characters. */
export async function seperateDataChunks(
  text: AsyncIterable<string>,
  tableName: LinkTable,
): Promise<{ size: number; array: string[] }> {
  const envelope = lengthOf(sliceMessage(tableName, ""));
  const limit = LARGEST_MESSAGE - envelope;
  const array: string[] = [];
  let size = 0;
  function add(data: string, cost: number): void {
    array.push(sliceMessage(tableName, data));
    size += envelope + cost;
  }
  let open = "";
  let cost = 0;
  for await (const more of text) {
    open += more;
    let start = 0;
    cost = 0;
    for (let at = 0; at < open.length; ) {
      const codePoint = open.codePointAt(at) ?? 0;
      const next = costOf(codePoint);
      if (cost + next > limit && at > start) {
        add(open.slice(start, at), cost);
        start = at;
        cost = 0;
      }
      cost += next;
      at += codePoint > 0xffff ? 2 : 1;
    }
    open = open.slice(start);
  }
  if (open) add(open, cost);
  add(END, END.length);
  return { size: size / KB, array };
}

const { port1: nowhere, port2: farEnd } = new MessageChannel();
farEnd.close();

/**
 * A buffer that is handed over to nobody frees its memory at once, and not at some later
 * collection.
 */
const free = ({ buffer }: Bytes) => nowhere.postMessage(null, [buffer]);

/**
 * One message for each chat, with as many of its newest messages as fit. Each is only measured now, and
 * read again when it is its turn: a long history is more than a phone can hold, and a browser may put
 * what it is given to keep on the disk in the clear.
 */
export async function getChatsSendingSize<Chat extends { chatId: string }>(
  conversations: readonly Chat[],
  /** Gives the inside of a JSON list of at most `space` bytes, for good. */
  messagesOf: (chatId: string, space: number) => Promise<Bytes>,
  /** What else goes with a chat: for each name, the rows by chat. */
  others: Readonly<Record<string, Readonly<Record<string, readonly object[]>>>>,
): Promise<{ size: number; conversationsData: (() => Promise<string>)[] }> {
  async function read(conversation: Chat): Promise<Bytes> {
    const lists = Object.entries(others).flatMap(([name, rowsOf]) => {
      const rows = rowsOf[conversation.chatId];
      return rows ? `,"${name}":${JSON.stringify(rows)}` : [];
    });
    const start = utf8ToBytes(
      `{"type":"conversation_object","data":{"conversation":${JSON.stringify(conversation)},"messages":[`,
    );
    const end = utf8ToBytes(`]${lists.join("")}}}`);
    const space = LARGEST_MESSAGE - start.length - end.length;
    const messages = await messagesOf(conversation.chatId, space);
    const chat = concatBytes(start, messages, end);
    free(messages);
    return chat;
  }

  let size = 0;
  for (const conversation of conversations) {
    const chat = await read(conversation);
    size += chat.length;
    free(chat);
  }
  const conversationsData = conversations.map((conversation) => async () => {
    const chat = await read(conversation);
    const text = bytesToUtf8(chat);
    free(chat);
    return text;
  });
  return { size: size / KB, conversationsData };
}
