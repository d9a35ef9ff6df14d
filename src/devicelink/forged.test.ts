/*
 * Feeds a link's intake by hand and checks that it neither replaces nor removes an account that
 * the phone already holds. Both tests sign Ada out first, open an intake for her number and
 * discard it.
 */
import { say } from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { adaSignedIn, openAccountPhone } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import { END } from "./slices";

test("a record that somebody else has made up takes no account over", async () => {
  const { ada } = await adaSignedIn();
  const { userNumber, device } = ada;
  await ada.signOut(true);
  const keys = await device.ciphers.createKeyPair();
  // The made-up record carries the same keys that adopt is given below, so the refusal can't come
  // from a mismatch between those two.
  const forged = { userNumber, userName: "Ada", ...keys, password: "", digitPin: null };
  const chat = { chatId: "chat_room_1_2", isChatFor: userNumber };
  const before = await ada.dbService.getUserByYarvoNumber(userNumber);

  const intake = ada.createIntake(userNumber);
  const send = (message: object) => intake.take(JSON.stringify(message));
  send({ type: "metadata", data: { conversationsCount: 1 } });
  send({ type: "conversation_object", data: { conversation: chat, messages: [] } });
  for (const data of [JSON.stringify({ data: [forged] }), END]) {
    send({ type: "db_transfer", tableName: "user", data });
  }
  await expect(intake.adopt(keys)).rejects.toMatchObject({ reason: "other_keys" });
  intake.discard();

  expect(await ada.dbService.getUserByYarvoNumber(userNumber)).toEqual(before);
  expect(await ada.dbService.getConversations(userNumber)).toEqual([]);
  expect(ada.globalState.currentUser).toBeFalsy();
});

test("nor does it take the account off, though its record can't be read just then", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await say(ada, ben, "hello");
  const { userNumber, dbService } = ada;
  await ada.signOut(true);
  const reading = vi.spyOn(dbService, "getUserByYarvoNumber").mockResolvedValue(null);
  const intake = ada.createIntake(userNumber);
  // The discard has to come after the intake has looked the account up and got null, or the case
  // wouldn't arise.
  await expect.poll(() => reading.mock.calls.length).toBe(1);
  intake.discard();
  // Erasing may go on after the discard, so the chats are counted once it has ended.
  await ada.erasuresEnded(userNumber);
  expect(await dbService.getAllChatIdsForUser(userNumber)).toHaveLength(1);
});
