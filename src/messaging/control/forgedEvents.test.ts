/*
 * Feeds made-up events straight into Bob's handlers, past the server, and compares his stored
 * chats, messages and friend keys from before with those from after. Three mocks record whether an
 * event got as far as a sign-out, a wipe or the config channel. One last event that does apply
 * shows that the handler for device changes was working all along.
 */
import { eventually } from "@testing/phones/chatting";
import { chattingPair, open, startChat, waitingFor, withServer } from "@testing/phones/controlling";
import { expect, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { EConvoType } from "@/wire/enums";

withServer();

test("forged events change nothing, even if the server lets them through", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const eve = await open("Eve");
  await startChat(eve, bob);
  const signoutProcess = vi.fn();
  const clearDeletedAccountData = vi.fn();
  Object.assign(bob.controlPorts, { signoutProcess, clearDeletedAccountData });
  const passedOn = vi.fn();
  bob.subscribeTo(bob.convoConfigChannel, passedOn);
  // A genuine event still on its way to either phone could change Bob's data later and be taken
  // for the work of a forged one.
  await eventually(() => [...waitingFor(bob), ...waitingFor(ada)]).toEqual([]);

  // Cloned, so that a record changed in place later can't change `before` along with it.
  const snapshot = async () =>
    structuredClone({
      chats: await bob.dbService.getAllConversations(),
      texts: await bob.dbService.getAllMessages(),
      keys: (await bob.dbService.getMyAllFriends()).map((friend) => friend.secretKey),
    });
  const before = await snapshot();
  const [from, to] = [eve.userNumber, bob.userNumber];
  const conversation = { chatId };
  const { processConversationListner, updateFriendUserConfig, processDeviceChanged } =
    bob.messagesService;

  for (const event of [
    { type: EConvoType.DELETEFOREVEYONE, from, to, conversation },
    { type: EConvoType.DELETEFOREVEYONE, to, conversation },
    { type: EConvoType.REVERSE_PIN_TRGIGGERED, from, to, conversation },
    { type: EConvoType.DELETE_FOR_ME, from: ada.userNumber, to, conversation },
    { type: EConvoType.CREATE, from, to, conversation: { chatId: createChatID(to, "555555555") } },
    { type: EConvoType.CREATE, from, to, conversation: { chatId: "group-1", isGroup: true } },
    { type: EConvoType.UPDATE_CHAT_LOCK, from, to, chatId, chatLockedFor: { [to]: true } },
    { type: EConvoType.DEVICE_CHANGED, from, to, udid: "elsewhere", isDeleteData: true },
    "nonsense",
  ]) {
    await processConversationListner(event);
  }
  // The first names Eve as its receiver, so Bob's phone drops it. The second offers Eve's key in
  // Ada's name, but the handler passes on who sent it and not the key.
  for (const event of [
    { type: "ACCOUNT_DELETED", from: ada.userNumber, to: from, data: {} },
    { type: "PuBLIC_KEY", from: ada.userNumber, to, data: { publicKey: eve.publicKey } },
    { type: "changeBlockStatus", from: ada.userNumber, to },
  ]) {
    await updateFriendUserConfig(event);
  }
  // The first is for another account and the second names this phone's own `udid`; each alone has
  // to be enough to prevent the wipe.
  await processDeviceChanged({ to: from, udid: "elsewhere", isDeleteData: true });
  await processDeviceChanged({ to, udid: bob.device.info.uniqueId, isDeleteData: true });

  expect(await snapshot()).toEqual(before);
  for (const effect of [signoutProcess, clearDeletedAccountData, passedOn]) {
    expect(effect).not.toHaveBeenCalled();
  }

  // The right account and a foreign `udid` together do sign Bob out and empty his messages.
  await processDeviceChanged({ to, udid: "elsewhere", isDeleteData: true });
  expect(bob.globalState.currentUser).toBeNull();
  expect(await bob.dbService.getAllMessages()).toEqual([]);
});
