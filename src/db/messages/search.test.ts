import { withFreshDatabase } from "@testing/database";
import { CHAT, moments, OTHER_CHAT, received, store } from "@testing/messages";
import { beforeEach, expect, test } from "vitest";
import { countTextMatches, findTextMatches } from "./search";

withFreshDatabase();

beforeEach(() =>
  store(
    received(1, { content: "ÉCLAIRS at the Straße" }),
    received(2, { content: "éclairs? [yes] 100%" }),
    received(3, { type: "image", content: { path: "a.jpg", text: "éclairs" } }),
    received(4, { content: "Éclairs, ПРИВЕТ", conversationId: OTHER_CHAT }),
  ),
);

test.each([
  ["éclairs", [2, 1]],
  ["straße", [1]],
  ["?", [2]],
  ["[yes]", [2]],
  ["%", [2]],
  ["*", []],
])("searching a chat for %s", async (text, expected) => {
  expect(moments(await findTextMatches(CHAT, text))).toEqual(expected);
});

test("hits are counted by chat", async () => {
  expect(await countTextMatches("éclairs")).toEqual([
    { conversationId: CHAT, count: 2 },
    { conversationId: OTHER_CHAT, count: 1 },
  ]);
  expect(await countTextMatches("привет")).toEqual([{ conversationId: OTHER_CHAT, count: 1 }]);
});
