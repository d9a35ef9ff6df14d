/*
 * Checks when a banner, a tapped notification or an incoming call may reach the screen, and that
 * each leads to the right chat at most once. The tests replace functions on a phone's
 * `controlPorts` with mocks, which stand for the screens, and drive the phone through
 * `globalState`, `chatInFront` and `callState`. For a notification, the tapped push id is put into
 * `setPushId` and `checkPushClicked` follows it: it looks up the chat, makes sure that the user
 * hasn't moved on meanwhile, and opens it. Several tests hold up or step into that lookup, since
 * its waiting time is where a newer choice can be overrun.
 */
import { eventually, say } from "@testing/phones/chatting";
import { chattingPair, friendOn, open, server, withServer } from "@testing/phones/controlling";
import { expect, test, vi } from "vitest";

withServer();

test("a banner opens its chat when tapped, and never shows during a call or behind the lock", async () => {
  const { ada, bob, chatId } = await chattingPair();
  // Resolves to true, which means that the banner was tapped, so each banner shown would go on to
  // open the chat.
  const showBanner = vi.fn(async () => true);
  const openQuickChat = vi.fn();
  const inCall = vi.fn();
  Object.assign(bob.controlPorts, { showBanner, openQuickChat });
  bob.subscribeTo(bob.EListners.inCallMessageNotification, inCall);
  const message = { conversationId: chatId, created: "1", time: "1", type: "text", content: "" };
  const friend = await friendOn(bob, ada);
  const announce = () => bob.messagesService.initInAppNotification(message, friend, { chatId });

  for (const state of ["showedPinModal", "reversPinEnabled"] as const) {
    bob.globalState[state] = true;
    // The state can be put back right after this call, because the lock is checked before the
    // announcement first waits for anything.
    announce();
    bob.globalState[state] = false;
  }
  bob.callState.set({ answerdCall: true });
  announce();
  bob.callState.set({ answerdCall: false });
  expect(showBanner).not.toHaveBeenCalled();
  // Three announcements have run by now, but the two behind the lock end before the call is even
  // looked at. Only the one during the call reaches this listener.
  expect(inCall).toHaveBeenCalledOnce();

  announce();
  await eventually(() => openQuickChat).toHaveBeenCalledExactlyOnceWith(chatId, friend, {
    isFromBanner: true,
  });
  // The banner gets a profile made from the friend's record, while `openQuickChat` gets the record
  // itself. Her secret key must not turn up anywhere in the banner's request.
  expect(JSON.stringify(showBanner.mock.calls)).not.toContain(friend?.secretKey);
});

test("a tapped notification opens its chat only once the lock is lifted", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const openQuickChat = vi.fn();
  Object.assign(bob.controlPorts, { openQuickChat });
  await bob.dbService.addConvoPushIdByConvoId(chatId, "CHAT_1");
  // Her chat is open, under her profile.
  bob.globalState.currentChat = chatId;
  Object.assign(bob.globalState, { setPushId: "CHAT_1", showedPinModal: true });
  await bob.messagesService.checkPushClicked();
  // The check must leave the push id in place while the phone is locked, or the tap would be lost
  // and the next check would have nothing to follow.
  expect(openQuickChat).not.toHaveBeenCalled();

  bob.globalState.showedPinModal = false;
  await bob.messagesService.checkPushClicked();
  expect(openQuickChat).toHaveBeenCalledExactlyOnceWith(
    chatId,
    expect.objectContaining({ userNumber: ada.userNumber, userName: "Ada" }),
    { isFromBanner: true },
  );
  expect(bob.globalState.setPushId).toBeNull();

  // A first message, of which the phone has heard nothing but the push.
  const cleo = await open("Cleo");
  // With Bob's socket closed, Cleo's message stays on the server. The push id is therefore read
  // from the server's store, and his phone has to find out the chat and the friend from it.
  bob.transport.disconnectSocket();
  const { conversationId } = await say(cleo, bob, "Hi");
  const { pushId } = server.store.conversations.find(bob.userNumber, conversationId) ?? {};
  bob.globalState.setPushId = pushId ?? null;
  await bob.messagesService.checkPushClicked();
  const friend = expect.objectContaining({ userNumber: cleo.userNumber });
  // Ada's chat was opened through the same mock earlier, so only the last call is compared.
  expect(openQuickChat).toHaveBeenLastCalledWith(conversationId, friend, {
    isFromBanner: true,
  });
});

test("a tapped notification opens no chat over the one in which somebody has begun to write", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const openQuickChat = vi.fn();
  Object.assign(bob.controlPorts, { openQuickChat });
  await bob.dbService.addConvoPushIdByConvoId(chatId, "CHAT_1");
  bob.globalState.setPushId = "CHAT_1";
  // Not awaited, so that another chat comes to the front while the tap is still being followed.
  // The tap is then dropped and its id cleared, so that it can't open the chat later.
  const followed = bob.messagesService.checkPushClicked();
  bob.chatInFront.set(`chat_room_${ada.userNumber}_999999999`);
  await followed;
  expect(openQuickChat).not.toHaveBeenCalled();
  expect(bob.globalState.setPushId).toBeNull();
});

test("whoever has chosen another chat before a tapped notification could be followed stays with that", async () => {
  const { bob, chatId } = await chattingPair();
  const openQuickChat = vi.fn();
  Object.assign(bob.controlPorts, { openQuickChat });
  const { noteChoice, noteEntry } = await import("@/core/state/chatInFront");
  await bob.dbService.addConvoPushIdByConvoId(chatId, "CHAT_1");
  // Does the same tap twice, with and without a choice after it. The second round shows that the
  // choice, and not the set-up, kept the chat closed in the first.
  async function tapAnd(goOn: () => void): Promise<void> {
    noteEntry();
    bob.globalState.setPushId = "CHAT_1";
    goOn();
    await bob.messagesService.checkPushClicked();
  }
  await tapAnd(noteChoice);
  expect(openQuickChat).not.toHaveBeenCalled();
  await tapAnd(() => {});
  expect(openQuickChat).toHaveBeenCalledOnce();
});

// Each case gives the push id of the second tap and whether that tap is followed before or after
// the first one's lookup ends. In the last case both taps mean the same chat, which must open once
// and not be dropped as outdated.
test.each([
  ["opens alone", "CHAT_2", "first"],
  ["opens alone, though it waits until the first has led nowhere", "CHAT_2", "last"],
  ["opens its chat, which may be the same", "CHAT_1", "first"],
])("a notification that is tapped right after another %s", async (_, second, followed) => {
  const cleo = await open("Cleo");
  const { bob, chatId } = await chattingPair();
  const { conversationId } = await say(cleo, bob, "Hi");
  // The chat has to be stored on Bob's phone before a push id can be added to it.
  await eventually(() => bob.dbService.getConversationsbyId(conversationId)).not.toBeNull();
  const chats: Record<string, string> = { CHAT_1: chatId, CHAT_2: conversationId };
  for (const [pushId, id] of Object.entries(chats)) {
    await bob.dbService.addConvoPushIdByConvoId(id, pushId);
  }
  const openQuickChat = vi.fn();
  Object.assign(bob.controlPorts, { openQuickChat });
  const { noteEntry, noteTap } = await import("@/core/state/chatInFront");
  const { checkPushClicked } = bob.messagesService;
  let find = () => {};
  // The real function is kept before the spy replaces it, so that the delayed lookup can still
  // return the real chat.
  const { getConversationsbyId } = bob.dbService;
  // Only the first lookup is held until `find` is called. Later ones go straight to the database,
  // which lets the second tap overtake the first.
  vi.spyOn(bob.dbService, "getConversationsbyId").mockImplementationOnce(async (...key) => {
    await new Promise<void>((resolve) => {
      find = resolve;
    });
    return getConversationsbyId(...key);
  });
  noteEntry();
  noteTap("CHAT_1", chatId);
  const first = checkPushClicked();
  noteEntry();
  noteTap(second, chats[second] ?? "");
  if (followed === "first") await checkPushClicked();
  // The held lookup must have begun by now. Until then `find` is the empty function, and calling
  // it would release nothing.
  find();
  await first;
  // Follows the second tap where that hasn't happened yet. Where it has, this call must not open
  // the chat again.
  await checkPushClicked();
  expect(openQuickChat.mock.calls.map(([opened]) => opened)).toEqual([chats[second]]);
});

test("a tapped notification that is asked for twice is followed once, and isn't before its chat opens", async () => {
  const { bob, chatId } = await chattingPair();
  const { isTapFollowed } = await import("@/core/state/chatInFront");
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  // The opening stays unfinished until `open` is called, so the test can look at the state in
  // between.
  const openQuickChat = vi.fn(() => opened);
  Object.assign(bob.controlPorts, { openQuickChat });
  await bob.dbService.addConvoPushIdByConvoId(chatId, "CHAT_1");
  bob.globalState.setPushId = "CHAT_1";
  isTapFollowed.set(false);
  const { checkPushClicked } = bob.messagesService;
  const followed = Promise.all([checkPushClicked(), checkPushClicked()]);
  await expect.poll(() => openQuickChat.mock.calls).toHaveLength(1);
  // The chat has been asked for but isn't open yet, so the tap doesn't count as followed.
  expect(isTapFollowed.get()).toBe(false);
  open();
  await followed;
  expect([openQuickChat.mock.calls.length, isTapFollowed.get()]).toEqual([1, true]);
});

test("a row that is tapped while a notification's group is read calls that off", async () => {
  const bob = await open("Bob");
  const openQuickGroupChat = vi.fn();
  Object.assign(bob.controlPorts, { openQuickGroupChat });
  const { noteChoice } = await import("@/core/state/chatInFront");
  const chatId = "111222333_1700000000000";
  await bob.dbService.addConversation({ chatId, isGroup: true, pushId: "GROUP_1" });
  // Read before the spy is set, since the mock has to return the real group after noting the
  // choice.
  const group = await bob.dbService.getConversationsbyId(chatId);
  vi.spyOn(bob.dbService, "getConversationsbyId").mockImplementationOnce(async () => {
    // The choice falls inside the lookup: after the tap was taken up and before its group is
    // known. A check made only at the start would miss it.
    noteChoice();
    return group;
  });
  bob.globalState.setPushId = "GROUP_1";
  await bob.messagesService.checkPushClicked();
  expect(openQuickGroupChat).not.toHaveBeenCalled();
  expect(bob.globalState.setPushId).toBeNull();
});

test("a tapped notification of the group on screen is not followed again at a later unlock", async () => {
  const bob = await open("Bob");
  const openQuickGroupChat = vi.fn();
  Object.assign(bob.controlPorts, { openQuickGroupChat });
  const chatId = "111222333_1700000000000";
  await bob.dbService.addConversation({ chatId, isGroup: true, pushId: "GROUP_1" });

  bob.globalState.setPushId = "GROUP_1";
  bob.chatInFront.set(chatId);
  await bob.messagesService.checkPushClicked();
  // Bob goes back to his list, locks the phone and unlocks it.
  bob.chatInFront.set("");
  // Had the first check kept the push id because the group was already on screen, this one would
  // open the group again.
  await bob.messagesService.checkPushClicked();
  expect(openQuickGroupChat).not.toHaveBeenCalled();
});

test("a group's notification leads to the group, though a friend has given her own chat its token", async () => {
  const { bob, chatId } = await chattingPair();
  const [openQuickChat, openQuickGroupChat] = [vi.fn(), vi.fn()];
  Object.assign(bob.controlPorts, { openQuickChat, openQuickGroupChat });
  const group = "111222333_1700000000000";
  // Both chats now carry the same token, and the friend's chat got it first. The token alone can't
  // tell them apart, so `tappedChatId` has to decide.
  await bob.dbService.addConvoPushIdByConvoId(chatId, "GROUP_1");
  await bob.dbService.addConversation({ chatId: group, isGroup: true, pushId: "GROUP_1" });
  Object.assign(bob.globalState, { setPushId: "GROUP_1", tappedChatId: group });
  await bob.messagesService.checkPushClicked();
  expect(openQuickGroupChat).toHaveBeenCalledExactlyOnceWith(group, { isFromBanner: true });
  expect(openQuickChat).not.toHaveBeenCalled();
});

test("a call waits behind the lock until its caller hangs up", async () => {
  const bob = await open("Bob");
  const { processCall, handleCallEvents } = bob.messagesService;
  const rings = vi.fn();
  bob.subscribeTo(bob.incomingCallChannel, rings);
  const from = "111111111";
  const request = { from, data: { caller: { name: "Ada" }, isAudioCall: true, id: 7 } };

  bob.globalState.showedPinModal = true;
  await processCall(request);
  // Somebody else's hanging up must leave the waiting call alone; only the caller's own clears it.
  // The id 7 from the request is kept as the text "7".
  handleCallEvents({ action: "callFinished", from: "222222222" });
  expect(bob.callState.get().isIncomingCallData).toMatchObject({ friendId: from, id: "7" });
  handleCallEvents({ action: "callFinished", from });
  expect(bob.callState.get().isIncomingCallData).toBeNull();

  bob.globalState.showedPinModal = false;
  await processCall({ from, data: {} });
  // Covers two cases: the call that came while the phone was locked, and the request with empty
  // data after the lock was lifted.
  expect(rings).not.toHaveBeenCalled();
  await processCall(request);
  expect(rings).toHaveBeenCalledExactlyOnceWith(bob.callState.get().isIncomingCallData);
});
