/*
 * Runs the deletions of messages, chats and calls through `dbService` and checks what they leave
 * in rows, files, preferences and the chat list. Test messages are named by small moments, so an
 * expectation such as `[1, 4]` lists the survivors. Failures are staged with an SQL trigger or a
 * mocked `removeFiles`, to show that a failed row deletion changes nothing while a failed file
 * removal is made up for by `deleteNotedFiles`. Rows of another chat, author or account are often
 * stored beside the target to prove that a deletion stops at its limits.
 */
import { FRIEND, ME, OTHER, signInAs, storeRow, withFreshDatabase } from "@testing/database";
import {
  at,
  CHAT,
  GROUP,
  moments,
  OTHER_CHAT,
  own,
  read,
  received,
  store,
} from "@testing/messages";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { EListners } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { prefService, prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import { chatOfGroups, createChatID } from "@/wire/chatId";
import { ExpectedError } from "@/wire/expected";
import { readRows, write } from "../../engine/execute";

// Several tests compare whole tables, such as all messages or all of `mediaUpdates`, so rows left
// over from an earlier test would fail them.
withFreshDatabase();

/**
 * Reads for the account that is signed in. The sort makes the result independent of query order,
 * but it compares as text: it suits one-digit moments, while 10 would come before 2.
 */
const left = async (chatId = CHAT) => moments(await dbService.getMessagebyChatId(chatId)).sort();
const chatIds = async () => (await dbService.getAllConversations()).map(({ chatId }) => chatId);

describe("deleting for everyone", () => {
  test("leaves a tombstone without words or keys, and gives the rows as they were", async () => {
    // The same word goes into the path, the file name, the keys and later the translation, so a
    // single search of the stored rows finds whichever field the tombstone failed to drop.
    const file = {
      type: "document",
      content: "Yarvo/secret.pdf",
      imageMetaData: { fileName: "secret" },
    };
    const draft = received(1, { ...file, mediaHash: "secret", vemmoMeta: "secret", nmk: "secret" });
    await store(draft, received(2, { messageType: "bubble" }));
    await dbService.updateMessagebyId({ ...draft, translatedText: "secret" });
    const told = vi.fn();
    onTestFinished(subscribeTo(EListners.MESSAGES_DELETED_FOR_EVERYONE, told));

    // Message 2 is to be removed outright, not turned into a tombstone. It is still returned and
    // announced along with message 1.
    const options = { deleter: ME, removeIds: [at(2)] };
    const before = await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(
      CHAT,
      [at(1)],
      options,
    );
    expect(before).toMatchObject([file, { created: at(2) }]);
    const after = await dbService.getAllMessages();
    // `toMatchObject` also compares the length of an array, so this one entry proves that message
    // 2 left no row.
    expect(after).toMatchObject([
      { isDeleted: true, isMsgDeleted: true, metaData: { deletedBy: ME } },
    ]);
    expect(JSON.stringify(after)).not.toContain("secret");
    expect(told).toHaveBeenCalledWith({ chatId: CHAT, ids: [at(1), at(2)] });
  });

  test("marks the replies to it in every encoding, and no others", async () => {
    const quoting = { replyingTo: at(1) };
    await store(
      received(1),
      own(2, { metaData: quoting }),
      own(3, { imageMetaData: quoting }),
      own(4, { metaData: { replyingTo: at(0) } }),
      own(5, { metaData: quoting, conversationId: OTHER_CHAT }),
      received(6, { created: "%" }),
    );
    const reply = { isMessageFor: ME, conversationId: CHAT };
    // Encoded twice, so parsing the column once yields a string and only a second pass reaches
    // `replyingTo`.
    await storeRow("messages", {
      ...reply,
      created: at(7),
      metaData: JSON.stringify(JSON.stringify(quoting)),
    });
    // Contains the word that a text search would look for but can't be parsed. It may neither be
    // marked nor make the whole deletion fail.
    await storeRow("messages", { ...reply, created: at(8), metaData: "replyingTo, but no JSON" });

    // `%` is a real id here and also the wildcard of SQL's LIKE. Put into a pattern unescaped, it
    // would match replies to other messages too, such as 4, which quotes moment 0.
    await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, [at(1), "%"]);
    const marked = (await dbService.getAllMessages()).filter(
      (message) => message.isRepliedMessageDeleted,
    );
    // Reply 4 quotes another message, 5 lies in another chat and 8 holds no JSON, which leaves 2,
    // 3 and 7.
    expect(moments(marked).sort()).toEqual([2, 3, 7]);
  });
});

test("a peer's delete reaches no further than it is allowed", async () => {
  const bubble = { messageType: "bubble" };
  // The two messages of moment 1 share an id and differ in their author, so an id alone doesn't
  // tell which one a peer may delete.
  await store(own(1), received(1), received(2, bubble), received(3), received(4, bubble));
  const elsewhere = received(2, { ...bubble, conversationId: OTHER_CHAT });
  await store(elsewhere);
  for (const seen of [received(2), elsewhere]) {
    await dbService.setBubbleMessageStartTime(seen, at(5));
  }

  await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, [at(1)], { author: FRIEND });
  // Of the three ids only 2 goes: 3 is no bubble, and the bubble 4 was never started. The started
  // bubble with the same id in the other chat stays, since the call names `CHAT`.
  await dbService.getAnddeleteMessagesByArrayIdsForMe(CHAT, [at(2), at(3), at(4)], {
    onlySeen: true,
  });
  expect((await read(own(1))).content).toBe("message 1");
  expect((await read(received(1))).isMsgDeleted).toBe(true);
  // Moment 1 appears twice because the tombstone of the received message is still a row beside the
  // own one.
  expect([await left(), await left(OTHER_CHAT)]).toEqual([[1, 1, 3, 4], [2]]);
});

test("a delete that fails says so, and leaves the message and the chat whole", async () => {
  await dbService.addConversation({ chatId: CHAT });
  await store(received(1));
  // Makes SQLite refuse to delete any row of `messages`, so both deletions below must pass the
  // error on instead of resolving.
  await write("CREATE TRIGGER fail BEFORE DELETE ON messages BEGIN SELECT RAISE(ABORT, 'no'); END");

  await expect(dbService.getAnddeleteMessagesByArrayIds(CHAT, [at(1)])).rejects.toThrow();
  await expect(dbService.deleteConversationsbyId(CHAT)).rejects.toThrow();
  expect((await read(received(1))).content).toBe("message 1");
  expect(await chatIds()).toEqual([CHAT]);
});

test("a member's messages go from one group, a deleted sender's from the account that heard of it", async () => {
  await store(
    received(1, { conversationId: GROUP }),
    own(2, { conversationId: GROUP }),
    received(3),
  );
  await dbService.addMessage(received(4), { account: OTHER });

  // Own message 2 stays because its author is another. With 1 gone, the next call returns 3 alone,
  // and 4 waits until `OTHER` is named as the account.
  expect(moments(await dbService.deleteParticipantMessagesByGroupId(FRIEND, GROUP))).toEqual([1]);
  expect(moments(await dbService.deleteMessagesBySender(FRIEND))).toEqual([3]);
  expect(moments(await dbService.getAllMessages())).toEqual([2]);
  expect(moments(await dbService.deleteMessagesBySender(FRIEND, OTHER))).toEqual([4]);
});

test.each<[string, () => Promise<unknown>]>([
  ["a message", () => dbService.getAnddeleteMessagesByArrayIdsForMe(CHAT, [at(1)])],
  [
    "a message for everyone",
    () => dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, [at(1)]),
  ],
  ["old messages", () => dbService.purgeMessages(ME, 60)],
  ["an account", () => dbService.deleteAllMessageofRemovedAccount(ME)],
])("the file of %s that couldn't go with it goes later", async (_, erase) => {
  const file = "/documents/Yarvo/a.jpg";
  await device.files.write(file, "bytes");
  await store(own(1, { type: "document", content: "Yarvo/a.jpg" }));
  const removal = vi.spyOn(device.files, "removeFiles");
  removal.mockRejectedValue(new ExpectedError("The app was killed"));
  // Has to resolve although the file removal is refused: the deletion itself counts as done, and
  // the path stays noted for `deleteNotedFiles`.
  await erase();
  // Brings the real method back, without which the later pass would be refused as well.
  removal.mockRestore();
  expect(await device.files.exists(file)).toBe(true);

  await dbService.deleteNotedFiles();
  expect(await device.files.exists(file)).toBe(false);
  expect(await readRows("SELECT * FROM mediaUpdates")).toEqual([]);
});

test("a chat's many edits leave room to keep out what is deleted before a backup brings it", async () => {
  // Fills the chat's markers with the ids `1 edit` to `20000 edit`. However many of these there
  // are, they may not crowd out the marker of a deleted message that is added next.
  await write(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 20000)
     INSERT INTO erasedMessages (erasedFor, chatId, messageId, author, erasedAt)
     SELECT ?, ?, i || ' edit', ?, 1 FROM n`,
    [ME, CHAT, FRIEND],
  );
  await dbService.keepOutNamed([[FRIEND, at(1)]], CHAT, ME);
  const deleted = { conversationId: CHAT, created: at(1), user: FRIEND };
  expect(await dbService.isMessageMarked(deleted, ME)).toBe(true);
});

/** Rows of a group, newer than all that is stored. */
const storeMany = (count: number) =>
  write(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
     INSERT INTO messages (isMessageFor, conversationId, created, time, user, type, content)
     SELECT ?, ?, i, i, ?, 'text', 'more' FROM n`,
    [count, ME, GROUP, FRIEND],
  );

test("what a friend may send again for a month stays out with its chat, however much came since", async () => {
  const draft = received(0, { created: String(Date.now()), time: String(Date.now()) });
  await store(draft);
  await storeMany(5001);
  // Giving `seenUpTo` makes `limitsOf` set `keptOutUpTo` to 0, so this erasure has no general
  // limit that keeps messages out. The message needs a marker of its own, even with 5001 rows
  // stored after it.
  await dbService.eraseChatUpTo(CHAT, { upTo: Date.now(), seenUpTo: Date.now() }, ME);
  expect(await dbService.isMessageMarked({ ...draft, user: FRIEND }, ME)).toBe(true);
});

describe("deleting whole chats", () => {
  test("is done before its files are gone, and a kill leaves none of them behind", async () => {
    const picture = { path: "Yarvo/a.jpg", text: "secret" };
    const files = ["a.jpg", "b.jpg", "c.pdf"].map((name) => `/documents/Yarvo/${name}`);
    for (const path of files) await device.files.write(path, "bytes");
    // Covers the three ways in which a row names its files: a path inside an object, a list of
    // paths, and a bare path.
    await store(
      received(1, { type: "image", content: JSON.stringify(picture) }),
      received(2, { type: "multiImages", content: '["Yarvo/b.jpg"]' }),
      received(3, { type: "document", content: "Yarvo/c.pdf" }),
    );
    // A promise runs its executor at once, so `kill` already holds the real `reject` when it is
    // called below.
    let kill = (_: Error) => {};
    const cutShort = new Promise<void>((_, reject) => {
      kill = reject;
    });
    // The removal now hangs, as if the app were stopped in the middle of it. If the erasure waited
    // for its files, the next line would never finish.
    const removal = vi.spyOn(device.files, "removeFiles").mockReturnValue(cutShort);
    // The limit is inclusive: message 3 was written exactly at `upTo` and goes too, which gives
    // the three notes expected below.
    await dbService.eraseChatUpTo(CHAT, { upTo: Number(at(3)) }, ME);
    const notes = await readRows("SELECT * FROM mediaUpdates");
    expect(notes).toHaveLength(3);
    // The picture's caption is part of the same content as its path, and a note that copied the
    // content whole would keep the words of an erased message.
    expect(JSON.stringify(notes)).not.toContain("secret");

    kill(new ExpectedError("The app was killed"));
    // Handles the rejection here, so that it doesn't surface as an unhandled one and fail the run.
    await cutShort.catch(() => {});
    removal.mockRestore();
    await dbService.deleteNotedFiles();
    expect(await device.files.list("/documents/Yarvo")).toEqual([]);
    expect(await readRows("SELECT * FROM mediaUpdates")).toEqual([]);
  });

  test("takes rows, files and preferences, and nothing outside the media folder", async () => {
    const files = ["/documents/Yarvo/a.jpg", "/documents/Yarvo/b.jpg", "/library/keep"];
    for (const path of files) await device.files.write(path, "bytes");
    await dbService.addConversation({ chatId: CHAT });
    await store(received(1, { type: "multiImages", content: ["Yarvo/a.jpg", "Yarvo/b.jpg"] }));
    // Written straight into the table because `cutPath` throws on `..` when a message is stored
    // the usual way. Resolved from `/documents/`, the path climbs two folders and ends at
    // `/library/keep`, the file that must survive.
    const planted = { type: "document", content: "Yarvo/../../library/keep" };
    await storeRow("messages", {
      ...planted,
      isMessageFor: ME,
      conversationId: CHAT,
      created: at(2),
    });
    // The same message under another account; it is looked for at the end, after signing in as
    // that one.
    await dbService.addMessage(received(1), { account: FRIEND });
    prefService.setSetting(`draft_${CHAT}_${ME}`, "unsent");

    await dbService.deleteConversationsbyId(CHAT);
    expect(await Promise.all(files.map((path) => device.files.exists(path)))).toEqual([
      false,
      false,
      true,
    ]);
    expect(await dbService.getConversationsbyId(CHAT)).toBeNull();
    expect(await left()).toEqual([]);
    expect(
      Object.keys(device.settings.getMultipleSettings([])).filter((key) =>
        key.endsWith(`${CHAT}_${ME}`),
      ),
    ).toEqual([]);
    signInAs(FRIEND);
    expect(await left()).toEqual([1]);
  });

  test("who may save what is sent there is forgotten only if its owner erases the chat", async () => {
    await dbService.saveSavingChoice(false, CHAT);
    await dbService.saveSavingChoice(false, chatOfGroups(ME));
    // The order matters. The other's erasure comes first and must leave the choice alone, as the
    // owner's then clears it. The second time is later because `isNew` turns down an erasure that
    // an equally late one already covers.
    for (const [time, isOthers] of [
      [5, true],
      [6, false],
    ] as const) {
      // Needed in both rounds, since the erasure before has removed the chat.
      await dbService.addConversation({ chatId: CHAT });
      expect(await dbService.eraseChatUpTo(CHAT, { upTo: Number(at(time)), isOthers }, ME)).toBe(
        "removed",
      );
      expect(await dbService.maySaveFrom(CHAT)).toBe(!isOthers);
    }

    await dbService.saveSavingChoice(false, CHAT);
    await dbService.eraseAllChatsUpTo(Number(at(7)), ME);
    expect(await dbService.maySaveFrom(CHAT), "which would tell of the chat").toBe(true);
    // `record` likewise leaves out the entry for all groups when every chat is erased, as it names
    // nobody.
    expect(await dbService.maySaveFrom(chatOfGroups(ME))).toBe(false);
  });

  // In the first case message 9 is newer than the limit of 5, so the chat isn't empty afterwards.
  // In the second an equally late erasure came before, so by `isNew` there is nothing new to
  // erase. The drafts must go either way.
  test.each<[string, () => Promise<unknown>]>([
    ["something newer was written", () => store(own(9))],
    ["the erasure was cut short", () => dbService.eraseChatUpTo(CHAT, { upTo: Number(at(5)) }, ME)],
  ])("a reverse PIN leaves no draft where %s", async (_, before) => {
    await dbService.addConversation({ chatId: CHAT });
    await store(received(1));
    const path = "/documents/Yarvo/note.m4a";
    await device.files.write(path, "voice");
    const { draft, sentTexts, voiceDraft } = prefs;
    const unsent = [draft, sentTexts, voiceDraft].map((it) => it.of(CHAT, ME));
    // One value serves the text drafts and the voice draft alike; its `path` lets the test check
    // that the recording goes with them.
    for (const draft of unsent) draft.set({ value: "a letter", path });
    await before();
    await dbService.eraseAllChatsUpTo(Number(at(5)), ME);
    expect(unsent.filter((draft) => draft.isStored())).toEqual([]);
    expect(await device.files.exists(path)).toBe(false);
  });

  test("an emptied group keeps the notice of its creation and its place in the list", async () => {
    await dbService.addConversation({ chatId: GROUP, isGroup: true });
    await dbService.setUserAllConversation(ME);
    await store(
      received(1, { conversationId: GROUP, type: "CREATE_GROUP" }),
      own(2, { conversationId: GROUP }),
    );
    // Takes own message 2 and spares the `CREATE_GROUP` notice, although both belong to the same
    // group.
    await dbService.getAndDeleteConversationData(GROUP);
    expect(await left(GROUP)).toEqual([1]);
    expect(await dbService.getConversations()).toMatchObject([{ chatId: GROUP }]);
  });

  test("requests, chats and the note to self go separately", async () => {
    const notes = createChatID(ME, ME);
    for (const chatId of [notes, CHAT, OTHER_CHAT]) {
      // Only `OTHER_CHAT` is a request, so the first deletion takes it alone and the second takes
      // `CHAT`. The note to self outlasts both and goes with `deleteAllConversations`.
      await dbService.addConversation({ chatId, isSpam: chatId === OTHER_CHAT });
      await store(own(1, { conversationId: chatId }));
    }
    await dbService.deleteAllConversationsWithSpam();
    expect(await chatIds()).toEqual([notes, CHAT]);
    await dbService.deleteAllConversationsWithoutSpams();
    await dbService.deleteAllMessageofRemovedAccount("");
    expect([await chatIds(), await left(notes)]).toEqual([[notes], [1]]);
    await dbService.deleteAllConversations();
    expect([await chatIds(), await dbService.getAllMessages()]).toEqual([[], []]);
  });
});

describe("calls", () => {
  const answered = { type: "acceptedCall", messageType: "acceptedCall" };
  // A missed call comes in two shapes: here `type` still says accepted and only `messageType`
  // tells, while message 4 below has `missedCall` as its `type`.
  const missed = { type: "acceptedCall", messageType: "missedCall" };

  test("clearing the missed ones spares unanswered own calls and renews the preview", async () => {
    await store(
      received(1, answered),
      own(2, missed),
      received(3, missed),
      received(4, { type: "missedCall" }),
    );
    expect(await dbService.getLogMessagesCount(CHAT)).toEqual({ created: at(4), callLogsCoun: 4 });

    // Call 2 is missed as well but is the account's own, so it stays and becomes the newest
    // message, which the preview has to show instead of 4.
    expect(await dbService.deleteAllLogMsgsForAllChats("missed_calls")).toEqual([at(3), at(4)]);
    expect(await left()).toEqual([1, 2]);
    expect(dbService.getLastMessageForChatInPreferences(CHAT)?.created).toBe(at(2));
    expect(await dbService.getLogMessagesCount(CHAT)).toBeNull();
  });

  test("clearing clutter hides them, and deletes notices and tombstones", async () => {
    await store(
      received(1, answered),
      received(2, { type: "screenShot" }),
      received(3),
      received(4),
    );
    await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, [at(3)]);
    await dbService.clearClutterMessagesWithConversationId(CHAT);

    // The row of call 1 is still there because calls are only hidden, while the notice 2 and the
    // tombstone 3 are gone.
    expect(await left()).toEqual([1, 4]);
    expect(moments((await dbService.getConversationsFirstChunk(CHAT)).data)).toEqual([4]);
    // Message 4 alone is unread: hiding call 1 also set its `renderTime`, which makes it count as
    // read.
    expect(await dbService.getUnreadConversationCountById(CHAT)).toBe(1);
    // Call 1 is no longer shown in the chat, so clearing again has no id to report.
    expect(await dbService.clearCallHistoryWithConversationId(CHAT)).toEqual([]);
  });
});
