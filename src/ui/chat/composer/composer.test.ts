/*
 * Checks that words typed into a chat are neither lost nor sent twice, whatever interrupts them: a
 * refused send, a full disk, a kill, a decoy, or the chat being opened again. Each test drives a
 * real composer through a fake owner, then compares the field with what the draft functions,
 * `prefs` or a newly opened composer report. The groups go from drafts, through words that come
 * back, to edits, which lie over the draft.
 */
import { FRIEND, killApp, ME, phone, withFreshDatabase } from "@testing/database";
import { at, CHAT, GROUP, OTHER_CHAT, own, store } from "@testing/messages";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { setConcealing } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { onChatChange } from "@/core/chats/chatChanges";
import { clearDraftInPreference, getChatDraftValue } from "@/core/chats/drafts";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { type MessageDraft, type MessageRecord, messageFrom } from "@/wire/records/message";
import { createComposer } from "./composer";
import { withText } from "./composition";
import { createSideDraft } from "./draftKeeper";

withFreshDatabase();

/**
 * Calling this again for the same chat gives a second composer over the same stored words, which
 * is how the tests reopen a chat.
 */
function open(chatId = CHAT) {
  const saved = vi.fn();
  const owner = {
    send: vi.fn(async (_text: string) => true),
    // Like the composer expects of its owner, this ends the edit only if the field still holds
    // what was saved. It reports success either way.
    async submitEdit(text: string, isWhole = () => true) {
      await saved(text);
      if (isWhole()) composer.setEditing(null);
      return true;
    },
    takesEdit: vi.fn(() => true),
    edit: (message: MessageRecord | null) => composer.setEditing(message),
  };
  // The composer also passes a message type and a callback for noting the message. They are
  // dropped here, so mock.calls lists texts alone and the result of `send` is the only sign that a
  // message was stored.
  const send = (text: string) => owner.send(text);
  const composer = createComposer({ ...owner, send, chatId, me: ME });
  return {
    ...composer,
    owner,
    saved,
    shown: () => composer.get().value,
    type: (text: string) => composer.write(withText(composer.get(), text)),
    startEdit: (fields: Partial<MessageDraft>) => composer.setEditing(messageFrom(own(0, fields))),
  };
}

describe("drafts", () => {
  test("are stored while they are typed, each under its own chat", async () => {
    const [below, above] = [open(), open(OTHER_CHAT)];
    below.type("For Ben");
    above.type("For Cleo, and ");
    // Nothing saves this chat explicitly: typing alone must get the draft stored, hence the poll.
    // The other chat goes through saveDraft.
    await expect.poll(() => getChatDraftValue(OTHER_CHAT)).toBe("For Cleo, and ");
    below.saveDraft();
    expect([open().shown(), open(OTHER_CHAT).shown()]).toEqual(["For Ben", "For Cleo, and "]);
  });

  test("don't come back once their chat has been erased", () => {
    const chat = open();
    chat.type("Secret");
    chat.saveDraft();
    clearDraftInPreference(CHAT);
    // The open composer has had the words in its field, and saving now must not write them back.
    chat.saveDraft();
    chat.restoreDraft();
    expect([chat.shown(), getChatDraftValue(CHAT)]).toEqual(["", ""]);
  });

  test.each([
    { isStored: true, left: "Second" },
    { isStored: false, left: "First\nSecond" },
  ])("keep what is typed during a send (stored: $isStored)", async ({ isStored, left }) => {
    const chat = open();
    chat.owner.send.mockResolvedValue(isStored);
    chat.type("First");
    // The first submit empties the field before it waits, so the second finds no text and sends
    // nothing.
    const sending = [chat.submit(), chat.submit()];
    chat.type("Second");
    await Promise.all(sending);
    chat.saveDraft();
    expect(chat.owner.send.mock.calls).toEqual([["First"]]);
    expect([chat.shown(), getChatDraftValue(CHAT)]).toEqual([left, left]);
  });

  // All three sends are under way at once and all are refused. Each text must return to its own
  // place, in front of what was typed last.
  test("get several texts back in their order", async () => {
    const chat = open();
    chat.owner.send.mockResolvedValue(false);
    const sending = ["First", "Second", "Third"].map((text) => {
      chat.type(text);
      return chat.submit();
    });
    chat.type("Fourth");
    await Promise.all(sending);
    expect(chat.shown()).toBe("First\nSecond\nThird\nFourth");
  });

  test.each([
    { hasMessage: false, left: "First" },
    { hasMessage: true, left: "" },
  ])("leave a full phone once a message has them ($hasMessage)", async ({ hasMessage, left }) => {
    const chat = open();
    chat.type("First");
    chat.saveDraft();
    phone.setDiskFull(true);
    // A promise that never settles is a send cut off by the kill: its words must survive. Once a
    // message has them they must go, although the disk takes nothing new.
    chat.owner.send.mockReturnValue(hasMessage ? Promise.resolve(true) : new Promise(() => {}));
    void chat.submit();
    await delay(0);
    await killApp();
    expect(open().shown()).toBe(left);
  });

  test("stay on a full phone while no message has them, though a later text has one", async () => {
    const chat = open();
    chat.type("First");
    chat.saveDraft();
    phone.setDiskFull(true);
    // The first send hangs and the second succeeds, so noting the later text must not clear the
    // earlier one.
    chat.owner.send.mockReturnValueOnce(new Promise(() => {})).mockResolvedValueOnce(true);
    void chat.submit();
    chat.type("Second");
    await chat.submit();
    await delay(0);
    await killApp();
    expect(open().shown()).toBe("First");
  });

  test("show in the chat list after a kill, but not while they are on their way", async () => {
    const chat = open();
    chat.type("First");
    const sending = chat.submit();
    expect(getChatDraftValue(CHAT)).toBe("");
    await sending;
    // `edits` names the message the words were meant for. Such words stay out of the chat list,
    // while those without it, as in `left` below, are shown as a draft.
    const inMessage = { value: "First", edits: own(0).created };
    prefs.sentTexts.of(CHAT, ME).set({ texts: { inMessage } });
    expect(getChatDraftValue(CHAT)).toBe("");
    prefs.sentTexts.of(CHAT, ME).set({ texts: { inMessage, left: { value: "Second" } } });
    expect(getChatDraftValue(CHAT)).toBe("Second");
  });

  test("come back after a decoy, behind which their message couldn't be stored", async () => {
    onTestFinished(() => setConcealing(false));
    // The delay lets the refusal arrive after concealing has begun, when the words can't simply be
    // put back into view.
    const answering = createSideDraft(CHAT).send("First", () => delay(0).then(() => false));
    setConcealing(true);
    await answering;
    setConcealing(false);
    const chat = open();
    chat.restoreDraft();
    await expect.poll(chat.shown).toBe("First");
  });
});

// Each case starts bringing back "First" in its own way, and the chat is opened and typed in while
// that is still going on. The result must be the same whichever comes first.
describe("the field of a chat that was opened again", () => {
  test.each([
    [
      "a text that couldn't be stored",
      () => {
        const closed = open();
        closed.owner.send.mockImplementation(() => delay(0).then(() => false));
        closed.type("First");
        return closed.submit();
      },
    ],
    [
      "a text that a kill has left",
      () => {
        const kept = prefs.sentTexts.of(CHAT, ME);
        // No message with this `created` is in the database, so the words count as unsent and are
        // given back.
        kept.set({ texts: { left: { value: "First", edits: own(0).created } } });
        open().restoreDraft();
        return expect.poll(kept.isStored).toBe(false);
      },
    ],
    [
      "an edit that comes too late",
      async () => {
        // Without fake timers only the date moves, by 26 hours, and delays and polls go on as
        // usual.
        vi.setSystemTime(Number(at(26 * 3_600_000)));
        onTestFinished(() => void vi.useRealTimers());
        await store(own(0, { content: "Tea" }));
        prefs.edit.of(CHAT, ME).set({ value: "First", edits: own(0).created });
        // Two openings race for the same kept edit. The later one finds it gone after its wait, so
        // the words enter the draft once and not twice.
        await Promise.all([open().resumeEdit(), open().resumeEdit()]);
      },
    ],
    [
      "a refused answer from a banner",
      () => createSideDraft(CHAT).send("First", () => delay(0).then(() => false)),
    ],
  ])("has %s in front of what is typed there, as has the chat list", async (_, comeBack) => {
    const listed = vi.fn();
    const list = () => listed(getChatDraftValue(CHAT));
    onTestFinished(onChatChange(CHAT, list, { parts: ["preview"] }));
    // Called before the chat is opened and awaited only after typing, so that the two overlap.
    const comingBack = comeBack();
    const chat = open();
    chat.restoreDraft();
    chat.type("Second");
    await comingBack;
    expect(chat.shown()).toBe("First\nSecond");
    await expect.poll(() => listed.mock.lastCall).toEqual(["First\nSecond"]);
    // Once back, the words are ordinary draft text: typing on and saving must not bring "First" in
    // a second time.
    chat.type(`${chat.shown()}, third`);
    chat.saveDraft();
    expect(open().shown()).toBe("First\nSecond, third");
  });

  test("keeps what is typed there while a banner's answer is written, and given up", () => {
    const chat = open();
    chat.type("Second");
    const answer = createSideDraft(CHAT);
    answer.keep("On my");
    chat.restoreDraft();
    chat.type(`First, ${chat.shown()}`);
    // The answer replaces its own earlier words, "On my", and leaves alone what the chat has typed
    // in front of them.
    answer.keep("On my way");
    expect(chat.shown()).toBe("First, Second\nOn my way");
    // Giving the answer up takes out its words together with the line break before them.
    answer.keep("");
    answer.publish();
    chat.saveDraft();
    expect(open().shown()).toBe("First, Second");
  });
});

// In the last case the message is known although it was deleted, and its words must not reappear
// as a draft.
test.each([
  ["come back if the app was closed before a message had them", async () => {}, "The bay"],
  ["don't once it has", () => store(own(0, { content: "The bay" })), ""],
  [
    "nor once that has gone again",
    async () => {
      await store(own(0, { content: "The bay" }));
      await dbService.deleteMessagebyCreated(own(0));
    },
    "",
  ],
])("words under photos %s", async (_, send, shown) => {
  const kept = prefs.sentTexts.of(CHAT, ME);
  kept.set({ texts: { left: { value: "The bay", edits: own(0).created } } });
  await send();
  const chat = open();
  chat.restoreDraft();
  // The kept words are taken in all three cases, either because a message had them or because they
  // moved into the draft. Waiting for that makes an empty field a real result and not just an
  // early look.
  await expect.poll(kept.isStored).toBe(false);
  expect(chat.shown()).toBe(shown);
});

describe("editing", () => {
  const picture = { type: "image", content: '{"path":"a.jpg","text":"Sea"}' } as const;

  // Texts are compared without the space around them, so " Tea\n" is no change and nothing is
  // saved. A lone space empties a text message, which ends the edit unsaved, while an emptied
  // caption is a change and is handed over as "".
  test.each([
    { message: { content: "Tea" }, shown: "Tea", typed: "Coffee ", sent: [["Coffee"]] },
    { message: { content: "Tea" }, shown: "Tea", typed: " Tea\n", sent: [] },
    { message: { content: "Tea" }, shown: "Tea", typed: " ", sent: [] },
    { message: picture, shown: "Sea", typed: "", sent: [[""]] },
  ])("$shown changed to $typed hands over $sent", async ({ message, shown, typed, sent }) => {
    const chat = open();
    chat.startEdit(message);
    expect(chat.shown()).toBe(shown);
    chat.type(typed);
    // The second press must add nothing: it meets either a save under way or an edit that has only
    // just ended.
    await Promise.all([chat.submit(), chat.submit()]);
    expect(chat.saved.mock.calls).toEqual(sent);
  });

  test("goes on with what is typed while it is being saved", async () => {
    const chat = open();
    chat.startEdit({ content: "Tea" });
    chat.type("Coffee");
    const saving = chat.submit();
    // The field now differs from what is being saved, so the edit stays open and "Coffee" becomes
    // the text that the next submit compares with.
    chat.type("Coffee, or milk");
    await saving;
    chat.saveDraft();
    expect([chat.shown(), prefs.edit.of(CHAT, ME).get().value]).toEqual(
      Array(2).fill("Coffee, or milk"),
    );
    await chat.submit();
    expect(chat.saved.mock.calls).toEqual([["Coffee"], ["Coffee, or milk"]]);
    expect(chat.shown()).toBe("");
  });

  test("puts the draft aside, and back", () => {
    const chat = open();
    chat.type("Half a thou");
    chat.startEdit({ content: "Tea" });
    chat.type("Coffee");
    chat.saveDraft();
    chat.restoreDraft();
    // The chat list keeps showing the draft while the field shows the edit.
    expect([chat.shown(), getChatDraftValue(CHAT)]).toEqual(["Coffee", "Half a thou"]);
    chat.setEditing(null);
    expect(chat.shown()).toBe("Half a thou");
  });

  // The first chat is left in the middle of its edit, and `meanwhile` changes the world before the
  // next one resumes it. Words that come too late are put in front of the draft, not in its place.
  test.each([
    ["goes on after a kill", async () => {}, "Coffee, or"],
    ["has gone with its message", () => dbService.deleteMessagebyCreated(own(0)), "Half a thou"],
    [
      "goes into the draft once it comes too late",
      async () => vi.setSystemTime(Number(at(26 * 3_600_000))),
      "Coffee, or\nHalf a thou",
    ],
    ["isn't shown to a decoy", async () => setConcealing(true), ""],
  ])("%s", async (_, meanwhile, shown) => {
    vi.setSystemTime(Number(at(60_000)));
    // The clock and the concealing are shared by all tests, so they are put back even if this one
    // fails.
    onTestFinished(() => {
      vi.useRealTimers();
      setConcealing(false);
    });
    await store(own(0, { content: "Tea" }));
    const chat = open();
    chat.type("Half a thou");
    chat.startEdit({ content: "Tea" });
    chat.type("Coffee, or");
    chat.saveDraft();

    await meanwhile();
    const next = open();
    await next.resumeEdit();
    expect(next.shown()).toBe(shown);
  });

  test("doesn't come back once it is saved, though its author may write no more by then", async () => {
    await store(own(0, { content: "Tea" }));
    const chat = open();
    chat.startEdit({ content: "Tea" });
    chat.type("Coffee");
    // Ending an edit that its author may no longer save normally keeps its words for resumeEdit.
    // After a successful save they have to be forgotten all the same.
    chat.owner.takesEdit.mockReturnValue(false);
    await chat.submit();
    expect(chat.saved).toHaveBeenCalledWith("Coffee");
    chat.saveDraft();
    const next = open();
    await next.resumeEdit();
    expect(next.shown()).toBe("");
  });

  test("leaves none of its words behind once its message is erased, also on a full phone and while its chat is closed", async () => {
    await store(own(0, { content: "Tea" }));
    const chat = open();
    chat.startEdit({ content: "Tea" });
    chat.type("Coffee, or");
    chat.saveDraft();
    const left = () => prefs.edit.of(CHAT, ME).get();
    await dbService.setLastMessageOnMessageDelete(CHAT);
    // As long as the message exists, the same call must leave the half-written edit alone. Only
    // after the deletion does it clear the words.
    expect(left()).toMatchObject({ value: "Coffee, or" });
    await dbService.deleteMessagebyCreated(own(0));
    phone.setDiskFull(true);
    await dbService.setLastMessageOnMessageDelete(CHAT);
    await killApp();
    expect(left()).toEqual({});
  });

  test("is saved by a double tap, or a key held down, that doesn't send the draft as well", async () => {
    const chat = open();
    chat.type("Half a thou");
    chat.startEdit({ content: "Tea" });
    const now = vi.spyOn(performance, "now");
    onTestFinished(() => now.mockRestore());
    // Each hasty press renews the time that the next is measured from, so the press at 1000 counts
    // as 500 after the last. That is what covers a key held down.
    for (const ms of [0, 500, 1000]) {
      now.mockReturnValue(ms);
      await chat.submit();
    }
    expect([chat.shown(), chat.owner.send.mock.calls]).toEqual(["Half a thou", []]);
    // A changed draft is no longer the one that came back under the button, so it is sent at once
    // though the clock still stands at 1000.
    chat.type("Half a thought");
    await chat.submit();
    expect(chat.owner.send).toHaveBeenCalledWith("Half a thought");
  });

  test("shows a mention by name and sends it by number", async () => {
    await dbService.addFriend({ userNumber: FRIEND, userAlias: "Ben", secretKey: "key" });
    const chat = open(GROUP);
    const content = `@{${FRIEND}} write to me@example.org`;
    chat.startEdit({ conversationId: GROUP, content, metaData: { isMentioned: true } });
    // Names are looked up after the edit has opened, hence the poll. The second "@" belongs to no
    // mention and must come through unchanged both ways.
    await expect.poll(chat.shown).toBe("@Ben write to me@example.org");
    chat.type("Hi @Ben write to me@example.org");
    await chat.submit();
    expect(chat.saved).toHaveBeenCalledWith(`Hi @{${FRIEND}} write to me@example.org`);
  });
});
