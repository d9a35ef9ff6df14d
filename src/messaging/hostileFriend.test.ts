/*
 * Checks that a friend who sends made-up or misdated events can't change what a phone holds beyond
 * her own share of a chat. The main test builds a scene of three people, takes a snapshot of Ben's
 * data, then delivers one forgery after another and compares with the snapshot each time. It runs
 * once through the server and once straight into Ben's handlers, so that the phone's own checks
 * are tested as well as the server's. The smaller tests after it cover ids and dates that lie
 * ahead, mass erasures, and calls that name other people.
 */
import {
  caughtUp,
  chatOf,
  envelopeFor,
  eventually,
  type HandMade,
  noteCall,
  openChatter,
  rowsOf,
  rowWith,
  say,
  sendByHand,
  textsOf,
  twoFriends,
  waitingOn,
} from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { groupMessage } from "@testing/raw/rawGroups";
import { expect, test } from "vitest";
import {
  EConvoType,
  EGroupEvents,
  EGroupTypes,
  EScoketEvents,
  EUPDATEUSERINFO,
  ESocketChatConfigEvents as Kind,
  EMsgTypes as Type,
} from "@/wire/enums";
import { idOfNote } from "@/wire/time";

/**
 * Stands in Ben's call log for a call from Ada. Mallory's forged missed calls reuse it, and the
 * entry must stay as it was.
 */
const CALL_WITH_ADA = "call-1";

/** Ada and Ben have a chat. Mallory is Ben's friend too, and knows every id in it. */
async function setScene() {
  const { server, ada, ben } = await twoFriends();
  const mallory = await openChatter(server, "Mallory");
  await befriend(ben, mallory);
  const fromAda = await say(ada, ben, "from Ada");
  const toAda = await say(ben, ada, "to Ada");
  const toMallory = await say(ben, mallory, "to Mallory");
  // The time is fixed because it is also the message's id: a forged edit later names it to point
  // this voice note at another file.
  const voice = { type: Type.voice, created: "1700000000000", sealed: "https://files.example/1" };
  await sendByHand(mallory, ben, voice);
  // In his chat this line stands on Ben's own side.
  const call = { id: noteCall(server, ben, mallory), from: ben.userNumber };
  // Kept apart from the sealed part because a forgery needs the time alone: the row of the call is
  // stored under an id derived from it, and a text is then sent under that same id.
  const placed = { type: Type.acceptedCall, created: "1700000000001" };
  await sendByHand(mallory, ben, {
    ...placed,
    sealed: { callDuration: { secs: 9 }, logData: call },
  });
  const read = { type: Type.text, created: "1700000000002", sealed: "I owe you ten" };
  await sendByHand(mallory, ben, read);
  // Receipts come in on their own. One that arrived after the snapshot would change a row and look
  // like the work of a forgery, so both are awaited here.
  for (const [partner, text] of [
    [ada, "to Ada"],
    [mallory, "to Mallory"],
  ] as const) {
    await eventually(async () => (await rowWith(ben, partner, text))?.deliveredTime).toBeTruthy();
  }
  // Four rows with Mallory: Ben's text, her voice note, the call and her text. Together with the
  // two rows of Ada's chat, they show that the scene has settled before the snapshot.
  await eventually(() => rowsOf(ben, mallory)).toHaveLength(4);
  await eventually(() => rowsOf(ben, ada)).toHaveLength(2);
  await ben.dbService.addCallLog({
    id: CALL_WITH_ADA,
    from: ada.userNumber,
    receiver: ben.userNumber,
  });
  const ids = [fromAda.created, toAda.created, toMallory.created];
  return { ada, ben, mallory, ids, fromAda, toAda, toMallory, voice, placed, read };
}

type Scene = Awaited<ReturnType<typeof setScene>>;

/**
 * One event as it would go over the wire, with the fields that it carries. Both ways of delivery
 * take it in this form.
 */
interface Forgery {
  event: string;
  payload: Record<string, unknown>;
  /** Only the server can tell this forgery from the real event. */
  needsServer?: boolean;
}

/**
 * Builds the whole set before the first one is delivered. Each key serves as the name of the case:
 * it goes into the text sent after the forgery and into the message of a failed comparison, so
 * keys have to differ.
 */
async function forgeries(scene: Scene): Promise<Record<string, Forgery>> {
  const { ada, ben, mallory, ids, fromAda, toAda, toMallory, voice, placed, read } = scene;
  const chatId = chatOf(ada, ben);
  // In her own chat Mallory may erase for everyone, as either member may.
  const theirIds = [fromAda.created, toAda.created];
  // Forgeries that claim to belong to the chat of Ada and Ben carry its id. The cases differ in
  // where they put it, inside the message or on the envelope around it, since the phone has to
  // distrust both places.
  const inTheirs = { conversationId: chatId };
  // Makes an envelope from Mallory to Ben. What is given as `outside` concerns the envelope and
  // not the message in it, which lets a case contradict itself, for instance a plain text inside
  // an envelope typed as the server's delete, or an envelope whose message is null.
  const chat = async (message: HandMade, outside = {}): Promise<Forgery> => ({
    event: EScoketEvents.chatConfig,
    payload: await envelopeFor(mallory, ben, message, outside),
  });
  // Names the foreign chat in both places. As `outside` is spread last, a case can still replace
  // the envelope's fields.
  const theirs = (message: HandMade, outside = {}) =>
    chat({ ...message, ...inTheirs }, { ...inTheirs, ...outside });
  // Makes an event about a whole chat, by default that of Ada and Ben. The spread is shallow: the
  // case with half a second replaces `conversation` as a whole, and so has to give the chat's id
  // twice, once at the top and once within.
  const convo = (type: string, fields = {}): Forgery => ({
    event: EScoketEvents.convoConfig,
    payload: {
      type,
      from: mallory.userNumber,
      to: ben.userNumber,
      chatId,
      conversation: { chatId, offlineLockedBy: ada.userNumber, bubbleMessageTimer: 5 },
      ...fields,
    },
  });
  // Marks events whose content alone doesn't betray them, such as an envelope that gives Ada as
  // its sender. The way that goes past the server leaves these out.
  const onlyServer = (forgery: Forgery) => ({ ...forgery, needsServer: true });
  const asAda = { user: ada.userNumber, sender: ada.userNumber };
  // A sticker whose name and address agree: "a" with ".png" matches the end of "art/a.png". Each
  // sticker case below changes one of the two, so that a refusal can be traced to that part.
  const sticker = {
    stickerName: "a",
    extenshion: ".png",
    stickerUrl: "https://stickers.example/art/a.png",
  };
  const lock = { offlineLocked: true, offlineLockedBy: ada.userNumber };
  const change = { udid: "hers", isDeleteData: true };

  return {
    "a text as Ada": await theirs({ type: Type.text, sealed: "lie", ...asAda }),
    "an envelope from Ada": onlyServer(
      await theirs({ type: Type.screenShot, ...asAda }, { from: ada.userNumber }),
    ),
    "a text under the id of a call that he has placed": await chat({
      created: idOfNote(placed.created),
      type: Type.text,
      sealed: "lie",
    }),
    "other words for a text that he has read": await chat({ ...read, sealed: "lie" }),
    "a text in the clear": await chat({ type: Type.text, content: "lie" }),
    "a delete in their chat": await theirs({ type: Type.deleteMessages, content: ids }),
    "a delete that names their chat inside only": await chat({
      type: Type.deleteMessages,
      content: theirIds,
      ...inTheirs,
      ...asAda,
    }),
    "a delete of their ids in her own chat": await chat({
      type: Type.deleteMessages,
      content: theirIds,
    }),
    "a reaction to a message that never was": await chat({
      type: Type.reaction,
      content: { created: "1700000000003", emoji: "sad" },
    }),
    "a reaction that is none": await chat({
      type: Type.reaction,
      content: { created: toMallory.created, emoji: "__proto__" },
    }),
    "an erase as Ben's own device": await chat({
      type: Type.deleteMessageForMe,
      content: ids,
      user: ben.userNumber,
      sender: ben.userNumber,
      receiver: ben.userNumber,
    }),
    "an edit of Ben's text": await chat({
      type: Type.editMessage,
      sealed: { created: toMallory.created, content: "lie" },
    }),
    "an edit that points her voice note at a file of his": await chat({
      type: Type.editMessage,
      sealed: { created: voice.created, content: "Yarvo/private.jpg" },
    }),
    "a picture that is a file of his": await chat({
      type: Type.image,
      sealed: "Yarvo/private.jpg",
    }),
    "an album that is the whole path of a file of his": await chat({
      type: Type.multiImages,
      sealed: `${ben.globalState.directoryUrl}/private.jpg`,
    }),
    "a call that he has never placed": await chat({
      type: Type.acceptedCall,
      sealed: { callDuration: { secs: 9 }, logData: { id: "made up", from: ben.userNumber } },
    }),
    "a call that he has never placed, and she hasn't answered": await chat({
      type: Type.missedCall,
      sealed: { id: "made up", from: ben.userNumber, status: "missed" },
    }),
    "a missed call under the id of his call with Ada": await chat({
      type: Type.missedCall,
      sealed: { id: CALL_WITH_ADA, status: "missed" },
    }),
    "a missed call under that id outside, and none inside": await chat({
      type: Type.missedCall,
      sealed: { id: CALL_WITH_ADA, logData: { from: mallory.userNumber, status: "missed" } },
    }),
    "a missed call under that id, and nothing inside": await chat({
      type: Type.missedCall,
      sealed: { id: CALL_WITH_ADA, logData: "-" },
    }),
    "a picture of herself that he would fetch from her own server": onlyServer(
      await chat({ type: Type.userPrivacy, content: { imageUrl: "https://tracker.example/me" } }),
    ),
    "a file that climbs": await chat({ type: Type.file, sealed: "https://x.example/../../db" }),
    "a sticker that climbs": await chat({
      type: Type.sticker,
      sealed: { ...sticker, stickerName: "../../db" },
    }),
    "a sticker in the place of another": await chat({
      type: Type.sticker,
      sealed: { ...sticker, stickerName: "b" },
    }),
    "a sticker from her own server": await chat({
      type: Type.sticker,
      sealed: { ...sticker, stickerUrl: "https://tracker.example/a.png" },
    }),
    "a reaction to Ada's text": await chat({
      type: Type.reaction,
      content: { created: fromAda.created, emoji: "sad" },
    }),
    "a failure of the text to Ada": await chat({
      type: Type.messageNotDelivered,
      content: toAda.created,
    }),
    "a timer started on it": await chat({ type: Type.bubbleMessageSeen, content: toAda.created }),
    "a lock on their chat": await theirs({ type: Type.offlineLock, content: lock }),
    "their chat emptied": await theirs({ type: Type.conversationDeleted, content: "true" }),
    "their chat wiped": await theirs({ type: Type.text }, { type: Kind.REVERSE_PIN_TRIGGERED }),
    "the server's delete": await theirs(
      { type: Type.text },
      { type: Kind.DELETE_MESSAGE_ARRAY, ids },
    ),
    "their chat marked read": await theirs({ type: Type.text }, { type: Type.messageSeen }),
    "their push token replaced": await theirs(
      { type: Type.keyChanged },
      { pushToken: "CHAT_hers", syncPushToken: true },
    ),
    "a block by the operator": onlyServer(
      await chat(
        { type: Type.adminAction, content: { isBlocked: true } },
        { type: Kind.ADMIN_ACTION },
      ),
    ),
    "content that is no list": await chat({ type: Type.deleteMessages, content: "{" }),
    "a type out of the prototype": await chat({ type: "constructor" }),
    "no message at all": await chat({ type: Type.text }, { message: null }),
    "their chat deleted": convo(EConvoType.DELETEFOREVEYONE),
    "their chat locked": convo(EConvoType.OFFLINELOCK),
    "their timer set": convo(EConvoType.UPDATE_BUBBLE_TIMER),
    "half a second as the timer of her own chat": convo(EConvoType.UPDATE_BUBBLE_TIMER, {
      chatId: chatOf(ben, mallory),
      conversation: { chatId: chatOf(ben, mallory), bubbleMessageTimer: 0.5 },
    }),
    "a device change as a chat event": convo(EConvoType.DEVICE_CHANGED, change),
    "a device change": onlyServer({
      event: EScoketEvents.DEVICE_CHANGED,
      payload: { to: ben.userNumber, ...change },
    }),
    "Ada's key replaced": onlyServer({
      event: EScoketEvents.UPDATE_USER_REAL_TIMEINFO,
      payload: {
        type: EUPDATEUSERINFO.PuBLIC_KEY,
        from: ada.userNumber,
        to: ben.userNumber,
        data: { publicKey: mallory.publicKey },
      },
    }),
  };
}

/**
 * Recognises the texts that the main test sends after each forgery. They do get stored in
 * Mallory's chat, and would make every comparison fail if they were counted.
 */
const isProbe = (content: string) => content.startsWith("after ");

/**
 * Collects what the forgeries aim at: the account, both chats, the friend record of Ada, calls and
 * reactions. The deep copy matters, since a snapshot that shared objects with the running app
 * would change along with them and hide a difference. Of Mallory's friend record and chat just the
 * picture and the timer are taken.
 */
async function holdings({ ada, ben, mallory }: Scene) {
  return structuredClone({
    account: ben.globalState.currentUser,
    withAda: await rowsOf(ben, ada),
    theirChat: await ben.dbService.getConversationsbyId(chatOf(ada, ben)),
    ada: await ben.dbService.getFriendByNumber(ada.userNumber),
    calls: await ben.dbService.getUserData("callLogs"),
    reactions: await ben.dbService.getUserData("reactions"),
    pictureOfMallory: (await ben.dbService.getFriendByNumber(mallory.userNumber))?.imageUrl,
    timerOfMallory: (await ben.dbService.getConversationsbyId(chatOf(ben, mallory)))
      ?.bubbleMessageTimer,
    withMallory: (await rowsOf(ben, mallory)).filter(({ content }) => !isProbe(content)),
  });
}

/**
 * Two ways to deliver the same forgery. The first waits for the server's answer, whatever it says.
 * The second hands the payload to Ben's handlers, as if the server had let it through.
 */
const ways: Record<string, (scene: Scene, forgery: Forgery) => Promise<unknown>> = {
  "through the server": ({ mallory }, { event, payload }) =>
    mallory.socketService.askServer(event, payload),
  "past a server that checks nothing but who is sending": async ({ ben }, forgery) => {
    // The handlers are taken off their object and called without it, so they must not depend on
    // `this`.
    const { chatConfigEventReceived, processConversationListner } = ben.messagesService;
    // Nothing is delivered in this case, but the test still sends its text and compares.
    if (forgery.needsServer) return;
    const isChat = forgery.event === EScoketEvents.chatConfig;
    await (isChat ? chatConfigEventReceived : processConversationListner)(forgery.payload);
  },
};

test.each(Object.entries(ways))("a friend's forgeries %s change nothing", async (_, deliver) => {
  const scene = await setScene();
  const { ben, mallory } = scene;
  // Taken once for the whole run. A change that slipped in at one forgery would therefore also
  // fail the comparisons after it, and the first name reported is the one to look at.
  const before = await holdings(scene);

  for (const [name, forgery] of Object.entries(await forgeries(scene))) {
    await deliver(scene, forgery);
    // An ordinary text follows each forgery. Once it is there, Ben's phone has had its turn with
    // the forgery too, and a comparison any earlier might pass just because nothing had been
    // handled yet. It also proves that a malformed event doesn't stop the messages behind it.
    await sendByHand(mallory, ben, { type: Type.text, sealed: `after ${name}` });
    await eventually(() => textsOf(ben, mallory)).toContain(`after ${name}`);
    expect(await holdings(scene), name).toEqual(before);
  }
});

test("no id keeps the other devices from hearing what has been read, or marks more than that", async () => {
  const { server, ada, ben } = await twoFriends();
  const tablet = await ben.openSecondDevice();
  // This id, read as a time in milliseconds, lies in the year 2286, far above that of any message
  // written during the test.
  const ahead = { type: Type.text, sealed: "from the future", created: "9999999999999" };
  await sendByHand(ada, ben, ahead);
  await eventually(() => textsOf(tablet, ada)).toHaveLength(1);
  await caughtUp(server, tablet);
  await tablet.goOffline();

  // Ben has read up to the id ahead while the tablet is away, so the notice has to wait for it on
  // the server. If the tablet took it as "read up to 9999999999999", the text "news", which has a
  // present-day id, would count as read too.
  ben.messagesService.emitSeenMessageEvent(chatOf(ada, ben), ahead.created);
  await eventually(() => waitingOn(server, tablet)).toHaveLength(1);
  await say(ada, ben, "news");
  await tablet.goOnline();
  await caughtUp(server, tablet);
  // A row without `renderTime` hasn't been read on that device.
  const unread = async () => (await rowsOf(tablet, ada)).filter(({ renderTime }) => !renderTime);
  await eventually(unread).toMatchObject([{ content: "news" }]);

  // An id of a thousand digits, to see that its length doesn't keep the notice of reading from the
  // tablet. Before the notice, "news" and this call are unread there; afterwards nothing is.
  const id = "9".repeat(1000);
  await sendByHand(ada, ben, { type: Type.missedCall, sealed: { id } });
  await eventually(() => rowsOf(ben, ada)).toHaveLength(3);
  await eventually(unread).toHaveLength(2);
  const call = await ben.dbService.getConversationLastMessage(chatOf(ada, ben));
  ben.messagesService.emitSeenMessageEvent(chatOf(ada, ben), call?.created ?? "", id);
  await eventually(unread).toEqual([]);
});

test("an erasure dated ahead doesn't sort one's questions to others behind their answers", async () => {
  const { ada, ben, mallory } = await setScene();
  // Nine seconds ahead: enough to tell apart from the time that the test itself takes.
  const upTo = Date.now() + 9000;
  const chatId = chatOf(ben, mallory);
  const erasure = { type: EConvoType.DELETEFOREVEYONE, conversation: { chatId }, upTo };
  await mallory.socketService.askServer(EScoketEvents.convoConfig, erasure);
  await sendByHand(mallory, ben, { type: Type.conversationDeleted, created: upTo });
  await eventually(() => rowsOf(ben, mallory)).toEqual([]);
  const question = await say(ben, ada, "question");
  // Had the erasure moved Ben's clock for new messages, the question would be dated about 9000 ms
  // ahead and an answer from Ada would sort above it. The 1000 ms leave room for small steps that
  // keep ids unique.
  expect(Number(question.created)).toBeLessThan(Date.now() + 1000);
});

test("whoever erases what never was fills no phone with it", async () => {
  const { ada, ben } = await twoFriends();
  // The second list starts 10,000 after the first, which is 9000 long, so no id is named twice.
  for (const first of [1_700_000_000_000, 1_700_000_010_000]) {
    const content = Array.from({ length: 9000 }, (_, index) => String(first + index));
    await sendByHand(ada, ben, { type: Type.deleteMessages, content });
  }
  // An ordinary text, sent last, shows that the chat still works after both lists.
  await say(ada, ben, "after that");
  await eventually(() => textsOf(ben, ada)).toEqual(["after that"]);
  const markers = await ben.dbService.getUserData("erasedMessages");
  expect(markers?.length).toBe(20_000);
});

test("a call that a friend reports is between the two, whomever he names", async () => {
  const { ada, ben } = await twoFriends();
  // Neither number belongs to Ada or Ben, and the name isn't Ada's. The log has to take the two
  // people from the chat in which the report came, not from these fields.
  const named = { from: "999999998", receiver: "999999997", callerName: "The bank" };
  const missed = { ...named, id: "1", status: "missed" };
  // The two kinds carry the log at different depths: a missed call is the log itself, while an
  // ended one has it under `logData`. Both paths have to replace the names.
  const talk = { callDuration: { secs: 9 }, logData: { ...named, id: "2" } };
  await sendByHand(ada, ben, { type: Type.missedCall, sealed: missed });
  await sendByHand(ada, ben, { type: Type.acceptedCall, sealed: talk });
  const between = { caller: ada.userNumber, receiver: ben.userNumber, callerName: "Ada" };
  await eventually(() => ben.dbService.getAllCallLogs()).toMatchObject([between, between]);
});

test("a group that its founder dates ahead stands below later words", async () => {
  const { server, ada, ben } = await twoFriends();
  // The id of a group is also read as a time, here one in 2286.
  const groupId = "9999999999999";
  const config = (type: EGroupTypes, fields: object) =>
    ada.socketService.askServer(EGroupEvents.GROUP_CONFIG, { type, groupId, ...fields });
  await config(EGroupTypes.CREATE_GROUPV4, { groupName: "Look here" });
  const message = groupMessage(EGroupTypes.REQUEST_ADD_USER);
  await config(EGroupTypes.REQUEST_ADD_USER_V4, { userNumbers: [ben.userNumber], message });
  // Once his phone has taken the invitation in, another device knows the group by its description alone.
  const { groupPosts } = server.store;
  await eventually(() => groupPosts.hasWaiting(ben.userNumber, groupId)).toBe(false);
  // The tablet is opened after the invitation has left the server's queue, so it can't learn the
  // group's place in the list from that message.
  const tablet = await ben.openSecondDevice();
  const listed = async () => (await tablet.dbService.getConversations()).map((it) => it.chatId);
  await eventually(listed).toContain(groupId);
  await say(ada, ben, "after that");
  await eventually(() => textsOf(tablet, ada)).toEqual(["after that"]);
  // The list starts with the latest chat. Sorted by the time in its id, the group would stay on
  // top of Ada's newer text.
  expect(await listed()).toEqual([chatOf(ada, ben), groupId]);
});

test("a call that a friend dates ahead stands below later ones", async () => {
  const { ada, ben } = await twoFriends();
  const talk = (id: string) => ({
    type: Type.acceptedCall,
    sealed: { callDuration: { secs: 9 }, logData: { id, from: ada.userNumber } },
  });
  // The call "ahead" arrives first but bears the far later time. The log lists the latest call
  // first, so going by the claimed time would put it above "later".
  await sendByHand(ada, ben, { ...talk("ahead"), created: "9999999999999" });
  await sendByHand(ada, ben, talk("later"));
  const calls = async () => (await ben.dbService.getAllCallLogs()).map(({ id }) => id);
  await eventually(calls).toEqual(["later", "ahead"]);
});
