import { describe, expect, test } from "vitest";
import { utf8ToBytes } from "@/wire/bytes";
import { getChatsSendingSize, LARGEST_MESSAGE, seperateDataChunks, tableText } from "./slices";

const bytesOf = (text: string) => utf8ToBytes(text).length;
const slicesIn = (messages: string[]): string[] =>
  messages.slice(0, -1).map((message) => JSON.parse(message).data);

/** What fits beside the envelope of a slice of "user". */
const ROOM = 229_325;

describe("a table", () => {
  test.each([
    ["plain letters", "a", 1],
    ["quotation marks", '"', 2],
    ["control characters", "\u0001", 6],
    ["line breaks", "\n", 2],
    ["accents", "é", 2],
    ["euro signs", "€", 3],
    ["emoji", "🦆", 4],
  ])("of %s is cut where a message is full, and never within a character", (_, sign, cost) => {
    const text = sign.repeat(Math.floor(ROOM / cost));
    const one = seperateDataChunks(text, "user").array;
    expect(slicesIn(one)).toEqual([text]);
    const two = seperateDataChunks(text + sign, "user").array;
    expect(slicesIn(two)).toEqual([text, sign]);
    expect(two.at(-1)).toBe('{"tableName":"user","type":"db_transfer","data":"[END]"}');
    for (const message of two) expect(bytesOf(message)).toBeLessThanOrEqual(LARGEST_MESSAGE);
  });

  test("without rows still says so", () => {
    const { array } = seperateDataChunks(tableText("friends", []), "friends");
    expect(slicesIn(array)).toEqual(['{"type":"db_transfer","tableName":"friends","data":[]}']);
  });
});

test("a chat travels with the newest messages that fit, oldest first, and with its keys", () => {
  const conversation = { chatId: "group" };
  const messages = Array.from({ length: 9 }, (_, id) => ({ id, content: "🦆".repeat(10_000) }));
  const groupKeys = [{ secretKey: "key" }];
  const { size, conversationsData } = getChatsSendingSize(
    [conversation, { chatId: "empty" }],
    { group: messages },
    { group: groupKeys },
  );
  const [full = "", empty = ""] = conversationsData;
  expect(JSON.parse(full)).toEqual({
    type: "conversation_object",
    data: { conversation, messages: messages.slice(4), groupKeys },
  });
  expect(JSON.parse(empty).data).toEqual({ conversation: { chatId: "empty" }, messages: [] });
  expect(bytesOf(full)).toBeLessThanOrEqual(LARGEST_MESSAGE);
  expect(size * 1024).toBe(bytesOf(full) + bytesOf(empty));
});
