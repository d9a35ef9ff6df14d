/*
 * Exercises the opening of chats on simulated phones. Each test starts with Ada on a server, opens
 * chats or asks about calls through her commonService, and compares the navigation moves that were
 * recorded, along with unread counts, alerts or stored records where they matter. What may go on
 * after a call has resolved is polled with `eventually`.
 */
import { chatOf, eventually } from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { adaOnServer, openServices } from "@testing/phones/services";
import { expect, onTestFinished, test } from "vitest";
import { ECALLSTATES, EGroupTypes, EMsgTypes } from "@/wire/enums";

const STRANGER = { userNumber: "555000111" };

/**
 * Leaves Ada with one unread text from Ben. The count is polled, as the message may reach her only
 * after Ben's sending has resolved.
 */
async function withUnreadText() {
  const { server, ada } = await adaOnServer();
  const ben = await openServices(server, "Ben");
  await befriend(ada, ben);
  const chatId = chatOf(ada, ben);
  await ben.messagesService.sendText({ to: ada.userNumber, text: "hello" });
  await eventually(() => ada.dbService.getConversationsCountbyId(chatId)).toBe(1);
  return { ada, ben, chatId, partner: { userNumber: ben.userNumber } };
}

test("a quick opening hands over the first page, once, and reads the chat on every device", async () => {
  const { ada, ben, chatId, partner } = await withUnreadText();
  const tablet = await ada.openSecondDevice();
  await tablet.dbService.addConversation({ chatId });
  // The tablet's count is set by hand, so that the zero at the end shows that the reading on the
  // phone has reached it.
  tablet.dbService.setChatCountInPreferences(chatId, 1);
  // The name is stored with quotation marks inside the value, yet must be in force without them,
  // as the check of globalState shows.
  ada.prefService.setSetting(`globalChatColors_${ada.userNumber}`, '"originalDark"');
  await ada.dbService.updateConversationsbyId(chatId, { background: '{"color":"#123"}' });

  const tap = () => ada.commonService.openQuickChat(chatId, partner, { isFromMessageHome: true });
  await Promise.all([tap(), tap()]);

  // Matching an array also compares its length, so a second push from the double tap would fail
  // here.
  expect(ada.moves).toMatchObject([
    {
      type: "push",
      routeName: "chat",
      params: {
        hasOlder: false,
        isFromMessageHome: true,
        chat: { messages: [{ content: "hello" }] },
        conv: { isSpam: { [ada.userNumber]: false, [ben.userNumber]: false } },
        chatBackground: { color: "#123" },
      },
    },
  ]);
  expect(ada.globalState).toMatchObject({ currentChat: chatId, globalChatColors: "originalDark" });
  // A banner that is tapped within the same second is no second tap.
  await ada.commonService.openQuickChat(chatId, partner, { isFromBanner: true });
  expect(ada.moves).toHaveLength(2);
  // The chat is in front and the route hasn't moved on, so this tap adds no move.
  await tap();
  expect(ada.moves).toHaveLength(2);
  // Whoever has gone on from there, say to share something, means the next chat that he chooses.
  ada.globalState.currentRoute = "groupLink";
  await tap();
  expect(ada.moves).toHaveLength(3);
  // Left again at once, it opens at once.
  ada.globalState.currentChat = "";
  await tap();
  expect(ada.moves).toHaveLength(4);
  await eventually(() => ada.dbService.getConversationsCountbyId(chatId)).toBe(0);
  await eventually(() => tablet.dbService.getChatCountInPreferences(chatId)).toBe(0);
});

test("what has come since a finger touched the row is on the first page", async () => {
  const { ada } = await adaOnServer();
  const chatId = ada.commonService.createChatID(STRANGER.userNumber);
  await ada.dbService.addConversation({ chatId });
  const { onChatChange } = await import("@/core/chats/chatChanges");

  // The touch starts a reading while the chat is still empty. A first page kept from then would
  // lack the message that is added below.
  ada.commonService.readTouched(chatId);
  // Listening begins before the message is written; otherwise the change could pass unheard and
  // the test would wait for it in vain.
  const heard = new Promise<void>((resolve) => {
    onTestFinished(onChatChange(chatId, resolve, { parts: ["messages"] }));
  });
  const message = { type: EMsgTypes.text, created: "1", time: "1", content: "new" };
  await ada.dbService.addMessage({ conversationId: chatId, ...message });
  await heard;
  await ada.commonService.openQuickChat(chatId, STRANGER);

  expect(ada.moves).toMatchObject([{ params: { chat: { messages: [{ content: "new" }] } } }]);
});

test("whoever chooses a tab or a row while a chat is read means that, and the next tap counts at once", async () => {
  const { ada } = await adaOnServer();
  const chatId = ada.commonService.createChatID(STRANGER.userNumber);
  const { noteChoice } = await import("@/core/state/chatInFront");
  // Not awaited, since the choice has to fall while this chat is still being read. Only the second
  // chat may then show up among the moves.
  const reading = ada.commonService.openQuickChat(chatId, STRANGER);
  noteChoice();
  const meant = ada.commonService.createChatID("555000222");
  await Promise.all([reading, ada.commonService.openQuickChat(meant, { userNumber: "555000222" })]);
  expect(ada.moves).toMatchObject([{ params: { chatId: meant } }]);
});

test("under the decoy PIN no road leads into a chat, and nothing is marked read", async () => {
  const { ada, chatId, partner } = await withUnreadText();
  // Set only after the text has arrived, so there is an unread count that an opening could wrongly
  // clear.
  ada.setConcealing(true);
  await ada.commonService.openQuickChat(chatId, partner);
  await ada.commonService.openChat(chatId, partner);
  await ada.commonService.openGroupChat(chatId);
  await ada.commonService.updateNotificationBadge();

  expect(ada.moves).toEqual([]);
  // The database keeps its count of 1 while the badge is set to 0: the unread message is hidden,
  // not read.
  expect(await ada.dbService.getConversationsCountbyId(chatId)).toBe(1);
  expect(ada.device.acts.at(-1)).toEqual(["setBadgeCount", 0]);
});

test("a chat that is still being read as an update stops the app doesn't count as read", async () => {
  const { ada, chatId, partner } = await withUnreadText();
  const opening = ada.commonService.openQuickChat(chatId, partner);
  // The opening has begun but isn't awaited yet, so the hold falls in the middle of it.
  ada.setHeldUp(true);
  await opening;
  expect(ada.globalState.currentChat).toBe("");
  expect(ada.dbService.getChatCountInPreferences(chatId)).toBe(1);
});

test("a damaged wallpaper doesn't keep a chat shut, and no secret travels to the screen", async () => {
  const { ada, ben, chatId, partner } = await withUnreadText();
  await ada.dbService.updateConversationsbyId(chatId, { background: "{broken" });
  await ada.commonService.openChat(chatId, partner, { isSpam: true });

  expect(ada.moves).toMatchObject([
    { key: `chat${chatId}`, params: { isSpam: true, conv: { otherUser: { userName: "Ben" } } } },
  ]);
  const friend = await ada.dbService.getFriendByNumber(ben.userNumber);
  // The moves are searched as one text, so the key would be found at whatever depth of the params
  // it sat.
  expect(JSON.stringify(ada.moves)).not.toContain(friend?.secretKey);
});

test("somebody who hears from friends only is refused at every tap; the note to self never is", async () => {
  const { ada } = await adaOnServer();
  // The same setting goes into every opening below, Ada's own number included, so only the number
  // can explain why the note to self opens.
  const closed = { allowMessages: ECALLSTATES.FRIENDS };
  const open = (userNumber: string) =>
    ada.commonService.openQuickChat(ada.commonService.createChatID(userNumber), {
      ...closed,
      userNumber,
    });
  // Two taps in a row must give two alerts: a refused opening may not make the next tap look like
  // a repeated one.
  await open(STRANGER.userNumber);
  await open(STRANGER.userNumber);
  await eventually(ada.alerts).toHaveLength(2);
  expect(ada.moves).toEqual([]);

  await open(ada.userNumber);
  expect(ada.moves).toMatchObject([{ params: { conv: { creator: ada.userNumber } } }]);
});

test("the caution comes once, before a group that holds only a request to join", async () => {
  const { ada } = await adaOnServer();
  const chatId = "group-1";
  await ada.dbService.addConversation({ chatId, isGroup: true });
  // Both themes get old colours stored as values. Opening the group converts just the field of the
  // theme in force.
  await ada.dbService.updateConversationsbyId(chatId, {
    chatColorsDark: "{}",
    chatColorsLight: "{}",
  });
  const type = EGroupTypes.REQUEST_TO_JOIN_GROUP;
  await ada.dbService.addMessage({
    conversationId: chatId,
    created: "1",
    time: "1",
    type,
    content: "",
  });
  ada.prefService.setSetting(`QUONCAUTION_${ada.userNumber}`, "false");

  const { noteChoice } = await import("@/core/state/chatInFront");
  // A double tap on the row.
  const slip = ada.commonService.openQuickGroupChat(chatId);
  // Marks the second tap as a new choice, so the first opening gives way and the caution appears
  // once, not twice.
  noteChoice();
  const opened = ada.commonService.openQuickGroupChat(chatId);
  await slip;
  // The second opening can't be awaited yet: it waits for the caution's callback, which is called
  // by hand below.
  await eventually(() => ada.moves).toMatchObject([{ routeName: "QuonCaution" }]);
  const [caution] = ada.moves;
  if (caution?.type === "navigate" && caution.routeName === "QuonCaution")
    caution.params.callback();
  await opened;

  // The request to join is in the database but isn't handed over as a message, so the page is
  // empty.
  expect(ada.moves[1]).toMatchObject({ routeName: "groupChat", params: { messages: [] } });
  expect(await ada.commonService.showFinancialModal()).toBe(true);
  const stored = await ada.dbService.getConversationsbyId(chatId);
  // Which of the two was emptied depends on the theme, hence the sorting: one is blank and the
  // other still "{}".
  expect([stored?.chatColorsDark, stored?.chatColorsLight].sort()).toEqual(["", "{}"]);
});

test("a call is refused for a block or a screenshot lock, which offers the chat instead", async () => {
  const { ada } = await adaOnServer();
  const { getCallAvailability, validateCallAllowed, createChatID } = ada.commonService;
  const chatId = createChatID(STRANGER.userNumber);
  await ada.dbService.addConversation({ chatId, chatLockedFor: { [ada.userNumber]: true } });

  // In the order of the reasons expected below. The third target carries both block flags, and the
  // friend's block wins; the last is a bare chat id, whose lock is found in the cached
  // conversation.
  const targets = [
    undefined,
    "555000222",
    { ...STRANGER, isBlockedByFriend: true, isBlockedByMe: true },
    { ...STRANGER, isBlockedByMe: true },
    chatId,
  ];
  expect(targets.map((target) => getCallAvailability(target).reason)).toEqual([
    "NONE",
    "NONE",
    "BLOCKED_BY_FRIEND",
    "BLOCKED_BY_ME",
    "BLOCKED_ON_SS_FOR_ME",
  ]);

  expect(validateCallAllowed(STRANGER)).toBe(false);
  await eventually(ada.alerts).toHaveLength(1);
  // STRANGER is no stored friend, but it carries a user number and so serves as the friend to open
  // the chat with.
  ada.press("Open chat");
  await eventually(() => ada.moves).toMatchObject([{ params: { chatId } }]);
});
