/*
 * Exercises the storing of messages through `dbService` and reads the rows back to compare them.
 * Drafts made by `own` and `received` carry a number that sets their time, and `at` gives the same
 * moment for the expectations. The first group checks what a new message brings with it, the
 * second what happens when its id is known already, the third what a caller's older copy may
 * change. Besides the database, the cases depend on who is signed in, which chat is in front and
 * whether somebody is looking at the phone.
 */
import { FRIEND, ME, OTHER, phone, signInAs, withFreshDatabase } from "@testing/database";
import { at, CHAT, GROUP, OTHER_CHAT, own, read, received, store } from "@testing/messages";
import { afterEach, describe, expect, test } from "vitest";
import { prefService } from "@/core/prefs";
import { chatInFront } from "@/core/state/chatInFront";
import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import type { MessageDraft } from "@/wire/records/message";
import { findRow } from "../engine/execute";

withFreshDatabase();
// The chat in front is state outside the database. Left set, it could make a message of a later
// case count as read.
afterEach(() => {
  chatInFront.set("");
});

const HOUR = 3_600_000;
const picture = (path: string) => ({ type: "image", content: { path, text: "Look" } });

describe("a new message", () => {
  // In the expectation, `read` stands for `renderTime` and `dot` for `dotBadge`. A reaction has
  // both set: it never makes a chat unread, and the dot alone announces it. The ADD_USER line
  // bears the friend as its author, yet its `sender` is this account, so it counts as an own deed
  // and is read at once.
  test.each<
    [
      string,
      MessageDraft,
      { read: boolean; dot: boolean },
      { open?: true; alone?: true; answered?: true }?,
    ]
  >([
    ["a friend's text", received(1), { read: false, dot: false }],
    ["a text in the open chat", received(1), { read: true, dot: false }, { open: true }],
    [
      "a text in a chat that was left open",
      received(1),
      { read: false, dot: false },
      { open: true, alone: true },
    ],
    [
      "somebody whom this account has let in",
      received(1, { type: "ADD_USER", metaData: { sender: ME, receiver: FRIEND } }),
      { read: true, dot: false },
    ],
    ["an own text", own(1), { read: true, dot: false }],
    ["a note to self", own(1, { conversationId: createChatID(ME, ME) }), { read: true, dot: true }],
    ["a reaction", received(1, { type: "reaction" }), { read: true, dot: true }],
    ["a missed call", received(1, { type: "acceptedCall" }), { read: false, dot: false }],
    [
      "an answered call",
      received(1, { type: "acceptedCall" }),
      { read: true, dot: false },
      { answered: true },
    ],
  ])("is read and dotted as it should be: %s", async (_name, draft, expected, when = {}) => {
    if (when.open) chatInFront.set(CHAT);
    // Both settings must be made before the message is added, since `addMessages` judges whether
    // the chat is in sight before it first waits. An open chat with nobody looking leaves the
    // message unread.
    phone.setAttention(!when.alone);
    await dbService.addMessage(draft, { callNotMissed: when.answered });
    expect(await read(draft)).toMatchObject({ renderTime: expected.read, dotBadge: expected.dot });
  });

  test("gets the day banner first in its chat and after midnight", async () => {
    // The numbers are milliseconds. Eleven hours on is still the same day and thirteen hours on is
    // the next, so this holds only if the first moment lies between 11:00 and 13:00 by the local
    // clock.
    const drafts = [received(0), received(11 * HOUR), received(13 * HOUR)];
    await store(...drafts);
    const stored = await Promise.all(drafts.map(read));
    expect(stored.map((message) => message.showDayChangeBanner)).toEqual([true, false, true]);
  });

  test("moves its chat up, which a notice and a second copy don't", async () => {
    // Moving a chat up is a plain UPDATE, so without this row there would be nothing to move.
    await dbService.addConversation({ chatId: CHAT, updated: at(0) });
    await store(received(1), received(2), received(1), received(3, { type: "offlineLock" }));

    // The row, the cached conversation and the preview are written separately, so each place is
    // asked. The text at 2 decides all three; the repeated text at 1 and the lock at 3 change
    // none.
    expect((await findRow("conversations", { chatId: CHAT }))?.updated).toBe(at(2));
    expect((await dbService.getConversationsbyId(CHAT))?.updated).toBe(at(2));
    expect(dbService.getLastMessageForChatInPreferences(CHAT)?.created).toBe(at(2));
  });

  test("leaves neither its words nor its keys in the preferences", async () => {
    await store(received(1, { content: "secret", mediaHash: "secret", nmk: "secret" }));
    // Finding the time proves that a preview was written under this key, without which the missing
    // secret would say nothing.
    expect(prefService.getSetting(`lastMessage_${CHAT}_${ME}`)).toContain(at(1));
    expect(prefService.getSetting(`lastMessage_${CHAT}_${ME}`)).not.toContain("secret");
  });

  test("stays with the account that was signed in when it came", async () => {
    // Deliberately not awaited: the account is taken before the first wait, so the switch to OTHER
    // falls while the message is still being written.
    const storing = dbService.addMessage(received(1));
    signInAs(OTHER);
    await storing;
    expect(await dbService.getAllMessages()).toEqual([]);
    expect(dbService.getLastMessageForChatInPreferences(CHAT)).toBeNull();
    signInAs(ME);
    expect(await dbService.getAllMessages()).toHaveLength(1);
  });

  // Each pair holds what comes in and what is stored. The leading `/documents/` is cut off, a bare
  // path becomes an object with an empty text, and several images stay a list. An ordinary
  // sender's `action` is dropped, whereas the marketing number's `button` is kept as `buttonText`.
  test.each<[Partial<MessageDraft>, unknown]>([
    [
      { type: "image", content: "/documents/Yarvo/a.jpg" },
      { path: "Yarvo/a.jpg", text: "" },
    ],
    [picture("https://files.test/a"), { path: "https://files.test/a", text: "Look" }],
    [
      { type: "multiImages", content: ["/documents/Yarvo/a.jpg", "b.jpg"] },
      ["Yarvo/a.jpg", "b.jpg"],
    ],
    [
      { type: "video", content: { path: "a", action: "action:Pay" } },
      { path: "a", text: "" },
    ],
    [
      { type: "video", content: { path: "a", button: "Go" }, user: OFFICIAL_NUMBERS.marketing },
      { path: "a", text: "", imageunclickable: "disable", buttonText: "Go", action: null },
    ],
  ])("has its media content stored in one form: %j", async (fields, content) => {
    await store(received(1, fields));
    expect(JSON.parse((await read(received(1, fields))).content)).toEqual(content);
  });

  // Three of these have a path that climbs with `..`, one of them inside JSON text. The voice
  // message has a harmless path, but is refused with an object as its content.
  test.each<Partial<MessageDraft>>([
    picture("Yarvo/../../databases/Yarvo.sqlite"),
    { type: "document", content: "../library/secrets" },
    { type: "multiImages", content: JSON.stringify(["Yarvo/a.jpg", "Yarvo/../b"]) },
    { type: "voice", content: { path: "Yarvo/a.m4a" } },
  ])("is refused, and not reported as stored: %j", async (fields) => {
    // It has to be an error: an "alreadyStored" would let the caller take the message for kept.
    await expect(dbService.addMessage(received(1, fields))).rejects.toThrow();
    expect(await dbService.getAllMessages()).toEqual([]);
  });
});

describe("a message with a known id", () => {
  // All three share the id `at(1)`. Only chat and author tell them apart, so the edit must reach
  // the friend's message alone.
  test("stands beside the stored one when chat or author differ", async () => {
    const drafts = [
      own(1, { content: "mine" }),
      received(1, { content: "his" }),
      received(1, { conversationId: OTHER_CHAT, user: OTHER, content: "hers" }),
    ];
    await store(...drafts);
    await dbService.updateMessagebyId(received(1, { content: "his, edited" }));
    const stored = await Promise.all(drafts.map(read));
    expect(stored.map(({ content }) => content)).toEqual(["mine", "his, edited", "hers"]);
  });

  // A missing author is stored as NULL, and SQLite treats NULLs in a unique index as different
  // from each other. The pair of notices therefore tests more than the pair of texts does.
  test("is stored once when it comes twice at the same moment, with or without an author", async () => {
    const notice = received(2, { user: undefined, type: "keyChanged" });
    const drafts = [received(1), received(1), notice, notice];
    const outcomes = await Promise.all(drafts.map((draft) => dbService.addMessage(draft)));
    expect(outcomes).toEqual(["stored", "alreadyStored", "stored", "alreadyStored"]);
    expect(await dbService.getAllMessages()).toHaveLength(2);
  });

  test("is told from the new ones beside it, which move the chat", async () => {
    await dbService.addConversation({ chatId: CHAT, updated: at(0) });
    await store(received(2));
    await dbService.getAnddeleteMessagesByArrayIdsForMe(CHAT, [at(2)]);
    // The preview must let go of the erased message at 2, or the one at 1 would count as held up
    // behind it and couldn't move the chat.
    await dbService.setLastMessageOnMessageDelete(CHAT);
    const lock = received(3, { type: "offlineLock" });
    // The text at 2 is the newest that could move the chat, but it was erased and isn't stored
    // again. The lock at 3 moves nothing, so the place falls to the text at 1, by a second write
    // after the inserts.
    const outcomes = await dbService.addMessages([received(1), received(2), lock]);
    expect(outcomes).toEqual(["stored", "alreadyStored", "stored"]);
    expect((await findRow("conversations", { chatId: CHAT }))?.updated).toBe(at(1));
    expect(dbService.getLastMessageForChatInPreferences(CHAT)?.created).toBe(at(1));
  });

  test("moves no chat and becomes no preview when it was held up until a later one was here", async () => {
    await dbService.addConversation({ chatId: CHAT, updated: at(0) });
    await store(own(3), received(2));
    expect((await findRow("conversations", { chatId: CHAT }))?.updated).toBe(at(3));
    expect(dbService.getLastMessageForChatInPreferences(CHAT)?.created).toBe(at(3));
  });

  test("brings the content that could not be decrypted, and keeps reactions and the timer", async () => {
    const sealed = received(1, {
      conversationId: GROUP,
      content: "c2VhbGVk",
      isDecryptionFailed: true,
    });
    await store(sealed);
    // Neither the reaction nor the timer is in the drafts that follow, so a merge that wrote the
    // whole row would lose them.
    await dbService.updateMessageReactionsByCreated(await read(sealed), { like: [ME] });
    await dbService.setBubbleMessageStartTime(sealed, at(5));
    expect(await dbService.getDecryptionFailureMessages()).toMatchObject([{ groupId: GROUP }]);

    // The readable copy replaces the sealed content. The sealed one then comes once more, and
    // mustn't undo that.
    await store({ ...sealed, content: "Hello", isDecryptionFailed: false }, sealed);
    expect(await read(sealed)).toMatchObject({
      content: "Hello",
      isDecryptionFailed: false,
      reactions: { like: [ME] },
      bubbleMessageAddedTime: at(5),
    });
  });

  const sent = received(1, { ...picture("https://files.test/a"), metaData: { viewOnce: true } });
  test.each<[string, () => Promise<unknown>]>([
    ["deleted", () => dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, [at(1)])],
    ["run out", () => dbService.updateMessageIsSeenBit(sent)],
    ["opened", () => dbService.updateViewOnceOpened(sent)],
    ["edited", () => dbService.updateMessagebyId({ ...sent, ...picture("b"), edited: true })],
    [
      "downloaded",
      () =>
        dbService.updateMessagebyId({ ...sent, ...picture("Yarvo/a"), isMediaDownloaded: true }),
    ],
  ])("leaves alone one that has been %s", async (_state, advance) => {
    await store(sent);
    await advance();
    const before = await read(sent);
    // The changed `mediaHash` would show up in the row if this copy were merged into it.
    await store({ ...sent, mediaHash: "another key" });
    expect(await read(sent)).toEqual(before);
  });
});

describe("writing a message back", () => {
  test("changes what the caller changed and nothing else", async () => {
    const draft = own(1, {
      ...picture("Yarvo/a.jpg"),
      metaData: { replyingTo: at(0) },
      duration: 30,
    });
    await store(draft);
    const held = await read(draft);
    // Comes between the reading of `held` and its writing back, so `held` knows nothing of the
    // delivery and mustn't undo it.
    await dbService.updateMessageLastDelivered({
      conversationId: CHAT,
      content: at(1),
      created: at(2),
    });
    const before = await read(draft);

    // Of the two fields changed here only the translation may arrive; `isMsgSent` isn't taken from
    // a caller's copy.
    await dbService.updateMessagebyId({ ...held, translatedText: "Schau", isMsgSent: false });
    expect(await read(draft)).toEqual({ ...before, translatedText: "Schau" });
  });

  test("doesn't bring back one that was deleted meanwhile", async () => {
    await store(received(1));
    const held = await read(received(1));
    await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, [at(1)]);
    // `held` still has the old content, which would return if the write didn't heed the deletion.
    await dbService.updateMessagebyId(held);
    expect(await read(held)).toMatchObject({ content: "", metaData: { deletedBy: FRIEND } });
  });
});

test("the notice of a changed key isn't repeated", async () => {
  // Both calls start before either has finished, so looking for a notice first and inserting it in
  // a later step could add two.
  const added = [1, 2].map(() => dbService.addKeyChangedMessageIfNeeded(CHAT));
  expect(await Promise.all(added)).toEqual([true, false]);
  // The list has to match in length too, which proves that there is a single notice. Its author is
  // stored as NULL and read as an empty string.
  expect(await dbService.getMessagebyChatId(CHAT)).toMatchObject([
    { type: "keyChanged", user: "" },
  ]);
});
