/*
 * Drives two connected phones through the life of a chat's message timer: Ada sends timer notices
 * by hand over her socket, Bob's phone decides which of them changes his chat, and a message with
 * two pictures is then deleted there as expired.
 */
import { eventually } from "@testing/phones/chatting";
import { chatOn, chattingPair, rowsOn, waitingFor, withServer } from "@testing/phones/controlling";
import { expect, test, vi } from "vitest";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";

withServer();

test("the partner's timer is taken over, and expired messages go with their files", async () => {
  const { ada, bob, chatId } = await chattingPair();
  // The last one was held up behind a later choice.
  for (const [bubbleDuration, age] of [
    [3600, 0],
    ["never", 0],
    [60, 60_000],
  ] as const) {
    const created = String(Date.now() - age);
    const setting = ada.controlMessage({ type: EMsgTypes.bubbleMessageSetting, chatId, created });
    await ada.socketService.emitAndWait(EScoketEvents.chatConfig, {
      type: "create",
      from: ada.userNumber,
      to: bob.userNumber,
      conversationId: chatId,
      message: { ...setting, metaData: JSON.stringify(JSON.stringify({ bubbleDuration })) },
    });
  }
  await eventually(() => waitingFor(bob)).toEqual([]);
  expect(await chatOn(bob, chatId)).toMatchObject({ bubbleMessageTimer: 3600 });
  // Two of the three notices leave a row. 3600 sets the timer, and 60, dated a minute earlier, is
  // stored but overruled. For "never" timerFrom returns undefined, so that notice is dropped
  // without a row.
  expect(await rowsOn(bob, chatId, EMsgTypes.bubbleMessageSetting)).toHaveLength(2);

  const created = String(Date.now() + 1000);
  const album = { conversationId: chatId, created, time: created, type: EMsgTypes.multiImages };
  const names = ["one.jpg", "two.jpg"];
  for (const name of names) await bob.device.files.write(bob.pathFinder(name), "picture");
  await bob.dbService.addMessage({ ...album, content: names, user: ada.userNumber });
  const { files } = bob.device;
  const remove = files.removeFiles;
  let goOn = () => {};
  // Removing the files hangs on this promise until goOn is called, so the clearing awaited below
  // can return only if it doesn't wait for them.
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  vi.spyOn(files, "removeFiles").mockImplementation((paths) => held.then(() => remove(paths)));
  // Many photos take a while to overwrite, and the chat doesn't wait for them.
  await bob.messagesService.clearExpiredBubbleMessagesForChat(chatId, [album, album]);
  goOn();

  expect(await rowsOn(bob, chatId, album.type)).toEqual([]);
  for (const name of names) await eventually(() => files.exists(bob.pathFinder(name))).toBe(false);
  expect(await rowsOn(bob, chatId)).toEqual(["hello"]);
  expect(bob.dbService.getLastMessageForChatInPreferences(chatId)?.type).not.toBe(album.type);
});
