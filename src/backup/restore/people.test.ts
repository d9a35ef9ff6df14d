/*
 * Plays a change of phone between two friends, Ada and Ben. Ada backs up, goes offline and signs
 * in on a new phone; Ben writes before she accepts the restore, and the chat must then hold both
 * messages.
 */
import { backUp, backupFriends, signInOnNewPhone, switchOn } from "@testing/phones/backup";
import { chatOf, eventually, say, textsOf } from "@testing/phones/chatting";
import { expect, test } from "vitest";

test("a friend can write while the backup is offered, and is a favourite again", async () => {
  const { server, ada, ben } = await backupFriends();
  await say(ada, ben, "before");
  await ada.dbService.updateConversationsbyId(chatOf(ada, ben), { isFavorite: true });
  await switchOn(ada);
  await backUp(ada);
  await ada.goOffline();

  const phone = await signInOnNewPhone(server, ada, ada.pin);
  expect(phone.moves.at(-1)).toMatchObject({ routeName: "RestoreBackupScreen" });
  const { publicKey } = phone.corvelService.get();
  const adaOnBens = () => ben.dbService.getFriendByNumber(ada.userNumber);
  // Ben has to hold the new phone's key before he writes, or his message could still be meant for
  // the old one.
  await eventually(async () => (await adaOnBens())?.publicKey).toBe(publicKey);
  await say(ben, ada, "are you there?");

  expect(await phone.restoreFromActiveSource()).toBe(true);
  await phone.transport.InitSocket();
  await eventually(() => textsOf(phone, ben)).toEqual(["before", "are you there?"]);
  const friend = await phone.dbService.getFriendByNumber(ben.userNumber);
  expect(friend?.isFavorite).toBe(true);
});
