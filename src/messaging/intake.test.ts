/*
 * Checks how a phone takes in messages that come live, wait on the server, or were held by the
 * phone itself. The main test sends a long list of message types to two devices of one person, one
 * online and one away, and expects the same rows and calls on both. The others look at a batch
 * with broken entries and unknown senders, at a wipe that was missed, and at messages stored while
 * the app was closed.
 */
import {
  type Chatter,
  caughtUp,
  chatOf,
  envelopeFor,
  eventually,
  type HandMade,
  openChatter,
  rowsOf,
  say,
  sendByHand,
  textsOf,
  twoFriends,
  waitingOn,
} from "@testing/phones/chatting";
import { expect, test } from "vitest";
import { EMsgTypes as Type } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import type { MessageRecord } from "@/wire/records/message";
import { idOfNote } from "@/wire/time";

const DAY = 86_400_000;
const FILE = "https://files.example/f/1";

/** One message of every type, with the fields that its row must end up with, if it leaves one. */
function everyKind(own: string, stickerUrl: string): [HandMade, Partial<MessageRecord>?][] {
  // Two days before Ben's own message, so that even the text dated a day later than the rest is
  // older than his.
  const start = Number(own) - 2 * DAY;
  // Gives the id of the message at that place in the list, as long as the message doesn't set its
  // own. Later entries use it to point back: `id(0)` is the first text and `id(3)` the picture.
  const id = (offset: number) => String(start + offset);
  const call = (name: string) => ({ id: name, dateAdded: id(0), status: "ended" });
  const sticker = { stickerName: "wave", extenshion: ".png", stickerUrl };
  const picture = { path: FILE, text: "new caption" };
  // The order is part of the test. The first text, "typo", is edited to "mended" further down, and
  // is then sent again under its old id, which must not bring "typo" back. An entry put in among
  // the first five would shift the ids that later ones refer to. An erase "for me" from a friend
  // names two of these rows and Ben's own text, and all three must stay.
  const kinds: [HandMade, Partial<MessageRecord>?][] = [
    [
      { type: Type.text, sealed: "typo" },
      { content: "mended", edited: true },
    ],
    [
      { type: Type.text, sealed: "regretted" },
      { content: "", isMsgDeleted: true },
    ],
    [{ type: Type.text, sealed: "fleeting", messageType: "bubble", duration: 5 }, {}],
    [
      { type: Type.image, sealed: { path: FILE, text: "old" } },
      { content: JSON.stringify(picture) },
    ],
    [{ type: Type.vemmoMediaFile, sealed: FILE }, { vemmoMeta: "file key" }],
    [{ type: Type.text, sealed: "same id as his own", created: own }, { isMine: false }],
    [
      { type: Type.voice, sealed: FILE, metaData: '{"allowDownload":true}' },
      { allowDownload: true },
    ],
    [{ type: Type.file, sealed: FILE }, { isMediaDownloaded: false }],
    [{ type: Type.multiImages, sealed: [FILE, FILE] }, {}],
    [{ type: Type.sticker, sealed: sticker }, { content: JSON.stringify(sticker) }],
    [{ type: Type.shareContact, sealed: { userNumber: "999999998" } }, {}],
    [{ type: Type.groupLink, sealed: { link: FILE } }, {}],
    [{ type: Type.screenShot }, { isMsgSent: true }],
    [{ type: Type.addedByQRCode }, { renderTime: false }],
    [{ type: Type.missedCall, sealed: { id: "missed", status: "missed" } }, { renderTime: false }],
    [
      { type: Type.acceptedCall, sealed: { callDuration: 9, logData: call("long") } },
      { renderTime: true },
    ],
    [{ type: Type.acceptedCall, sealed: call("log only") }],
    [{ type: Type.text, content: "bm90IGNpcGhlcnRleHQ=" }],
    [{ type: Type.keyChanged }],
    [{ type: Type.editMessage, sealed: { created: id(0), content: "mended" } }],
    [{ type: Type.deleteMessages, content: [id(1)] }],
    [{ type: Type.deleteMessageForMe, content: [id(0), id(2), own] }],
    [{ type: Type.editMessage, sealed: { created: id(3), content: "new caption" } }],
    [{ type: Type.vemmoMeta, sealed: { created: id(4), key: "file key" } }],
    [{ type: Type.reaction, content: { created: id(0), emoji: "sad" } }],
    [{ type: Type.reaction, content: { created: id(0), emoji: "heart" } }],
    [{ type: Type.reaction, content: { created: id(3), emoji: "heart" } }],
    [{ type: Type.reaction, content: { created: id(3), type: "remove" } }],
    [{ type: Type.text, sealed: "typo", created: id(0), time: id(0) }],
    [
      { type: Type.file, sealed: FILE, isDeleted: true, imageMetaData: '{"fileName":"will.pdf"}' },
      { content: "", imageMetaData: expect.not.objectContaining({ fileName: "will.pdf" }) },
    ],
    [{ type: Type.text, sealed: "next day", time: id(DAY) }, { showDayChangeBanner: true }],
  ];
  // The message is spread last, so a `created` or `time` of its own wins over the one from its
  // place. Without that, "same id as his own" wouldn't share Ben's id.
  return kinds.map(([message, row], index) => [
    { created: id(index), time: id(index), ...message },
    row,
  ]);
}

/** These messages came in behind a newer one, and each alone starts another day than that. */
const withoutDays = ({ rows, ...outcome }: Awaited<ReturnType<typeof outcomeOn>>) => ({
  ...outcome,
  rows: rows.map(({ showDayChangeBanner, ...row }) => row),
});

/**
 * Reduces a phone's data to what two devices must agree on. The row's own id and the time of
 * delivery are left out, as is what the phone's owner wrote, and the call ids are sorted because
 * their order isn't compared.
 */
async function outcomeOn(phone: Chatter, partner: Chatter) {
  const rows = await rowsOf(phone, partner);
  const calls = await phone.dbService.getUserData("callLogs");
  return {
    rows: rows.filter(({ isMine }) => !isMine).map(({ id, deliveredTime, ...row }) => row),
    calls: calls.map((call) => recordFrom(call).id).sort(),
  };
}

test("the same messages leave the same rows, whether they come live or have waited", async () => {
  const { server, ada, ben } = await twoFriends();
  const away = await ben.openSecondDevice();
  const { created: own } = await say(ben, ada, "his own");
  await caughtUp(server, away);
  // From here on the same messages reach Ben's phone one by one, and wait on the server for this
  // device.
  await away.goOffline();

  const kinds = everyKind(own, "https://stickers.example/art/wave.png");
  for (const [message] of kinds) await sendByHand(ada, ben, message);
  // "next day" is sent last, so once it shows, the ones before it have had their turn.
  await eventually(() => textsOf(ben, ada)).toContain("next day");
  await away.goOnline();
  await caughtUp(server, away);

  const live = await outcomeOn(ben, ada);
  // An accepted call is stored under an id derived from the time of its message, not under that
  // time itself.
  const idOf = ({ type, created }: HandMade) =>
    type === Type.acceptedCall ? idOfNote(String(created)) : created;
  // Kinds without expected fields leave no row of their own and drop out here. As the lists must
  // have the same length, an unexpected row fails the test as well.
  const expected = kinds.flatMap(([message, row]) =>
    row ? { type: message.type, created: idOf(message), ...row } : [],
  );
  expect(live.rows).toMatchObject(expected);
  // Of four reactions one is left: on the first text "heart" replaced "sad", and on the picture
  // the "heart" was taken back.
  expect(live.rows.map(({ reactions }) => reactions).filter((map) => map.heart ?? map.sad)).toEqual(
    [{ heart: [ada.userNumber] }],
  );
  // "log only" is in the call log though it left no row in the chat.
  expect(live.calls).toEqual(["log only", "long", "missed"]);
  expect(withoutDays(await outcomeOn(away, ada))).toEqual(withoutDays(live));
  expect(await textsOf(away, ada)).toContain("his own");
  for (const phone of [ben, away]) {
    // Three calls are logged, but the count on both devices comes to one.
    await eventually(() => phone.appStore.getState().callLogsCount).toBe(1);
  }
});

test("a batch ends whatever becomes of its chats, and lets go only of what is dealt with", async () => {
  const { server, ada, ben } = await twoFriends();
  const stranger = await openChatter(server, "Cleo");
  // Cleo's phone under a number that has no account on this server, so a lookup of the sender
  // can't succeed even once Ben is online.
  const gone = { ...stranger, userNumber: "999999998" };
  await ben.goOffline();
  await say(ada, ben, "from a friend");
  await say(stranger, ben, "from a stranger");
  const addressee = { account: ben.userNumber, udid: ben.device.info.uniqueId };
  for (const [sender, type] of [
    [gone, Type.text],
    [ada, "fromANewerApp"],
  ] as const) {
    const { conversationId, message: body } = await envelopeFor(sender, ben, {
      type,
      content: "x",
    });
    // Put straight into Ben's inbox, since these two messages are meant to reach his phone
    // whatever the server would say to them.
    const item = { conversationId, created: body.created, kind: `message ${type}`, body };
    server.store.inbox.put(addressee, { ...item, sender: sender.userNumber });
  }
  // Read anew from the server at each call, and limited to messages, as other kinds of notice may
  // wait there too.
  const waiting = () => waitingOn(server, ben).filter(({ kind }) => kind.startsWith("message"));

  // With the wire cut, nobody can say who the two unknown senders are.
  await ben.messagesService.processAllMessages([null, {}, ...waiting().map(({ body }) => body)]);
  // The batch reports its end in spite of a null, an empty object, a type it doesn't know and two
  // senders it can't look up. Otherwise the app would go on waiting for it.
  expect(ben.appStore.getState().isSocketProcessed).toEqual({
    isProcessed: true,
    processedIds: [],
  });
  expect(await textsOf(ben, ada)).toEqual(["from a friend"]);
  // Cleo's text isn't shown yet, but it mustn't be lost either: it appears below, once the server
  // can say who she is.
  expect(await textsOf(ben, stranger)).toEqual([]);

  await ben.goOnline();
  await caughtUp(server, ben);
  // Still a single row, though this text was already taken in before the connection came back.
  expect(await textsOf(ben, ada)).toEqual(["from a friend"]);
  expect(await textsOf(ben, stranger)).toEqual(["from a stranger"]);
  expect(await textsOf(ben, gone)).toEqual([]);
});

test("a wipe by the reverse PIN that he missed spares what was written after it", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "before");
  await caughtUp(server, ben);
  await ben.goOffline();
  // The wipe is sent between the two texts while Ben is away, so he gets it late, together with
  // "after". It has to go by when it was sent, not by when it arrives.
  const { message } = await envelopeFor(ada, ben, { type: Type.reversePinTriggered });
  await ada.socketService.askServer("REVERSE_PIN_TRIGGERED", {
    friends: [ben.userNumber],
    message,
  });
  await say(ada, ben, "after");

  await ben.goOnline();
  await caughtUp(server, ben);
  expect(await textsOf(ben, ada)).toEqual(["after"]);
  // The wipe empties the chat but leaves the chat itself in place.
  expect(await ben.dbService.getConversationsbyId(chatOf(ada, ben))).not.toBeNull();
});

test("messages that the phone held while the app was closed are taken in, then let go", async () => {
  const { ada, ben } = await twoFriends();
  const { message } = await envelopeFor(ada, ben, { type: Type.text, sealed: "held" });
  const { conversationId, content, created, type, user } = message;
  // Writes the row directly into the table of held messages, with the content still sealed, so
  // that the call below finds it as it would after a start of the app.
  await ben.dbService.ExecuteQuery(
    "WRITE",
    "INSERT INTO s_messages (conversationId, content, created, type, user) VALUES (?, ?, ?, ?, ?)",
    [conversationId, content, created, type, user],
  );

  await ben.messagesService.startProcessingMessagesFromBackground();
  expect(await textsOf(ben, ada)).toEqual(["held"]);
  // A row left here would be taken in again at the next start.
  expect(await ben.dbService.getUnProcessedMessages()).toEqual([]);
});
