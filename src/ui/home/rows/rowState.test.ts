import { FRIEND, ME, withFreshDatabase } from "@testing/database";
import { CHAT, own, received, store } from "@testing/messages";
import { expect, test } from "vitest";
import { prefService } from "@/core/prefs";
import { dbService } from "@/db";
import { type ConversationInput, toChatDetails } from "@/wire/records/conversation";
import { cachedRowState, loadRowState } from "./rowState";

withFreshDatabase();

const chat = toChatDetails({ chatId: CHAT });
const secret = { content: "the secret" };

function addChat(fields: ConversationInput = {}): Promise<void> {
  return dbService.addConversation({ chatId: CHAT, chatContainIDs: [ME, FRIEND], ...fields });
}

test.each([
  ["a text", {}, received(1, secret), "the secret"],
  ["an own text", {}, own(1, secret), "You: the secret"],
  ["a voice note", {}, received(1, { type: "voice", content: "a.m4a" }), "Sent a voice note"],
  ["a fading text", {}, received(1, { ...secret, messageType: "bubble" }), "Disappearing message"],
  ["an offline lock", { offlineLockedBy: FRIEND }, received(1, secret), "Locked chat"],
  ["a screenshot lock", { chatLockedFor: { [ME]: true } }, received(1, secret), "Locked chat"],
])("the preview of %s", async (_, fields, message, text) => {
  await addChat(fields);
  await store(message);

  expect((await loadRowState(chat)).preview.text).toBe(text);
  expect(["", text]).toContain(cachedRowState(chat).preview.text);
});

test("the team's welcome is previewed where nothing is cached, as after a restore", async () => {
  await addChat();
  await store(received(1, { type: "marketing" }));
  dbService.removeLastMessageForChatInPreferences(CHAT);

  expect((await loadRowState(chat)).preview.text).toBe("Welcome to Yarvo");
});

test("a draft takes the preview's place, and the count stays", async () => {
  await addChat();
  await store(received(1), received(2));
  prefService.setSetting(`draft_${CHAT}_${ME}`, JSON.stringify({ value: "half a thought" }));

  expect(await loadRowState(chat)).toMatchObject({ preview: { text: "Draft" }, unreadCount: 2 });
});
