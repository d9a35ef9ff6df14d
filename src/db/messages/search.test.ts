/*
 * Runs the text search on real rows, because its matching is done by SQL expressions that differ
 * for ASCII and other texts. A fixed set of messages in several scripts is stored before each
 * test; the tests then compare the numbers found within a chat, or the counts by chat.
 */
import { withFreshDatabase } from "@testing/database";
import { CHAT, moments, OTHER_CHAT, received, store } from "@testing/messages";
import { beforeEach, expect, test } from "vitest";
import { countTextMatches, findMatches, findTextMatches } from "./search";

withFreshDatabase();

beforeEach(() =>
  store(
    received(1, { content: "ÉCLAIRS at the Straße" }),
    received(2, { content: "éclairs? [yes] 100%" }),
    received(3, { type: "image", content: { path: "a.jpg", text: "éclairs" } }),
    received(4, { content: "Éclairs, ПРИВЕТ", conversationId: OTHER_CHAT }),
    received(5, { content: "Ines e\nJoao" }),
    received(6, { content: "Inês e\nJoão, Łódź" }),
    received(7, { content: "Inês e João".normalize("NFD") }),
    received(8, { content: "شكرًا يا أحمد، الساعة ١٨" }),
    received(9, { content: "می\u200Cروم ۱۸:۳۰، I don’t" }),
    received(13, { content: "ल\u095Cका, হ\u09DF" }),
    received(14, { content: "ल\u0921\u093Cका, হ\u09AF\u09BC" }),
    received(16, { content: "Hauptstrasse 1, c/o Sacre Coeur, Aeroe" }),
    received(17, { content: "HAUPTSTRAẞE 1, c/o Sacré Cœur, Ærø" }),
    received(18, { content: "Große Fu\u0308ße" }),
    received(15, { content: "sealed éclairs", isDecryptionFailed: true }),
  ),
);

// 15 is missing under "éclairs" because no key has opened it, 3 because its words are a caption,
// and 4 because it is in the other chat. "?", "*" and "[yes]" would be wildcards in GLOB and have
// to match as plain characters.
test.each([
  ["éclairs", [2, 1]],
  [" eclairs  at ", [1]],
  ["ines e joao", [7, 6, 5]],
  ["INÊS E JOÃO", [7, 6, 5]],
  ["lodz", [6]],
  ["straße", [17, 16, 1]],
  ["hauptstras", [17, 16]],
  ["sse 1", [17, 16]],
  ["sacre coeur", [17, 16]],
  ["sacré cœur", [17, 16]],
  ["Ærø", [17, 16]],
  ["füsse", [18]],
  ["?", [2]],
  ["[yes]", [2]],
  ["%", [2]],
  ["*", []],
  ["شكرا", [8]],
  ["احمد", [8]],
  ["18", [9, 8]],
  ["۱۸", [9, 8]],
  ["ميروم", [9]],
  ["don't", [9]],
  ["ल\u095Cका", [14, 13]],
  ["ल\u0921\u093Cका", [14, 13]],
  ["হ\u09DF", [14, 13]],
  ["sealed", []],
])("searching a chat for %j", async (text, expected) => {
  expect(moments(await findTextMatches(CHAT, text))).toEqual(expected);
});

test("within its chat a file is found by its caption or its name, and an erased one isn't", async () => {
  const lease = {
    type: "document",
    content: "Yarvo/1.pdf",
    imageMetaData: { fileName: "Éclairs.pdf" },
  };
  const gone = { type: "image", content: { path: "b.jpg", text: "éclairs" }, isMsgDeleted: true };
  // 12 is given no file name, which must neither match nor break the search.
  await store(
    received(10, lease),
    received(11, gone),
    received(12, { type: "document", content: "a" }),
  );
  expect(moments(await findMatches(CHAT, "eclairs"))).toEqual([10, 3, 2, 1]);
  // Message 3 has this as its path, and of a picture only the caption is searched.
  expect(moments(await findMatches(CHAT, "a.jpg"))).toEqual([]);
});

test("hits are counted by chat", async () => {
  // The picture's caption isn't counted, so this chat has 2 where `findMatches` would list 3.
  expect(await countTextMatches("éclairs")).toEqual([
    { conversationId: CHAT, count: 2 },
    { conversationId: OTHER_CHAT, count: 1 },
  ]);
  expect(await countTextMatches("привет")).toEqual([{ conversationId: OTHER_CHAT, count: 1 }]);
});

test("a whole page pasted into the search finds nothing, and is no failure", async () => {
  // Letters can become bracketed sets of forms, so the pattern may grow far longer than the 5000
  // typed.
  expect(await countTextMatches("o".repeat(5000))).toEqual([]);
});
