/*
 * Checks how rows from a backup or from the account's other device enter a database that may
 * already hold some of them. Backup rows go in one by one, messages before chats, because an
 * erased chat returns only if one of its messages did. Linked chats go in as whole batches. In
 * both, a row that is already stored wins over a later copy.
 */
import { FRIEND, ME, OTHER, phone, signInAs, withFreshDatabase } from "@testing/database";
import { expectFaults } from "@testing/faults";
import { at, CHAT, moments, own, received, store } from "@testing/messages";
import { expect, test } from "vitest";
import { dbService } from "@/db";
import type { SqlRow } from "@/device";
import { bytesToUtf8 } from "@/wire/bytes";
import { findRows, readRows, write } from "../engine/execute";

withFreshDatabase();

test("rows keep their account and their protection, and a second run adds nothing", async () => {
  const message = {
    isMessageFor: ME,
    conversationId: CHAT,
    created: at(1),
    isViewOnce: 1,
    nmk: "n",
  };
  const foreign = { "no such column": 1 };
  const chat = { isChatFor: ME, chatId: CHAT, chatLockedFor: `{"${ME}":true}`, isFavorite: 1 };
  const friend = { friendOf: ME, secretKey: "key", isSubscribed: 1 };
  // Another account is signed in, so the rows must take their owner from the backup and not from
  // the current account.
  signInAs(OTHER);
  // Takes row number 1, which the backup's chat also has; if that number were kept, the chat would
  // be ignored as a duplicate.
  await dbService.addConversation({ chatId: "has row number 1" });

  for (const _run of [1, 2]) {
    await dbService.addBackupMessage({ ...message, ...foreign, id: 1, user: `${FRIEND}.0` });
    await dbService.addBackupConversation({ ...chat, id: 1 });
    await dbService.addBackupFriend({ ...friend, friendId: 1, userNumber: ` ${FRIEND}.0` });
  }
  // The match also compares the array's length, so a row added by the second run would fail here.
  expect(await findRows("messages", { isMessageFor: ME })).toMatchObject([
    { ...message, user: FRIEND },
  ]);
  expect(await findRows("conversations", { isChatFor: ME })).toMatchObject([chat]);
  expect(await findRows("friends", { friendOf: ME })).toMatchObject([
    { ...friend, userNumber: FRIEND },
  ]);
});

const upTo = Number(at(9));

// Each case gives a way of erasing and the moments that the backup should then bring back.
test.each<[string, () => Promise<unknown>, number[]]>([
  [
    "leaves out what was erased for oneself long ago",
    () => dbService.eraseChatUpTo(CHAT, { upTo, seenUpTo: Number(at(1)) }, ME),
    [],
  ],
  [
    "brings back what went from this phone alone",
    async () => {
      await dbService.eraseAllChatsUpTo(upTo, ME);
      await dbService.reopenAll(ME);
    },
    [1],
  ],
  [
    "brings what came only after a purge of newer messages",
    async () => {
      await store(own(2));
      // Only the newer message is purged, and that must not keep the older one in the backup from
      // returning.
      expect(moments(await dbService.purgeMessages(ME, 3600))).toEqual([2]);
    },
    [1],
  ],
])("an older backup %s", async (_, erase, back) => {
  await store(received(1));
  // The stored row itself serves as the backup, taken before anything is erased.
  const [row = {}] = await readRows<SqlRow>("SELECT * FROM messages");
  await erase();
  await write("DELETE FROM messages");
  // As after a month, when the markers have been dropped.
  await write("DELETE FROM erasedMessages");
  await dbService.addBackupMessage(row);
  await dbService.addBackupConversation({ isChatFor: ME, chatId: CHAT });
  expect(moments(await dbService.getAllMessages())).toEqual(back);
  // There is one chat with at most one message, so the number of chats must equal the number of
  // messages that came back.
  expect(await dbService.getAllConversations()).toHaveLength(back.length);
});

test("a friend that can't be stored is passed over, and reported", async () => {
  expectFaults(/NOT NULL/);
  expect(await dbService.addBackupFriend({ friendOf: ME, userNumber: FRIEND })).toBe(false);
});

test("a full disk stops a restore, which would pass for whole without its chats", async () => {
  phone.setDiskFull(true);
  const chat = { isChatFor: ME, chatId: CHAT };
  // Other failures resolve with false, but this one is thrown on to the caller.
  await expect(dbService.addBackupConversation(chat)).rejects.toThrow("full");
});

test("a chat from the account's other device shows what was last said, and no file of that device", async () => {
  // The setting is a moment newer than the text, yet the chat's preview has to show the text.
  const rows = ["text", "bubbleMessageSetting"].map((type, index) => ({
    ...{ conversationId: CHAT, created: at(index), time: at(index) },
    ...{ type, user: FRIEND, isMine: 0, renderTime: 0 },
  }));
  const conversation = { chatId: CHAT, thumbLocalUrl: "on the phone.jpg" };
  await dbService.addLinkedChats(ME, [{ conversation, messages: rows, groupKeys: [] }]);
  expect(dbService.getLastMessageForChatInPreferences(CHAT)?.type).toBe("text");
  expect(await dbService.getConversationsbyId(CHAT)).toMatchObject({ thumbLocalUrl: "" });
});

test("a linked device stores a chat's messages as the phone holds them, and keeps what it has", async () => {
  const given = {
    conversationId: CHAT,
    created: "1600000000001",
    user: ME,
    type: "text",
    renderTime: 1_600_000_000_002,
    duration: "1.50",
    edited: 1,
    translatedText: null,
  };
  // Control characters, quotes and a line separator test the escaping; "007", "[1, 2]" and "null"
  // must stay text and not turn into a number, a list or nothing.
  const contents = ['\u0000 "1" \\ \n \u2028 🦆 ü', "", "007", "[1, 2]", "null"];
  const messages = contents.map((content, n) => ({
    ...given,
    created: `160000000000${n}`,
    content,
  }));
  const chat = { conversation: { chatId: CHAT }, messages, groupKeys: [] };
  await dbService.addLinkedChats(ME, [{ ...chat, messages: messages.slice(0, 1) }]);
  // The same five messages with other values and more fields, to show which copy is kept.
  const other = messages.map((message) => ({ ...message, edited: 0, isMine: true, isMsgSent: 1 }));
  // Message 0 is stored from the first call, and 1 and 2 come earlier in this batch than their
  // changed copies, so only 3 and 4 are taken from the changed ones.
  await dbService.addLinkedChats(ME, [{ ...chat, messages: [...messages.slice(1, 3), ...other] }]);

  const json = await dbService.getNewestMessagesAsJson(CHAT, { most: 9, space: 99_999 });
  // The bytes hold the rows separated by commas but without brackets, which are added to make a
  // JSON array.
  const stored = JSON.parse(`[${bytesToUtf8(json)}]`);
  expect(stored).toEqual(await readRows("SELECT * FROM messages ORDER BY created"));
  // Messages 0 to 2 keep their first form with edited 1; 3 and 4 have edited 0, and their isMine
  // of true is stored as 1.
  expect(stored).toMatchObject(
    messages.map((message, n) => (n < 3 ? message : { ...message, edited: 0, isMine: 1 })),
  );
});
