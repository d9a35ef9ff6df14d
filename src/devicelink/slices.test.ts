/*
 * Checks how tables and chats are cut into messages: each stays within LARGEST_MESSAGE in UTF-8
 * bytes, the pieces join to the same text, and the reported size matches what is sent.
 */
import { describe, expect, test } from "vitest";
import { utf8ToBytes } from "@/wire/bytes";
import { getChatsSendingSize, LARGEST_MESSAGE, seperateDataChunks, tableText } from "./slices";

const bytesOf = (text: string) => utf8ToBytes(text).length;
/**
 * The last message is the end marker and holds no part of the table.
 */
const slicesIn = (messages: string[]): string[] =>
  messages.slice(0, -1).map((message) => JSON.parse(message).data);

/** The text as a phone writes its tables: bit by bit. */
async function* inPieces(text: string): AsyncGenerator<string> {
  // Half is an even number, so a text of emoji, two code units each, is split between characters,
  // as seperateDataChunks requires.
  const half = 2 * Math.floor(text.length / 4);
  yield text.slice(0, half);
  yield text.slice(half);
}
async function* inLots(...lots: object[][]): AsyncGenerator<object[]> {
  yield* lots;
}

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
  ])(
    "of %s is cut where a message is full, and never within a character",
    async (_, sign, cost) => {
      // The fullest text that fits in one slice. Euro signs take 3 bytes, so 76,441 of them use
      // 229,323 of the 229,325 bytes, and one more must open a second slice.
      const text = sign.repeat(Math.floor(ROOM / cost));
      const cut = async (given: string) =>
        (await seperateDataChunks(inPieces(given), "user")).array;
      const one = await cut(text);
      expect(slicesIn(one)).toEqual([text]);
      const two = await cut(text + sign);
      expect(slicesIn(two)).toEqual([text, sign]);
      expect(two.at(-1)).toBe('{"tableName":"user","type":"db_transfer","data":"[END]"}');
      for (const message of two) expect(bytesOf(message)).toBeLessThanOrEqual(LARGEST_MESSAGE);
    },
  );

  test.each([
    ["without rows", [[]], []],
    ["in lots", [[], [{ id: 1 }, { id: 2 }], [], [{ id: 3 }]], [{ id: 1 }, { id: 2 }, { id: 3 }]],
  ])("%s is one list", async (_, lots, data) => {
    // Empty lots at the start and in the middle must not leave a stray comma in the list.
    const { array, size } = await seperateDataChunks(
      tableText("friends", inLots(...lots)),
      "friends",
    );
    expect(slicesIn(array)).toEqual([
      JSON.stringify({ type: "db_transfer", tableName: "friends", data }),
    ]);
    expect(size * 1024).toBe(bytesOf(array.join("")));
  });
});

test("a chat travels with its keys, and leaves its messages the rest of the room", async () => {
  const conversation = { chatId: "group" };
  // The accent takes two bytes, so room that was counted in characters would come out one byte too
  // large.
  const groupKeys = [{ secretKey: "kéy" }];
  // The 14 bytes are {"content":""}, so this message fills the room it is given to the last byte.
  const messagesOf = async (chatId: string, room: number) =>
    utf8ToBytes(chatId === "group" ? JSON.stringify({ content: "a".repeat(room - 14) }) : "");
  const { size, conversationsData } = await getChatsSendingSize(
    [conversation, { chatId: "empty" }],
    messagesOf,
    { groupKeys: { group: groupKeys } },
  );
  const [full = "", empty = ""] = await Promise.all(conversationsData.map((read) => read()));
  expect(JSON.parse(full)).toMatchObject({
    type: "conversation_object",
    data: { conversation, messages: [{ content: expect.any(String) }], groupKeys },
  });
  // A chat without rows in groupKeys gets no such property at all, not an empty list.
  expect(JSON.parse(empty).data).toEqual({ conversation: { chatId: "empty" }, messages: [] });
  expect(bytesOf(full)).toBe(LARGEST_MESSAGE);
  expect(size * 1024).toBe(bytesOf(full) + bytesOf(empty));
});
