/*
 * Plays out erasing between two friends' phones that share one server, using messages that
 * disappear. Both tests start from the same pair, wait until texts have arrived, then erase and
 * compare what remains on either side. One erases through the app's own call, the other sends the
 * notice by hand, so that the receiving phone alone decides what goes.
 */
import {
  allTold,
  caughtUp,
  chatOf,
  eventually,
  load as loadChatting,
  rowsOf,
  rowWith,
  sendByHand,
  textsOf,
} from "@testing/phones/chatting";
import { openFriends, openServer } from "@testing/phones/messenger";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";

const load = async () => ({
  ...(await loadChatting()),
  ...(await import("./erase")),
  ...(await import("@/ui/chat/bubbles/disappearing/clock")),
});

async function twoWhoseWordsDisappear() {
  const server = await openServer();
  const { ada, ben } = await openFriends(server, { load });
  const chatId = chatOf(ada, ben);
  const write = (text: string) => ada.sendText({ to: ben.userNumber, text, disappearsAfter: 3600 });
  const idOf = async (text: string) => (await rowWith(ada, ben, text))?.created ?? "";
  return { server, ada, ben, chatId, write, idOf };
}

test("what I erase for myself stays with the other, though it disappears, and goes from my other devices", async () => {
  const { server, ada, ben, chatId, write, idOf } = await twoWhoseWordsDisappear();
  const tablet = await ada.openSecondDevice();
  await write("Ben has yet to see this");
  await write("Ada keeps this");
  await eventually(() => textsOf(tablet, ben)).toHaveLength(2);
  await eventually(() => textsOf(ben, ada)).toHaveLength(2);

  // The two erase crosswise: Ada drops the first text and Ben the second, so a notice that reached
  // the partner as well would leave a list empty.
  await ada.eraseForMe({ account: ada.userNumber, chatId }, [
    await idOf("Ben has yet to see this"),
  ]);
  await ben.eraseForMe({ account: ben.userNumber, chatId }, [await idOf("Ada keeps this")]);
  await Promise.all([ada, ben].map(allTold));
  // The last check reads Ben's list once, without waiting, so a notice still under way would go
  // unnoticed unless the phones had caught up first.
  for (const phone of [ada, ben, tablet]) await caughtUp(server, phone);
  for (const phone of [ada, tablet]) {
    await eventually(() => textsOf(phone, ben)).toEqual(["Ada keeps this"]);
  }
  expect(await textsOf(ben, ada)).toEqual(["Ben has yet to see this"]);
});

test("word that a message has run out takes only what was seen", async () => {
  const { server, ada, ben, write, idOf } = await twoWhoseWordsDisappear();
  await write("seen");
  await write("unseen");
  await eventually(() => textsOf(ben, ada)).toEqual(["seen", "unseen"]);
  const [seen] = await rowsOf(ben, ada);
  if (seen) await ben.startClock(seen);
  await eventually(() => rowWith(ada, ben, "seen")).toMatchObject({ isBubbleMsgSeen: true });

  // The notice names both messages, so only the receiver's own record of what was seen can spare
  // the second.
  const content = [await idOf("seen"), await idOf("unseen")];
  for (const [from, to] of [
    [ada, ben],
    [ben, ada],
  ] as const) {
    await sendByHand(from, to, { type: EMsgTypes.deleteMessageForMe, content });
    await caughtUp(server, to);
    expect(await textsOf(to, from)).toEqual(["unseen"]);
  }
});
