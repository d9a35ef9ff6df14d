import { FRIEND, ME, OTHER, signInAs, withFreshDatabase } from "@testing/database";
import { expectFaults } from "@testing/faults";
import { at, CHAT } from "@testing/messages";
import { expect, test } from "vitest";
import { dbService } from "@/db";
import { findRows } from "../engine/execute";

withFreshDatabase();

test("rows keep their account and their protection, and a second run adds nothing", async () => {
  const message = {
    isMessageFor: ME,
    conversationId: CHAT,
    created: at(1),
    isViewOnce: 1,
    nmk: "n",
  };
  const chat = { isChatFor: ME, chatId: CHAT, chatLockedFor: `{"${ME}":true}`, isFavorite: 1 };
  const friend = { friendOf: ME, secretKey: "key", isSubscribed: 1 };
  signInAs(OTHER);
  await dbService.addConversation({ chatId: "has row number 1" });

  for (const _run of [1, 2]) {
    await dbService.addBackupMessage({
      ...message,
      id: 1,
      user: `${FRIEND}.0`,
      "no such column": 1,
    });
    await dbService.addBackupConversation({ ...chat, id: 1 });
    await dbService.addBackupFriend({ ...friend, friendId: 1, userNumber: ` ${FRIEND}.0` });
  }
  expect(await findRows("messages", { isMessageFor: ME })).toMatchObject([
    { ...message, user: FRIEND },
  ]);
  expect(await findRows("conversations", { isChatFor: ME })).toMatchObject([chat]);
  expect(await findRows("friends", { friendOf: ME })).toMatchObject([
    { ...friend, userNumber: FRIEND },
  ]);
});

test("a friend that can't be stored is passed over, and reported", async () => {
  expectFaults(/NOT NULL/);
  expect(await dbService.addBackupFriend({ friendOf: ME, userNumber: FRIEND })).toBe(false);
});

test("a chat from the account's other device shows what was last said, not a setting after it", async () => {
  const rows = ["text", "bubbleMessageSetting"].map((type, index) => ({
    ...{ conversationId: CHAT, created: at(index), time: at(index) },
    ...{ type, user: FRIEND, isMine: 0, renderTime: 0 },
  }));
  const chat = { conversation: { chatId: CHAT }, messages: rows, groupKeys: [] };
  await dbService.addLinkedChats(ME, [chat]);
  expect(dbService.getLastMessageForChatInPreferences(CHAT)?.type).toBe("text");
});
