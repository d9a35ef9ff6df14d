import { withFreshDatabase } from "@testing/database";
import { CHAT, moments, OTHER_CHAT, received, store } from "@testing/messages";
import { beforeEach, expect, test } from "vitest";
import { countTextMatches, findMatchesInChat, findTextMatches } from "./search";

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
    received(8, { type: "image", content: "", isMsgDeleted: true }),
  ),
);

test.each([
  ["éclairs", [2, 1]],
  [" eclairs  at ", [1]],
  ["ines e joao", [7, 6, 5]],
  ["INÊS E JOÃO", [7, 6, 5]],
  ["lodz", [6]],
  ["straße", [1]],
  ["?", [2]],
  ["[yes]", [2]],
  ["%", [2]],
  ["*", []],
])("searching a chat for %j", async (text, expected) => {
  expect(moments(await findTextMatches(CHAT, text))).toEqual(expected);
});

test.each([
  ["ECLAIRS", [3, 2, 1]],
  ["a.jpg", []],
])("a search inside the chat for %j finds captions too, and no paths", async (text, expected) => {
  expect(moments(await findMatchesInChat(CHAT, text))).toEqual(expected);
});

test("hits are counted by chat", async () => {
  expect(await countTextMatches("éclairs")).toEqual([
    { conversationId: CHAT, count: 2 },
    { conversationId: OTHER_CHAT, count: 1 },
  ]);
  expect(await countTextMatches("привет")).toEqual([{ conversationId: OTHER_CHAT, count: 1 }]);
});

test("a whole page pasted into the search finds nothing, and is no failure", async () => {
  expect(await countTextMatches("o".repeat(5000))).toEqual([]);
});
