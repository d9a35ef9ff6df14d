/*
 * Runs chat sessions against a fresh database, with a group kind that stores what is sent and
 * spies on the other changes. The admin given to `openGroup` decides what this kind permits; the
 * tests then act through the session and look at its state, the draft or the spies. Rows written
 * straight to the database reach a session through `reload`, which is why it follows so many
 * writes. The later tests tie sessions to the group's draft with `keepAnswered`, and close, reopen
 * or cover a chat by calling its closer or setting `isInFront`.
 */
import { FRIEND, killApp, ME, withFreshDatabase } from "@testing/database";
import { GROUP } from "@testing/messages";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { alertRequests } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { prefs } from "@/core/prefs";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { forgetChat } from "@/db/conversations/forget";
import { mentionsIn } from "@/services/texts/mentions";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { toChatDetails } from "@/wire/records/conversation";
import { friendProfileFrom } from "@/wire/records/friend";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { keepAnswered } from "../composer/answered";
import { createComposer } from "../composer/composer";
import { NOTHING_WRITTEN, withText } from "../composer/composition";
import { draftOf } from "../composer/draftKeeper";
import { onReaction } from "../reactions/react";
import { changeTimer } from "../timer/changeTimer";
import { contactCardOf, leaveCardFor } from "./card";
import { createChatSession } from "./createSession";
import { deletemessage } from "./erase";
import { type Peer, peerName } from "./peer";
import { followRow } from "./reload";
import { sendWaitingCard } from "./sending";
import { type ChatState, initialState } from "./state";
import type { ChatKind } from "./types";

withFreshDatabase();

/**
 * `fields` is spread last, so a test can replace the text type or anything in `place`. `isMine`
 * follows from `user`, which the erasure rule below depends on.
 */
async function store(user: string, fields: Partial<MessageRecord>): Promise<MessageRecord> {
  const created = String(getUniqueMessageTime());
  const place = { conversationId: GROUP, created, time: created, user, isMine: user === ME };
  const message = messageFrom({ ...place, type: EMsgTypes.text, ...fields });
  await dbService.addMessage(message);
  return message;
}

const isAdmin = ({ chat, me }: ChatState) => chat.admin.includes(me);

/** A group in which only admins post. It stores what is written, and tells nobody. */
function standInKind() {
  return {
    footerFace: (state) => (isAdmin(state) ? "composer" : "closed"),
    mayWrite: isAdmin,
    // Without being an admin, one may erase only one's own messages for everyone: two of one's own
    // pass, one's own together with the friend's question don't.
    takesChange: (state, change, messages) =>
      isAdmin(state) || (change === "erasure" && messages.every((m) => m.isMine)),
    blocksCapture: () => false,
    // The duration is stored just as the session hands it over, so a test can read from the row
    // which timer sending has chosen.
    send: (_, { text, type, metaData, disappearsAfter }) =>
      store(ME, { content: text, type, metaData, duration: disappearsAfter }),
    sendMedia: (_, media) => Promise.all(media.map(({ type }) => store(ME, { type }))),
    sendAgain: vi.fn(async () => {}),
    edit: vi.fn(async () => {}),
    eraseForMe: vi.fn(async () => {}),
    eraseForEveryone: vi.fn(async () => {}),
    react: vi.fn(async () => {}),
    changeTimer: vi.fn(async () => {}),
    // This is how a change to the stored admins gets into the session's state. If the row is
    // missing, the state stays as it was.
    async readDetails({ get, set }) {
      const row = await dbService.getConversationsbyId(GROUP);
      if (row) set(followRow(get(), toChatDetails(row)));
    },
    whileOpen: () => () => {},
    // `attend` passes the result on to `allOf`, so a kind with nothing to do still returns a
    // function.
    whileInFront: () => () => {},
  } satisfies ChatKind;
}

/**
 * The state starts without messages, and the reload fetches the friend's question, the one message
 * stored so far. With `ME` as admin the user may write; with `FRIEND` the user may only read.
 */
async function openGroup(admin: string) {
  const row = { chatId: GROUP, isGroup: true, groupName: "Climbers", admin: [admin] };
  await dbService.addConversation(row);
  await store(FRIEND, { content: "Sunday?" });
  const kind = standInKind();
  const state = initialState({
    chatId: GROUP,
    peer: { kind: "group" },
    chat: toChatDetails(row),
    chatBackground: "default",
    messages: [],
    hasOlder: false,
  });
  const session = createChatSession<ChatState>(kind, state);
  await session.reload();
  const [question] = session.get().messages;
  if (!question) throw new Error("The group's messages weren't read");
  return { kind, session, question };
}

/** Answers every erase sheet with its last choice before "Cancel". */
function eraseAsWidelyAsOffered(): void {
  const stop = subscribeTo(EListners.actionSheetShowHide, (sheet) => {
    // Of three options this picks index 1, of two it picks index 0. The same answer therefore
    // erases for everyone where that is offered, and otherwise for the user alone.
    if (sheet.isOpen) sheet.buttonIndex(sheet.options.length - 2);
  });
  // Without this, the listener would go on to answer the sheets of later tests.
  onTestFinished(stop);
}

describe("a chat without a partner", () => {
  test("hands all that is done in it to its kind", async () => {
    const { kind, session, question } = await openGroup(ME);
    expect(peerName(session.get())).toBe("Climbers");

    await changeTimer(session, 30);
    session.reply(question);
    expect(await session.send(" Yes ")).toBe(true);
    await session.reload();
    // The default satisfies the type. Should nothing be read, the question's "Sunday?" would fail
    // the check for "Yes".
    const [answer = question] = session.get().messages;
    // The spaces around "Yes" are gone, the timer of 30 came along as the duration, and the quote
    // is kept as the `created` of the question.
    expect(answer).toMatchObject({
      content: "Yes",
      duration: 30,
      metaData: { replyingTo: question.created },
    });

    session.edit(answer);
    await session.submitEdit("No");
    await onReaction(session, question, "like");
    await session.resend(answer);
    // Nothing has refused the message yet, so the first `resend` must not reach the kind. The
    // second one, after the refusal is stored, must.
    expect(kind.sendAgain).not.toHaveBeenCalled();
    await dbService.updateMessageRefused(answer, ME);
    await session.resend(answer);
    eraseAsWidelyAsOffered();
    await deletemessage(session, [question]);

    const state = expect.objectContaining({ chatId: GROUP });
    // Matched by id alone, since the record's other fields may differ by the time the kind gets
    // it.
    const mine = expect.objectContaining({ id: answer.id });
    expect(kind.changeTimer).toHaveBeenCalledWith(state, 30);
    expect(kind.edit).toHaveBeenCalledWith(state, mine, "No");
    expect(kind.react).toHaveBeenCalledWith(state, question, "like");
    expect(kind.sendAgain).toHaveBeenCalledWith(state, mine);
    expect(kind.eraseForEveryone).toHaveBeenCalledWith(state, [question]);
  });

  test("shows a mention by its name from the first frame on", async () => {
    const { session } = await openGroup(ME);
    // Not awaited yet: the message has to be in `shownAhead` as soon as `send` has been called,
    // before it is stored.
    const sending = session.send(`Ask @{${FRIEND}}`);
    const [shown] = session.get().shownAhead;
    expect(shown && mentionsIn(shown.message)).toMatchObject({ contentWithoutNames: ["Ask ", ""] });
    await sending;
  });

  test("asks again when the right to erase for everyone is lost before the choice", async () => {
    const { kind, session, question } = await openGroup(ME);
    // The first sheet still offers erasing for everyone, but the admin is replaced while it is
    // open. The question is the friend's, so the check after the choice fails and a second sheet
    // opens. Its last choice before "Cancel" is erasing for oneself.
    const demote = () => session.set({ chat: { ...session.get().chat, admin: [FRIEND] } });
    onTestFinished(subscribeTo(EListners.actionSheetShowHide, demote));
    eraseAsWidelyAsOffered();
    await deletemessage(session, [question]);
    expect(kind.eraseForMe).toHaveBeenCalledOnce();
    expect(kind.eraseForEveryone).not.toHaveBeenCalled();
  });

  // A full disk has a text of its own. For the other error `deletemessage` passes no text, and the
  // general wording appears.
  test.each([
    [new DOMException("Full", "QuotaExceededError"), /Free some space/],
    [new ExpectedError("The group is gone"), /^That didn’t work/],
  ])("says what kept messages from being erased: %s", async (error, words) => {
    const { kind, session, question } = await openGroup(ME);
    kind.eraseForEveryone.mockRejectedValueOnce(error);
    eraseAsWidelyAsOffered();
    await deletemessage(session, [question]);
    // Polled because `deletemessage` doesn't wait for the alert.
    await expect.poll(() => alertRequests.get().at(-1)?.message).toMatch(words);
  });

  test("refuses by its kind's rules, which follow the stored row", async () => {
    // The friend is the only admin and wrote the question, so replying, sending and erasing for
    // everyone are all refused.
    const { kind, session, question } = await openGroup(FRIEND);
    session.reply(question);
    expect(session.get().replyingTo).toBeNull();
    expect(await session.send("Yes")).toBe(false);
    eraseAsWidelyAsOffered();
    await deletemessage(session, [question]);
    expect(kind.eraseForMe).toHaveBeenCalledOnce();
    expect(kind.eraseForEveryone).not.toHaveBeenCalled();

    // Changing the row does nothing to the open session by itself; the reload after it brings the
    // right to write.
    await dbService.updateConversationsbyId(GROUP, { admin: [FRIEND, ME] });
    await session.reload();
    expect(await session.send("Yes")).toBe(true);

    await session.reload();
    session.edit(session.get().newest);
    await dbService.updateConversationsbyId(GROUP, { admin: [FRIEND] });
    await session.reload();
    // The edit was allowed when it began. Losing the right has to end it, not just block its
    // submission.
    expect(session.get().editing).toBeNull();
  });

  test("keeps a half-written edit until its author may write again, or gives it up", async () => {
    const { session } = await openGroup(ME);
    await session.send("Tea");
    await session.reload();
    const composer = createComposer({ ...session, chatId: GROUP, me: ME });
    // Does a view's part by handing the session's current edit to the composer. It has to run
    // after each change, or the composer would still show the edit before.
    const shown = () => {
      composer.setEditing(session.get().editing);
      return composer.get().value;
    };
    // Replaces the whole list, so appointing the friend takes the right from the user.
    const appoint = async (admin: string) => {
      await dbService.updateConversationsbyId(GROUP, { admin: [admin] });
      await session.reload();
    };
    session.edit(session.get().newest);
    expect(shown()).toBe("Tea");
    composer.write(withText(composer.get(), "Coffee, or"));

    // Here the edit ends because the right was lost, so its text is kept for `resumeEdit`. Further
    // down `edit(null)` gives it up on purpose, and `resumeEdit` must then find nothing.
    await appoint(FRIEND);
    expect(shown()).toBe("");
    await appoint(ME);
    await composer.resumeEdit();
    expect(shown()).toBe("Coffee, or");
    session.edit(null);
    expect(shown()).toBe("");
    await composer.resumeEdit();
    expect(shown()).toBe("");
  });
});

test("a half-written text keeps what it answers, after a restart and an edit, until that has gone", async () => {
  const { kind, session, question } = await openGroup(ME);
  // The quote is cleared in the copied state, so one that shows up after opening can only have
  // come from the draft.
  const open = () => {
    const opened = createChatSession<ChatState>(kind, { ...session.get(), replyingTo: null });
    return { opened, close: keepAnswered(opened) };
  };
  const first = open();
  first.opened.reply(question);
  const draft = draftOf(GROUP, ME);
  draft.write(withText(draft.get(), "At nine, if"));
  draft.publish();
  first.close();
  await killApp();

  const { opened, close } = open();
  expect(opened.get().replyingTo).toBe(question);
  // An edit takes the place of the quote without cancelling it, so the quote is back once the edit
  // ends.
  opened.edit(await store(ME, { content: "Tea" }));
  expect(opened.get().replyingTo).toBeNull();
  opened.edit(null);
  expect(opened.get().replyingTo).toBe(question);
  close();

  const cancelled = open();
  // Cancelling the quote takes it out of the draft as well. It is then set again, so that the last
  // part has something to lose.
  cancelled.opened.reply(null);
  expect(draftOf(GROUP, ME).get().answers).toBeUndefined();
  cancelled.opened.reply(question);
  cancelled.close();

  // The question goes from both the database and the held messages, so there is nowhere left to
  // find it. The draft must drop the reference and keep its text.
  await dbService.deleteMessagebyCreated(question);
  session.set({ messages: [] });
  const last = open();
  await expect.poll(() => draftOf(GROUP, ME).get().answers).toBeUndefined();
  expect(last.opened.get().replyingTo).toBeNull();
  expect(draftOf(GROUP, ME).get().value).toBe("At nine, if");
  last.close();
});

test("a chat that is open twice quotes below what its draft answers, and nothing that was answered above", async () => {
  const { kind, session, question } = await openGroup(ME);
  const open = () => {
    const opened = createChatSession<ChatState>(kind, { ...session.get(), isInFront: true });
    const close = keepAnswered(opened);
    onTestFinished(close);
    // A spread copy still works on the same chat, since the session's methods use the store they
    // closed over and not `this`.
    return { ...opened, close };
  };
  const below = open();
  const draft = draftOf(GROUP, ME);
  below.reply(question);
  // Covered and shown again with no word written, the chat must keep its quote even though the
  // draft was refreshed in between.
  below.set({ isInFront: false });
  draft.refresh();
  below.set({ isInFront: true });
  expect(below.get().replyingTo).toBe(question);

  draft.write(withText(draft.get(), "At nine"));
  below.set({ isInFront: false });
  const above = open();
  expect(above.get().replyingTo).toBe(question);
  // The upper chat empties the draft and drops the quote, as after sending. The lower one still
  // holds the question in its own state and has to let go of it when it returns to the front.
  draft.write(NOTHING_WRITTEN);
  above.reply(null);
  above.close();
  below.set({ isInFront: true });
  expect(below.get().replyingTo).toBeNull();
});

test("a message that is answered from a search is quoted, whatever the draft answered before", async () => {
  const { session, question } = await openGroup(ME);
  const draft = draftOf(GROUP, ME);
  const other = await store(ME, { content: "Tea" });
  // Once the draft answers nothing, and once another message. The new quote has to win both times.
  for (const answers of [undefined, other.created]) {
    draft.write({ ...withText(draft.get(), "At nine"), answers });
    // The field is away until the search has ended, which this does.
    session.reply(question);
    // Starts after the reply, so it meets a quote in the session and a different answer in the
    // draft. The session's must be written to the draft, not the other way round.
    const close = keepAnswered(session);
    await session.reload();
    expect(session.get().replyingTo?.created).toBe(question.created);
    expect(draft.get().answers).toBe(question.created);
    close();
  }
});

test("a quote without a word yet outlasts a search, but not its chat", async () => {
  const { kind, session, question } = await openGroup(ME);
  const close = keepAnswered(session);
  session.reply(question);
  close();
  // Same session, so the quote is still in its state. The later session starts with null and a
  // draft without words, and gets none.
  const closeAgain = keepAnswered(session);
  expect(session.get().replyingTo).toBe(question);
  closeAgain();

  const later = createChatSession<ChatState>(kind, { ...session.get(), replyingTo: null });
  onTestFinished(keepAnswered(later));
  expect(later.get().replyingTo).toBeNull();
});

test("a card that another screen has left for the chat leaves a half-written answer its quote", async () => {
  const { session, question } = await openGroup(ME);
  onTestFinished(keepAnswered(session));
  session.reply(question);
  const draft = draftOf(GROUP, ME);
  draft.write(withText(draft.get(), "At nine"));
  // Left under this group's id, since a card waiting for another chat would be thrown away.
  leaveCardFor(GROUP, contactCardOf(friendProfileFrom({ userNumber: FRIEND })));
  await sendWaitingCard(session);
  await session.reload();
  const { newest, replyingTo } = session.get();
  expect(newest).toMatchObject({ type: EMsgTypes.shareContact });
  // The card must neither carry the quote nor use it up: it belongs to the text that is still
  // being written.
  expect(newest?.metaData.replyingTo).toBeUndefined();
  expect([replyingTo?.created, draft.get().answers]).toEqual([question.created, question.created]);
});

test("a half-written answer has its quote again as soon as its author may write", async () => {
  const { kind, session, question } = await openGroup(ME);
  const draft = draftOf(GROUP, ME);
  draft.write({ ...withText(draft.get(), "At nine"), answers: question.created });
  const { chat } = session.get();
  // The draft has its answer from the start, but in this state the user is no admin, so the quote
  // is refused at first. Putting the old `chat` back is all it takes for it to appear.
  const state = { ...session.get(), chat: { ...chat, admin: [FRIEND] } };
  const opened = createChatSession<ChatState>(kind, state);
  onTestFinished(keepAnswered(opened));
  expect(opened.get().replyingTo).toBeNull();
  opened.set({ chat });
  expect(opened.get().replyingTo).toBe(question);
});

test("a half-written answer goes with its chat, of which what it answers goes first", async () => {
  const { session, question } = await openGroup(ME);
  onTestFinished(keepAnswered(session));
  session.reply(question);
  const draft = draftOf(GROUP, ME);
  draft.write(withText(draft.get(), "At nine, if"));
  draft.publish();
  // Taken after the draft was written, so the draft is older than the limit.
  const upTo = getUniqueMessageTime();
  await dbService.deleteMessagebyCreated(question);
  await session.reload();
  expect(session.get().replyingTo).toBeNull();
  expect(await forgetChat(GROUP, ME, upTo)).toBe(false);
  // Publishing once more shows that a forgotten draft doesn't store itself again.
  draft.publish();
  expect(prefs.draft.of(GROUP, ME).isStored()).toBe(false);
});

const PERSON: Peer = { kind: "person", person: friendProfileFrom({ userNumber: FRIEND }) };

test.each([
  ["disappears by a group's timer", { kind: "group" } as const, 30],
  ["stays between two people", PERSON, 0],
])("a shared card %s", async (_, peer, duration) => {
  const { session } = await openGroup(ME);
  // Both cases have the same timer of 30 and differ in the peer alone. The kind stores the
  // duration it is given, so the 0 between two people is decided before the kind is called.
  session.set({ peer, bubbleDuration: 30 });
  await session.send("{}", EMsgTypes.shareContact);
  await session.reload();
  expect(session.get().newest).toMatchObject({ type: EMsgTypes.shareContact, duration });
});
