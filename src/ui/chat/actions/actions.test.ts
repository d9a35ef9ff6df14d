/*
 * Runs the message actions between two test phones, Ada's and Ben's, that talk through a test
 * server, and checks what each then holds. Most tests begin with the same two-message chat, act
 * through the functions merged into each phone, and wait for the other side to agree. Where
 * something must not arrive, a later message is sent first and the phone is left to catch up, so
 * that its absence means more than a delay. The menu table needs no phones and calls the offering
 * function directly.
 */
import { createServer } from "node:http";
import {
  caughtUp,
  chatOf,
  eventually,
  rowsOf,
  rowWith,
  say,
  textsOf,
} from "@testing/phones/chatting";
import { openFriends, openServer } from "@testing/phones/messenger";
import { loadChats, openChatWith } from "@testing/phones/openChats";
import { describe, expect, onTestFinished, test } from "vitest";
import { z } from "zod";
import { createChatID } from "@/wire/chatId";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { friendFrom } from "@/wire/records/friend";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { offeredActions } from "./offered";

/**
 * The modules are imported when this runs and merged into one flat object, so a name exported
 * twice would resolve to the later spread.
 */
async function load() {
  const chatting = await import("@testing/phones/chatting");
  return {
    ...(await chatting.load()),
    ...(await loadChats()),
    ...(await import("@/services/menus/messageActions")),
    ...(await import("../message/erasing")),
    ...(await import("../media/grid/eraseMedia")),
    ...(await import("../reactions/react")),
  };
}

const personPeer = (userNumber: string) =>
  ({ kind: "person", person: friendFrom({ userNumber }) }) as const;

/**
 * Each message is awaited on the other phone before the next is sent, which fixes the order on
 * both: "from Ben", then "from Ada". Tests index and compare rows by that order.
 */
async function twoPhones(settings?: Parameters<typeof openServer>[0]) {
  const server = await openServer(settings);
  const { ada, ben } = await openFriends(server, { load });
  const peer = personPeer(ben.userNumber);
  const adasChat = { chatId: chatOf(ada, ben), me: ada.userNumber, peer };
  await say(ben, ada, "from Ben");
  await eventually(() => textsOf(ada, ben)).toEqual(["from Ben"]);
  await say(ada, ben, "from Ada");
  await eventually(() => textsOf(ben, ada)).toEqual(["from Ben", "from Ada"]);
  return { server, ada, ben, adasChat };
}

// The row called stale is read before anyone reacts and is passed again to each later call, so it
// never shows the reactions already stored.
test("a reaction changes my entry alone, however old the copy that was pressed", async () => {
  const { server, ada, ben } = await twoPhones();
  const [adasChat, bensChat] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
  const [[stale], [bens]] = await Promise.all([rowsOf(ada, ben), rowsOf(ben, ada)]);
  if (!stale || !bens) throw new Error("The chat is empty");
  async function bothHold(reactions: object): Promise<void> {
    await eventually(async () => (await rowWith(ada, ben, "from Ben"))?.reactions).toEqual(
      reactions,
    );
    await eventually(async () => (await rowWith(ben, ada, "from Ben"))?.reactions).toEqual(
      reactions,
    );
  }

  // All three start without waiting for each other. Ada's "sad" is begun before her "heart", so
  // just the heart may remain, next to Ben's "like".
  await Promise.all([
    ben.onReaction(bensChat, bens, "like"),
    ada.onReaction(adasChat, stale, "sad"),
    ada.onReaction(adasChat, stale, "heart"),
  ]);
  await bothHold({ like: [ben.userNumber], heart: [ada.userNumber] });
  await ada.removeReaction(adasChat, stale);
  await bothHold({ like: [ben.userNumber] });

  // The block is written straight to Ada's own database, without a call to the server as in the
  // erasing test further down.
  const noteBlock = (isBlockedByMe: boolean) =>
    ada.dbService.updateFriend({ userNumber: ben.userNumber, isBlockedByMe });
  await noteBlock(true);
  await ada.onReaction(adasChat, stale, "laugh");
  await noteBlock(false);
  // This message is sent after the block is lifted. Once Ben has caught up with it, a laugh still
  // missing on his phone was not merely late.
  await say(ada, ben, "after it");
  await caughtUp(server, ben);
  expect((await rowWith(ada, ben, "from Ben"))?.reactions).toHaveProperty("laugh");
  expect((await rowWith(ben, ada, "from Ben"))?.reactions).not.toHaveProperty("laugh");
});

test("a block leaves nothing but reactions, and a stranger who waits for an answer may still edit", async () => {
  const { ada, ben } = await twoPhones();
  const chat = await openChatWith(ada, ben);
  const { peer, limits, messages } = chat.get();
  const ifPartner = (change: Partial<typeof peer.person>) => ({
    peer: { ...peer, person: { ...peer.person, ...change } },
  });
  const waitsForAnswer = { limits: { ...limits, isUnknownLimitReached: true } };
  const changes = ["answer", EMsgTypes.editMessage, EMsgTypes.reaction] as const;
  // Each pair holds a change to the chat's state and the names still accepted under it. For the
  // stranger, slice(1) drops "answer" and keeps editing and reacting.
  for (const [change, offered] of [
    [{}, changes],
    [ifPartner({ isBlockedByMe: true }), [EMsgTypes.reaction]],
    [ifPartner({ isBlockedByFriend: true }), [EMsgTypes.reaction]],
    [{ ...ifPartner({ imHisFriend: false }), ...waitsForAnswer }, changes.slice(1)],
  ] as const) {
    const state = { ...chat.get(), ...change };
    const isOffered = (name: (typeof changes)[number]) =>
      chat.kind.takesChange(state, name, messages);
    expect(changes.filter(isOffered)).toEqual(offered);
  }
});

describe("erasing", () => {
  test("for everyone reaches either author's messages", async () => {
    const { ada, ben, adasChat } = await twoPhones();
    const rows = await rowsOf(ada, ben);
    for (const row of rows) await ada.deleteMessagesForEveryone(adasChat, [row]);

    // Erased rows stay in the list as empty markers that name who erased them. Both are expected
    // to name Ada, though one message was Ben's.
    const marker = { content: "", isMsgDeleted: true, metaData: { deletedBy: ada.userNumber } };
    expect(await rowsOf(ada, ben)).toMatchObject([marker, marker]);
    await eventually(() => rowsOf(ben, ada)).toMatchObject([marker, marker]);
  });

  test("for everyone reaches the friend however many are chosen at once", async () => {
    const { ada, ben, adasChat } = await twoPhones();
    // Stands in for the user by pressing the button at index 1 as soon as a sheet appears, so it
    // has to be subscribed before eraseMedia runs.
    ada.subscribeTo(ada.EListners.actionSheetShowHide, ({ buttonIndex }) => buttonIndex?.(1));
    // These 10,000 messages, created "1" to "10000", were never sent in the chat. The two real
    // ones come last, so the test passes only if the end of a list of 10,002 still reaches Ben.
    const old = Array.from({ length: 10_000 }, (_, at) => messageFrom({ created: String(at + 1) }));
    await ada.eraseMedia(adasChat.chatId, [...old, ...(await rowsOf(ada, ben))]);
    await eventually(() => textsOf(ben, ada)).toEqual(["", ""]);
  });

  test("for me leaves the friend his copies, and a call in the call list", async () => {
    const { server, ada, ben, adasChat } = await twoPhones();
    const created = String(Date.now());
    // The call belongs to the same chat as the erased messages, and the same object later serves
    // as the key to look it up.
    const call = { conversationId: adasChat.chatId, created, time: created, content: "{}" };
    await ada.dbService.addMessage({ ...call, type: EMsgTypes.missedCall, user: ben.userNumber });
    await ada.deleteMessageForMe(adasChat, await rowsOf(ada, ben));

    expect(await textsOf(ada, ben)).toEqual([]);
    expect(await ada.dbService.getMessagebyCreated(call)).toMatchObject({ showLogInChat: true });
    await say(ada, ben, "after it");
    await caughtUp(server, ben);
    expect(await textsOf(ben, ada)).toEqual(["from Ben", "from Ada", "after it"]);
  });

  test("for everyone is offered where it reaches somebody, so not during his block", async () => {
    const { ada, ben, adasChat } = await twoPhones();
    function isOffered(partner: string, type: EMsgTypes = EMsgTypes.text): boolean {
      const chatId = createChatID(ada.userNumber, partner);
      return ada.mayEraseForEveryone({ chatId }, [messageFrom({ type })]);
    }
    expect(isOffered(ben.userNumber)).toBe(true);
    expect(isOffered(ben.userNumber, EMsgTypes.acceptedCall)).toBe(false);
    // Ada's own number makes the chat with herself, where there is nobody else to reach.
    for (const nobody of [ada.userNumber, "000000123"]) expect(isOffered(nobody)).toBe(false);

    await ben.apiService.blockFriend({ friendNumber: ada.userNumber });
    // Ada fetches Ben's record again because isOffered answers at once from what her phone holds,
    // which must include the block by then.
    await ada.messagesService.getFriendFromServer(ben.userNumber);
    expect(isOffered(ben.userNumber)).toBe(false);
    // The handler counts the options and closes the sheet without pressing anything. Starting at 0
    // makes the test fail if no sheet ever appears.
    let choices = 0;
    ada.subscribeTo(ada.EListners.actionSheetShowHide, ({ options, onActionSheetClose }) => {
      choices = options.length;
      onActionSheetClose?.();
    });
    await ada.eraseMedia(adasChat.chatId, await rowsOf(ada, ben));
    expect(choices).toBe(2);
  });
});

// Each row gives a name, the fields that differ from a plain text, whether the chat is blocked,
// and the expected actions in order. A user and conversation both built from "1" make a chat with
// oneself, which is what adds "forward" to the photo.
test.each<[string, Partial<MessageRecord>, boolean, string]>([
  ["my text", { isMine: true }, false, "copy edit forward reply info erase select"],
  [
    "a disappearing text",
    { messageType: EMsgSendTypes.bubble },
    false,
    "copy reply erase select report",
  ],
  ["my text in a blocked chat", { isMine: true }, true, "copy forward info erase select"],
  ["a contact card", { type: EMsgTypes.shareContact }, false, "reply erase select report"],
  ["a photo", { type: EMsgTypes.image, isMine: true }, false, "reply info erase select"],
  [
    "a photo among my notes",
    { type: EMsgTypes.image, isMine: true, user: "1", conversationId: createChatID("1", "1") },
    false,
    "reply forward info erase select",
  ],
  [
    "a video among them whose file is yet to be made smaller",
    { type: EMsgTypes.video, isMine: true, user: "1", conversationId: createChatID("1", "1") },
    false,
    "reply info erase select",
  ],
])("the menu of %s", (_, fields, isBlocked, expected) => {
  // The fields are spread last, so a row's own type replaces the default text.
  const message = messageFrom({ type: EMsgTypes.text, created: String(Date.now()), ...fields });
  // A block switches off reply and edit together: my text goes from "copy edit forward reply info
  // erase select" to "copy forward info erase select". Flattening drops the group boundaries, so
  // just the order is checked.
  const rows = offeredActions(message, { reply: !isBlocked, edit: !isBlocked }).flat();
  expect(rows.map(({ actionKey }) => actionKey).join(" ")).toBe(expected);
});

test("a translation stays with its message", async () => {
  const service = createServer((_, response) => response.end('{"translatedText":"Good evening"}'));
  onTestFinished(() => void service.close());
  // Port 0 lets the system pick a free one. The parse throws if the address is null or a string,
  // and so has no port.
  const { port } = z.object({ port: z.number() }).parse(service.listen(0).address());
  // The server receives this array while it is empty, since Ada's number is known only once the
  // phones are open. It must be filled in place, as a new array would not reach the server.
  const supportTeam: string[] = [];
  const { ada, ben } = await twoPhones({ translateUrl: `http://127.0.0.1:${port}`, supportTeam });
  supportTeam.push(ada.userNumber);
  const message = await rowWith(ada, ben, "from Ben");
  if (!message) throw new Error("The chat is empty");
  await ada.getContextMenuMethods("translate", message);
  // The row is read again, so the translation has to be stored and not just returned.
  expect(await rowWith(ada, ben, "from Ben")).toMatchObject({ translatedText: "Good evening" });
});
