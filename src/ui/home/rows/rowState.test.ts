/*
 * Stores a conversation and its messages in the database, then compares the row built from them
 * with what the chat list should show: preview line, time, unread count and dot. loadRowState may
 * look things up, while cachedRowState answers at once from the caches and may leave the line
 * empty. Where a test asks both, they have to agree, apart from the group lines that need a
 * lookup. The conversation goes in before its messages, and the record handed to both functions is
 * made from the same fields as the stored one.
 */
import { FRIEND, ME, OTHER, withFreshDatabase } from "@testing/database";
import { at, CHAT, GROUP, own, received, store } from "@testing/messages";
import { expect, test } from "vitest";
import { setPinLockShown } from "@/core/appLock";
import { prefService } from "@/core/prefs";
import { dbService } from "@/db";
import { readLastWords } from "@/db/conversations/lastWords";
import { write } from "@/db/engine/execute";
import { createChatID } from "@/wire/chatId";
import { type ConversationInput, toChatDetails } from "@/wire/records/conversation";
import { loadRowState } from "./loadRow";
import { cachedRowState } from "./rowState";

withFreshDatabase();

/**
 * compose prefers the cached conversation to this record, so here it mainly carries the chat's id.
 */
const chat = toChatDetails({ chatId: CHAT });
const secret = { content: "the secret" };
const group = { chatId: GROUP, isGroup: true };
const inGroup = { ...secret, conversationId: GROUP };
/**
 * The text holds a user number in place of a name, so the loaded row has to look Olaf up, and
 * groupLineAtHand gives an empty line as soon as it sees isMentioned.
 */
const mention = { content: `ask @{${OTHER}}`, metaData: { isMentioned: true, sender: OTHER } };

/**
 * The given fields are spread last, so a group's chatId or another list of members replaces the
 * defaults.
 */
function addChat(fields: ConversationInput = {}): Promise<void> {
  return dbService.addConversation({ chatId: CHAT, chatContainIDs: [ME, FRIEND], ...fields });
}

/**
 * These stay empty in the cached row even after the words were read: the mention needs a name, and
 * groupLineAtHand makes no line for a photo or a reaction.
 */
const NAMED_LATER = ["Ann: ask @Olaf", "Ann: Photo", "Ann: Reacted to your message"];

// Each case gives the conversation's fields, the last message and the line expected of it. A lock,
// an erased message and a fading one each hide both words and author, in a group too.
test.each([
  ["a text", {}, received(1, secret), "the secret"],
  ["an own text", {}, own(1, secret), "You: the secret"],
  ["a voice note", {}, received(1, { type: "voice", content: "a.m4a" }), "Voice note"],
  ["a fading text", {}, received(1, { ...secret, messageType: "bubble" }), "Disappearing message"],
  ["an offline lock", { offlineLockedBy: FRIEND }, received(1, secret), "Locked chat"],
  ["a screenshot lock", { chatLockedFor: { [ME]: true } }, received(1, secret), "Locked chat"],
  ["a member's text", group, received(1, inGroup), "Ann: the secret"],
  ["a member's mention", group, received(1, { ...inGroup, ...mention }), "Ann: ask @Olaf"],
  ["an own text in a group", group, own(1, inGroup), "You: the secret"],
  ["a member's photo", group, received(1, { ...inGroup, type: "image" }), "Ann: Photo"],
  [
    "a member's reaction",
    group,
    received(1, { ...inGroup, type: "reaction" }),
    "Ann: Reacted to your message",
  ],
  [
    "a fading one",
    group,
    received(1, { ...inGroup, messageType: "bubble" }),
    "Disappearing message",
  ],
  ["an erased one", group, received(1, { ...inGroup, isMsgDeleted: true }), "Message erased"],
  ["a locked group", { ...group, offlineLockedBy: FRIEND }, received(1, inGroup), "Locked chat"],
])("the preview of %s", async (_, fields, message, text) => {
  // Both friends are stored before the message, so that the author becomes "Ann" and the number in
  // the mention becomes "Olaf".
  await dbService.addFriend({ userNumber: FRIEND, userAlias: "Ann", secretKey: "k" });
  await dbService.addFriend({ userNumber: OTHER, userAlias: "Olaf", secretKey: "k" });
  await addChat(fields);
  await store(message);

  const listed = toChatDetails({ chatId: CHAT, ...fields });
  expect((await loadRowState(listed)).preview.text).toBe(text);
  // Before the words are read the cached line may be empty, but it may not be a different one: for
  // "a text" both "" and "the secret" pass, and "Message erased" wouldn't.
  expect(["", text]).toContain(cachedRowState(listed).preview.text);
  // As a start does.
  await readLastWords(ME, [message.conversationId]);
  expect(cachedRowState(listed).preview.text).toBe(NAMED_LATER.includes(text) ? "" : text);
});

// The first edit happens in the open and empties the line until the words are read again; the
// second happens with the PIN lock up and puts the new words in without another read.
test("words that were read for a row go with the next change, and behind a lock the new ones come", async () => {
  await addChat();
  await store(received(1, secret));
  await readLastWords(ME, [CHAT]);
  const words = () => cachedRowState(chat).preview.text;
  expect(words()).toBe("the secret");

  // The change is made in SQL and not through a method of dbService, so the cached words have to
  // follow the table itself. They do so a moment later, hence the polling.
  const edit = (content: string) =>
    write("UPDATE messages SET content = ? WHERE conversationId = ?", [content, CHAT]);
  await edit("a hint");
  await expect.poll(words).toBe("");
  await readLastWords(ME, [CHAT]);
  // The lock has to be up before the edit. The "nothing" expected below is the new content, not an
  // empty line.
  setPinLockShown(true);
  await edit("nothing");
  await expect.poll(words).toBe("nothing");
});

// Without a message, compose takes updated and falls back on created: the group with only created:
// at(5) gives 5, and the chat with created at 5 and updated at 9 gives 9.
test.each([
  ["was made, if it is a new group", { ...group, created: at(5) }, 5],
  ["went on, if a restore has brought no message", { created: at(5), updated: at(9) }, 9],
])("a chat without messages says when it %s", async (_, fields, ms) => {
  await addChat(fields);
  const listed = toChatDetails({ chatId: CHAT, ...fields });
  expect(await loadRowState(listed)).toMatchObject({ time: Number(at(ms)) });
});

test("the team's welcome is previewed where nothing is cached, as after a restore", async () => {
  await addChat();
  await store(received(1, { type: "marketing" }));
  // Only the cached entry goes; the message stays in the database, where the loaded row has to
  // find it.
  dbService.removeLastMessageForChatInPreferences(CHAT);

  expect((await loadRowState(chat)).preview.text).toBe("Welcome to Yarvo");
});

test("a draft takes the preview's place until somebody writes", async () => {
  await addChat();
  // An own message leaves the unread count at 0, which a draft needs to be shown. The message
  // received later raises the count, and the draft gives way although it is still stored.
  await store(own(1));
  prefService.setSetting(`draft_${CHAT}_${ME}`, JSON.stringify({ value: "half a thought" }));
  expect((await loadRowState(chat)).preview.text).toBe("Draft");

  await store(received(2, secret));
  expect(await loadRowState(chat)).toMatchObject({ preview: { text: "the secret" } });
});

// The same draft is stored each time, and only the right to write differs. The second group's
// members don't include ME, the third names no admin, and the block is set on the friend's record,
// not on the chat.
test.each<[string, ConversationInput, object, string]>([
  ["a group", group, {}, "Draft"],
  ["a group that has put one out", { ...group, chatContainIDs: [FRIEND] }, {}, "You: hello"],
  ["a group where only admins post", { ...group, whoCanPost: "ADMIN_ONLY" }, {}, "You: hello"],
  ["a chat with somebody who is blocked", {}, { isBlockedByMe: true }, "You: hello"],
])("a draft shows where it can be sent: %s", async (_, fields, blocks, text) => {
  await dbService.addFriend({ userNumber: FRIEND, secretKey: "k", ...blocks });
  await addChat(fields);
  const listed = toChatDetails({ chatId: CHAT, ...fields });
  // The id comes from the listed record, since a group case replaces CHAT. The draft's key below
  // needs the same id, or the draft wouldn't be found.
  await store(own(1, { conversationId: listed.chatId, content: "hello" }));
  prefService.setSetting(
    `draft_${listed.chatId}_${ME}`,
    JSON.stringify({ value: "half a thought" }),
  );
  expect((await loadRowState(listed)).preview.text).toBe(text);
});

test("an admin's row says who asks to join the group, until somebody writes", async () => {
  const asked = { ...group, admin: [ME], chatContainIDs: [ME, FRIEND], pendingRequests: [OTHER] };
  await dbService.addConversation(asked);
  await store(own(1, inGroup));
  const listed = toChatDetails(asked);
  const line = { preview: { text: "Requests to join: 1" }, hasDot: true };
  expect(await loadRowState(listed)).toMatchObject(line);
  // As the next start draws it.
  expect(cachedRowState(listed)).toMatchObject(line);

  // With one unread message compose passes 0 requests to the preview, so the words win. The dot
  // stays, because it follows the request itself and not the line.
  await store(received(2, inGroup));
  expect(await loadRowState(listed)).toMatchObject({ unreadCount: 1, hasDot: true });
  expect((await loadRowState(listed)).preview.text).toContain("the secret");
});

const notes = createChatID(ME, ME);
/**
 * The time picks out the message, so it has to be that of an own message stored before.
 */
const refuse = (ms: number) => dbService.updateMessageRefused(own(ms), ME);

// Each case names the expected dot, the chat and what happens in it. A dot needs dotBadge on the
// last message's entry and a chat that isn't a note to self.
test.each<[string, boolean, string, () => Promise<unknown>]>([
  ["a friend's reaction", true, CHAT, () => store(received(1, { type: "reaction" }))],
  ["a note to self", false, notes, () => store(own(1, { conversationId: notes }))],
  ["a text that was refused", true, CHAT, () => store(own(1)).then(() => refuse(1))],
  [
    "a photo that was refused",
    true,
    CHAT,
    () => store(own(1, { type: "image", content: { path: "a.jpg" } })).then(() => refuse(1)),
  ],
  [
    "a friend's photo whose file has gone",
    true,
    CHAT,
    async () => {
      // The own message at 2 is the later one, so the warning about the photo at 1 has to reach
      // the row from behind it.
      await store(received(1, { type: "image", content: { path: "a.jpg" } }), own(2));
      await dbService.warnOfMessage(received(1), ME);
    },
  ],
  [
    "what has been looked at",
    false,
    CHAT,
    async () => {
      await store(own(1));
      await refuse(1);
      // Setting the count to zero takes the dot away too, though a refused message never counted
      // as unread.
      await dbService.updateConversationCountToZero(CHAT);
    },
  ],
  [
    "one that has been sent again",
    false,
    CHAT,
    async () => {
      await store(own(1));
      await refuse(1);
      await dbService.updateIsMessageDeliveredOnResend(own(1));
    },
  ],
  [
    "one behind which others stand",
    true,
    CHAT,
    async () => {
      await store(own(1), own(2));
      // The content is the time of the message that failed, here the first of two, and the row
      // still gets its dot.
      await dbService.updateMessageNotDelivered({ conversationId: CHAT, content: at(1) });
    },
  ],
])("the dot for %s: %s", async (_, hasDot, chatId, happen) => {
  await dbService.addConversation({ chatId });
  await happen();
  const listed = toChatDetails({ chatId });
  expect(await loadRowState(listed)).toMatchObject({ hasDot });
  // As the next start draws it.
  expect(cachedRowState(listed)).toMatchObject({ hasDot });
});
