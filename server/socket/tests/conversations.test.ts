/*
 * Exercises what two befriended accounts, and at times further ones, can do to the chats between
 * them: creating, locking, muting, erasing, taking messages back, and wiping by a reversed PIN.
 * Requests go through raw sockets, and their effect is read from the answer, from what the other
 * devices hear, or from the store. Much depends on which of two moments came first, so message ids
 * are times in many tests, and several replace `Date.now` for a while to stamp something ahead of
 * what follows. Others slow down or interrupt the store in the middle of a wipe, to see what other
 * requests and a repeat make of it.
 */
import { refuse } from "@server/refusal";
import { MINUTE } from "@server/time";
import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  creation,
  deletion,
  heardBy,
  link,
  OK,
  open,
  server,
  toAda,
  toBob,
  waitingFor,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { signUpRaw } from "@testing/raw/rawApi";
import { rawEnvelope } from "@testing/raw/rawSocket";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { recordFrom } from "@/wire/json";

withAdaAndBob();

/** Takes as long as thousands of chats would. */
function takeLong(): void {
  // Blocks the whole process on purpose. An awaited pause would let other requests pass by itself,
  // and would prove nothing about whether the server makes room for them. `performance.now` isn't
  // affected by the tests that replace `Date.now`.
  const until = performance.now() + 30;
  while (performance.now() < until);
}

describe("conversations", () => {
  beforeEach(befriend);

  test("an offline lock is lifted by nobody but the one who set it", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation({}));
    const conversation = { chatId };
    const lockedBy = (offlineLockedBy: string) => ({ message: { offlineLockedBy } });
    const check = () => a.ask("checkConversationExists", { conversationId: chatId });

    await b.ask("convoConfig", { type: "OFFLINELOCK", to: ada.number, conversation });
    // Once Bob has set the lock, Ada can neither take it over nor lift it, and the check below
    // still names Bob.
    for (const type of ["OFFLINELOCK", "OFFLINEUNLOCK"]) {
      const answer = await a.ask("convoConfig", { type, to: bob.number, conversation });
      expect(answer).toMatchObject({ status: "error" });
    }
    expect(await check()).toMatchObject(lockedBy(bob.number));

    // They close the chat to him too, however little Ada wants to hear of him.
    const tablet = await connect(link(bob));
    // From here on Ada has blocked Bob. His unlocking still takes effect, or else she would stay
    // under a lock that he has given up, but a new lock of his doesn't reach her.
    server.store.contacts.block(ada.number, bob.number);
    await b.ask("convoConfig", { type: "OFFLINEUNLOCK", to: ada.number, conversation });
    expect(await check()).toMatchObject(lockedBy(""));
    expect(await heardBy(tablet, "convoConfig")).toMatchObject([{ type: "OFFLINEUNLOCK" }]);
    await b.ask("convoConfig", { type: "OFFLINELOCK", to: ada.number, conversation });
    expect(await check()).toMatchObject(lockedBy(""));
    // A single event is all that Ada hears: the lock from before the block. Neither the unlocking
    // nor the second lock is passed on to her.
    expect(await heardBy(a, "convoConfig")).toMatchObject([{ type: "OFFLINELOCK" }]);
  });

  test("a repeated creation brings a deleted chat back and keeps what it holds", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation({ pushId: "CHAT_first" }));
    await a.ask("chatConfig", toBob("1"));
    // The timer, the lock and the mute are all set before Bob deletes the chat, so that there is
    // something to lose when it comes back.
    const change = { to: ada.number, conversation: { chatId, bubbleMessageTimer: 30 } };
    await b.ask("convoConfig", { ...change, type: "UPDATE_BUBBLE_TIMER" });
    await b.ask("convoConfig", { ...change, type: "OFFLINELOCK" });
    await b.ask("convoConfig", { type: "mute", chatId, muteFor: 480 });
    await b.ask("convoConfig", { type: "DELETE_FOR_ME", conversation: { chatId } });
    expect((await connect(bob)).payloadsOf("INIT")).toMatchObject([
      { data: { conversations: [] } },
    ]);

    // The repeat brings another `pushId` and a timer of 0. Neither replaces what the chat holds:
    // it stays at CHAT_first and 30.
    await a.ask("convoConfig", creation({ pushId: "CHAT_second", bubbleMessageTimer: 0 }));
    const kept = { pushId: "CHAT_first", bubbleMessageTimer: 30, offlineLockedBy: bob.number };
    const conversations = [{ ...kept, mutedDuration: 480 }];
    expect((await connect(bob)).payloadsOf("INIT")).toMatchObject([{ data: { conversations } }]);
    // The mute belongs to Bob's side of the chat, so Ada sees the shared values but a muted
    // duration of null.
    expect(await a.ask("checkConversationExists", { conversationId: chatId })).toMatchObject({
      message: {
        ...kept,
        isExist: true,
        mutedDuration: null,
        isDeleted: expect.not.stringContaining("true"),
      },
    });
  });

  test("a call whose notice had to wait finds its chat again, though both have erased it", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation({}));
    await a.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
    // Stamped a millisecond ahead, so the call is later than the erasure even if both are handled
    // within the same millisecond.
    await a.ask("chatConfig", toBob(String(Date.now() + 1), { type: "acceptedCall" }));
    const listed = [{ data: { conversations: [{ chatId }] } }];
    for (const person of [ada, bob]) {
      expect((await connect(person)).payloadsOf("INIT")).toMatchObject(listed);
    }
    // Also where it was begun anew, without what had been set in it.
    for (const { payloadsOf } of [a, b]) {
      expect(payloadsOf("convoConfig").at(-1)).toMatchObject({ type: "CREATE" });
    }
  });

  test("a chat that is brought back is shown to the other device that has just erased it", async () => {
    const [a, tablet] = [await connect(ada), await connect(link(ada))];
    await a.ask("chatConfig", toBob("1"));
    await tablet.ask("convoConfig", { type: "DELETE_FOR_ME", conversation: { chatId } });
    // The tablet has already heard of chat changes by now. Their count is noted so that only what
    // comes after the chat is brought back is compared.
    const before = (await heardBy(tablet, "convoConfig")).length;
    // Carries the fields of a creation under another type. It brings the chat back for Ada's
    // account, and her tablet hears of that as a CREATE.
    await a.ask("convoConfig", { ...creation({}), type: "FETCH_ALL_CHATS" });
    const since = (await heardBy(tablet, "convoConfig")).slice(before);
    expect(since).toMatchObject([{ type: "CREATE", conversation: { chatId } }]);
  });

  test("a phone is sent no chat again that it names, until that changes", async () => {
    const a = await connect(ada);
    await a.ask("chatConfig", toBob("1"));
    const listedFor = async (handshake: object) => {
      const [init] = (await connect(bob, handshake)).payloadsOf("INIT");
      return recordFrom(recordFrom(init).data).conversations;
    };
    const whole = { chatId, digest: expect.any(String) };
    // A phone that doesn't send `heldEntries` gets its chats without a digest.
    expect(await listedFor({})).toEqual([expect.not.objectContaining(whole)]);

    // An empty list means that the phone understands digests but holds no chat yet, so it gets the
    // whole chat along with its digest.
    const given = await listedFor({ heldEntries: "" });
    expect(given).toMatchObject([whole]);
    const [{ digest }] = given as [{ digest: string }];
    // The digests are joined by commas, and one that matches no chat does no harm. For the one
    // that matches, the chat shrinks to its digest.
    const held = { heldEntries: `another,${digest}` };
    expect(await listedFor(held)).toEqual([{ digest }]);
    // A phone that has just signed in is sent the whole chat, whatever it claims to hold.
    const freshly = await listedFor({ ...held, isNewUserLoggedIn: true });
    expect(freshly).toEqual([expect.objectContaining({ chatId })]);

    const change = { to: bob.number, conversation: { chatId, bubbleMessageTimer: 30 } };
    await a.ask("convoConfig", { ...change, type: "UPDATE_BUBBLE_TIMER" });
    // The new timer changes the digest, so the one that the phone still names no longer matches
    // and the whole chat is sent again.
    expect(await listedFor(held)).toMatchObject([{ ...whole, bubbleMessageTimer: 30 }]);
  });

  test("whoever takes back a thousand messages that never were pushes out nothing of the other's", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation({}));
    const takeBack = (ids: readonly string[]) => ({
      type: "deleteMessages",
      content: JSON.stringify(ids),
    });
    await a.ask("chatConfig", toBob("200", takeBack(["100"])));
    // One more than a thousand ids, from 900000 to 901000, none of which belongs to a message that
    // was written.
    const madeUp = Array.from({ length: 1001 }, (_, index) => String(900_000 + index));
    expect(await b.ask("chatConfig", toAda("201", takeBack(madeUp)))).toMatchObject({
      status: "ok",
    });

    const takenBack = [...server.store.conversations.takenBackFor(ada.number)];
    // Each author has a list of his own. Of Bob's, the last 50 are kept, 900951 to 901000, while
    // Ada's single id stays although it was noted first.
    expect(Object.fromEntries(takenBack.map(({ takenBackBy, ids }) => [takenBackBy, ids]))).toEqual(
      {
        [ada.number]: ["100"],
        [bob.number]: madeUp.slice(-50),
      },
    );
  });

  test("whoever names somebody else's message as his doesn't keep its author from taking it back", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("chatConfig", toBob("100"));
    const takeBack = { type: "deleteMessages", content: JSON.stringify(["100"]) };
    // Bob names a message that Ada wrote. That must not use up the id, so her own request
    // afterwards is still noted under her number, for both sides.
    await b.ask("chatConfig", toAda("101", takeBack));
    await a.ask("chatConfig", toBob("102", takeBack));
    for (const { number } of [ada, bob]) {
      expect([...server.store.conversations.takenBackFor(number)]).toContainEqual({
        chatId,
        takenBackBy: ada.number,
        ids: ["100"],
      });
    }
  });

  test.each([true, false])(
    "all that was written can be taken back, and little that never was (still a friend: %s)",
    async (isFriend) => {
      const b = await connect(bob);
      const written = Array.from({ length: 20 }, (_, index) => String(900 + index));
      for (const created of written) {
        // One of the twenty is no plain text, to show that other types count as written, too.
        const type = created === "901" ? "bubbleMessageSetting" : "text";
        expect(await b.ask("chatConfig", toAda(created, { type }))).toMatchObject(OK);
      }
      // The friendship ends after the messages were written but before they are taken back, which
      // must change nothing about the outcome.
      if (!isFriend) server.store.contacts.unfriend(ada.number, bob.number);
      const madeUp = Array.from({ length: 200 }, (_, index) => String(100 + index));
      const content = JSON.stringify([...written, ...madeUp]);
      await b.ask("chatConfig", toAda("920", { type: "deleteMessages", content }));
      const [noted] = [...server.store.conversations.takenBackFor(ada.number)];
      expect(noted?.ids).toEqual(expect.arrayContaining(written));
      // All 20 that were written and 50 of the 200 made-up ones remain, which makes 70.
      expect(noted?.ids).toHaveLength(70);
    },
  );

  test("what a server that was put back has forgotten can be taken back, too", async () => {
    const [b, now] = [await connect(bob), Date.now()];
    await b.ask("convoConfig", { ...creation({}), to: ada.number });
    // Records that the server was without its data from ten minutes ago until now. The ids below
    // lie 1000 to 1099 milliseconds back and so fall into that span.
    server.store.db.run("INSERT INTO absences VALUES (?, ?)", now - 10 * MINUTE, now);
    const forgotten = Array.from({ length: 100 }, (_, index) => String(now - 1000 - index));
    const erasure = { type: "deleteMessages", content: JSON.stringify(forgotten) };
    expect(await b.ask("chatConfig", toAda(String(now), erasure))).toMatchObject(OK);
    const [noted] = [...server.store.conversations.takenBackFor(ada.number)];
    // All 100 are kept, though no such message is known. Outside such a span, the tests above show
    // made-up ids cut to 50.
    expect(noted?.ids).toHaveLength(forgotten.length);
  });

  test("nobody is locked out who has captured nothing, nor lifts the lock that he is under", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation());
    // Both maps are sent as JSON text, keyed by account number. A request names the switch of both
    // sides but locks out only Ada, so it shows which of the entries the server takes from whom.
    const locks = (to: string, isOn: boolean) => ({
      type: "UPDATE_CHAT_LOCK",
      chatId,
      to,
      enableChatLock: JSON.stringify({ [ada.number]: isOn, [bob.number]: isOn }),
      chatLockedFor: JSON.stringify({ [ada.number]: isOn }),
    });
    const details = () => server.store.conversations.find(ada.number, chatId)?.details;
    const capture = (created: string) =>
      a.ask("chatConfig", toBob(created, { type: "screenShot", content: created }));
    // Ada hasn't captured anything yet, so Bob's claim that she is locked out is dropped.
    await b.ask("convoConfig", locks(ada.number, true));
    expect(details()?.chatLockedFor).toEqual({});

    await capture("1");
    await b.ask("convoConfig", locks(ada.number, true));
    // Ada turns everything off, but only her own switch obeys: Bob's stays on, and so does the
    // lock that she is under.
    await a.ask("convoConfig", locks(bob.number, false));
    expect(details()).toMatchObject({
      enableChatLock: { [ada.number]: false, [bob.number]: true },
      chatLockedFor: { [ada.number]: true },
    });

    // Bob lets her in and then tries to lock her out again. The first capture no longer counts
    // after that, so the lock takes hold only once she has captured the chat anew.
    for (const isOn of [false, true]) await b.ask("convoConfig", locks(ada.number, isOn));
    expect(details()).toMatchObject({ chatLockedFor: { [ada.number]: false } });
    await capture("2");
    await b.ask("convoConfig", locks(ada.number, true));
    expect(details()).toMatchObject({ chatLockedFor: { [ada.number]: true } });

    // As with the offline lock, somebody who is blocked can still let Ada in but can't lock her
    // out any more.
    server.store.contacts.block(ada.number, bob.number);
    await b.ask("convoConfig", locks(ada.number, false));
    const letIn = {
      enableChatLock: { [bob.number]: true },
      chatLockedFor: { [ada.number]: false },
    };
    expect(details()).toMatchObject(letIn);
    await b.ask("convoConfig", locks(ada.number, true));
    expect(details()).toMatchObject(letIn);
  });

  test("whoever captures a chat is locked out of it at once, and not again by a repeat", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation());
    const says = (locks: object) =>
      b.ask("convoConfig", { type: "UPDATE_CHAT_LOCK", chatId, to: ada.number, ...locks });
    const capture = (created: string) =>
      a.ask("chatConfig", toBob(created, { type: "screenShot", content: created }));
    const isLocked = () =>
      recordFrom(server.store.conversations.find(ada.number, chatId)?.details.chatLockedFor)[
        ada.number
      ];
    // Bob hasn't asked for it yet, so a capture by itself locks nobody out.
    await capture("1");
    expect(isLocked()).toBeUndefined();

    // With this choice of Bob's, the next capture locks Ada out without a further request from his
    // phone. Her tablet still hears of the lock as coming from him.
    await says({ blockUponSsFor: { [bob.number]: true } });
    const tablet = await connect(link(ada));
    await capture("2");
    expect(isLocked()).toBe(true);
    const lock = { from: bob.number, chatLockedFor: JSON.stringify({ [ada.number]: true }) };
    expect(await heardBy(tablet, "convoConfig")).toMatchObject([lock]);

    // The moment of the choice is fixed here, and the same object is sent again at the end of the
    // test.
    const letIn = { chatLockedFor: { [ada.number]: false }, chosenAt: Date.now() };
    await says(letIn);
    // The same capture as before, sent once more with the same id. It was already answered by a
    // lock that Bob has lifted, so it must not bring that back.
    await capture("2");
    expect(isLocked()).toBe(false);
    // Ada isn't to notice the block by this either.
    server.store.contacts.block(bob.number, ada.number);
    await capture("3");
    expect(isLocked()).toBe(true);
    server.store.contacts.unblock(bob.number, ada.number);
    // Bob's choice dates from before the third capture, so its repeat comes too late to lift the
    // lock which that capture caused.
    await says(letIn);
    expect(isLocked()).toBe(true);
  });

  test("a reversed PIN goes through what waits once, however many chats there are", async () => {
    const phone = { account: ada.number, udid: ada.udid };
    const others = [bob, await signUpRaw(server), await signUpRaw(server)];
    for (const { number: sender } of others) {
      const conversationId = server.store.conversations.open(ada.number, sender);
      // Puts one waiting message into each of the three chats, stamped long before the wipe, so
      // that all of them are due for removal.
      const item = { created: "1", conversationId, sender, kind: "message text", body: {} };
      server.store.inbox.put(phone, item);
    }
    const a = await open(ada);
    const writes = vi.spyOn(server.store.db, "run");
    const message = { type: "reversePinTriggered", created: String(Date.now()) };
    await a.ask("REVERSE_PIN_TRIGGERED", { friends: [], message });
    // Counts the statements that clear the inbox. One for all three chats is expected, where
    // clearing chat by chat would give three.
    const readings = writes.mock.calls.filter(([sql]) => /^DELETE FROM inbox/.test(sql));
    writes.mockRestore();
    expect(readings).toHaveLength(1);
    expect(server.store.inbox.countFor(phone)).toBe(0);
    // The time of the wipe stays out of Ada's settings.
    expect(await ada.ask("GET users")).not.toHaveProperty("data.wipedUpTo");
  });

  test("a reversed PIN that is heard of late costs no backup that was stored since", async () => {
    const a = await open(ada);
    const { backups } = server.store;
    // The backups are stored between these two moments. The later one lies half a second ahead, so
    // that it surely follows them.
    const [typedAt, laterAt] = [Date.now() - MINUTE, Date.now() + 500];
    backups.snapshotStored(ada.number, { deviceName: "Phone", deviceUdid: ada.udid });
    backups.snapshotStored(bob.number, { deviceName: "Phone", deviceUdid: bob.udid });
    const hasBackup = ({ number }: typeof ada) => Boolean(backups.find(number)?.lastCreated);
    // The order matters, since the second wipe removes what the first one must spare. Bob's backup
    // stays both times, although he is named among the friends.
    for (const [moment, isSpared] of [
      [typedAt, true],
      [laterAt, false],
    ] as const) {
      const message = { type: "reversePinTriggered", created: String(moment) };
      await a.ask("REVERSE_PIN_TRIGGERED", { friends: [bob.number], message });
      expect([hasBackup(ada), hasBackup(bob)]).toEqual([isSpared, true]);
    }
  });

  // Both columns are minutes from now. A moment an hour back is believed and kept at -60; one that
  // lies 1440 ahead, or a million back, which is almost two years, is replaced by the present.
  test.each([
    ["an hour ago", -60, -60],
    ["by a clock that is a day ahead", 1440, 0],
    ["by a clock that has lost its time", -1_000_000, 0],
  ])("a mute that was chosen %s begins when it can have been", async (_, chosen, begun) => {
    const a = await connect(ada);
    await a.ask("convoConfig", creation({}));
    const now = Date.now();
    const mute = { type: "mute", chatId, muteFor: 480, chosenAt: now + chosen * MINUTE };
    expect(await a.ask("convoConfig", mute)).toMatchObject(OK);
    const { mutedAt } = server.store.conversations.member(chatId, ada.number) ?? {};
    // Rounding to minutes absorbs the time that the request takes. A missing `mutedAt` counts as
    // 0, which lies far off every expected value.
    expect(Math.round(((mutedAt ?? 0) - now) / MINUTE)).toBe(begun);
  });

  test("what was stamped before the server's clock was set back holds up nothing after it", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    const groupId = "1700000000000";
    const group = (type: string, fields: object) =>
      a.ask("GROUP_CONFIG", { type, groupId, ...fields });
    const rename = (groupName: string) =>
      group("CONFIG_CHANGE", { subType: "GROUP_NAME", groupName });
    const mute = (type: string) => a.ask("convoConfig", { type, chatId, muteFor: 480 });
    const erase = () =>
      a.ask("convoConfig", {
        type: "DELETEFOREVEYONE",
        conversation: { chatId },
        upTo: Date.now(),
      });
    await a.ask("convoConfig", creation({}));
    await group("CREATE_GROUPV4", { groupName: "Ours" });

    // Everything in this loop is stamped a minute ahead. Once the clock is restored, later changes
    // carry earlier times than these, and must still be accepted.
    vi.spyOn(Date, "now").mockReturnValue(Date.now() + MINUTE);
    for (const change of [() => rename("Early"), () => mute("mute"), erase]) {
      expect(await change()).toMatchObject(OK);
    }
    vi.mocked(Date.now).mockRestore();

    expect(await rename("Late")).toMatchObject(OK);
    expect(await mute("unmute")).toMatchObject(OK);
    // The chat was erased with a stamp that is still to come. The call has to bring it back for
    // both sides nonetheless.
    await a.ask("chatConfig", toBob(String(Date.now()), { type: "acceptedCall" }));
    for (const { number } of [ada, bob]) {
      expect(server.store.conversations.member(chatId, number)).toMatchObject({ isDeleted: false });
    }
    await b.ask("chatConfig", toAda(String(Date.now())));
    expect(await waitingFor(ada)).toHaveLength(1);
    // `upTo` is read anew at each call, so this erasure reaches up to the real present and takes
    // along the message that Bob has just written.
    await erase();
    expect(await waitingFor(ada)).toEqual([]);
  });

  test("a reversed PIN is told again to each connection, but not one that was stamped by a clock ahead", async () => {
    const enter = async () => {
      const message = { type: "reversePinTriggered", created: String(Date.now()) };
      await (await connect(ada)).ask("REVERSE_PIN_TRIGGERED", { friends: [], message });
    };
    const told = async () => heardBy(await connect(ada), "UPDATE_USER_SETTING");
    // The wipe is stamped with the time of a clock that runs a minute ahead, which is then put
    // right.
    vi.spyOn(Date, "now").mockReturnValue(Date.now() + MINUTE);
    await enter();
    vi.mocked(Date.now).mockRestore();
    expect(await told()).toEqual([]);
    // By this clock the stamp has passed. It must still not be told, or the wipe would merely have
    // been put off and would reach chats written since.
    vi.spyOn(Date, "now").mockReturnValue(Date.now() + 2 * MINUTE);
    expect(await told()).toEqual([]);
    vi.mocked(Date.now).mockRestore();
    await enter();
    expect(await told()).toEqual([{ type: "formerWipe", upTo: expect.any(Number) }]);
  });

  test("a reversed PIN that was cut short is finished by its repeat", async () => {
    const phone = { account: ada.number, udid: ada.udid };
    const { conversations, inbox } = server.store;
    for (const { number: sender } of [bob, await signUpRaw(server)]) {
      const conversationId = conversations.open(ada.number, sender);
      inbox.put(phone, { created: "1", conversationId, sender, kind: "message text", body: {} });
    }
    const a = await open(ada);
    // Taken before the spy replaces it, so that the first call can still do the real work.
    const { noteErasure } = conversations;
    vi.spyOn(conversations, "noteErasure")
      .mockImplementationOnce((...erasure) => {
        noteErasure(...erasure);
        takeLong();
      })
      .mockImplementationOnce(() => refuse("too_many_requests"));
    const message = { type: "reversePinTriggered", created: String(Date.now()) };
    const erase = () => a.ask("REVERSE_PIN_TRIGGERED", { friends: [], message });
    expect(await erase()).toMatchObject({ status: "error" });
    // Nothing has left the inbox yet, so the repeat finds both messages still waiting. The two
    // replacements are used up by then, and it runs through with the real method.
    expect(inbox.countFor(phone)).toBe(2);
    expect(await erase()).toMatchObject({ status: "ok" });
    expect(inbox.countFor(phone)).toBe(0);
  });

  test("a reversed PIN that is heard of late isn't announced to whoever came later, and takes nothing of his", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("chatConfig", toBob(String(Date.now())));
    // The PIN was typed a minute before Ada's message to Bob, so the chat is newer than the wipe.
    const message = { type: "reversePinTriggered", created: String(Date.now() - MINUTE) };
    await a.ask("REVERSE_PIN_TRIGGERED", { message });
    // Lets whatever was sent to Bob arrive before his events are counted. He has then heard the
    // message alone, and it still waits in his inbox.
    await b.settle();
    expect(b.payloadsOf("chatConfig")).toHaveLength(1);
    expect(await waitingFor(bob)).toHaveLength(1);
    expect(server.store.conversations.member(chatId, bob.number)?.isDeleted).toBe(false);
  });

  test("a reversed PIN lets others pass, and lists the chats that they begin meanwhile", async () => {
    const dan = await signUpRaw(server, "Dan");
    const { conversations } = server.store;
    // Gives the wipe several chats to go through. With 30 milliseconds spent on each, there is
    // time for somebody else's request to come in between.
    for (const name of ["Cleo", "Eve", "Fay", "Gus"]) {
      conversations.open(ada.number, (await signUpRaw(server, name)).number);
    }
    const [a, d] = [await connect(ada), await connect(dan)];
    const { noteErasure } = conversations;
    let begun: Promise<unknown> | undefined;
    vi.spyOn(conversations, "noteErasure").mockImplementation((...erasure) => {
      const created = String(Date.now() + 1);
      // Dan writes during the first chat that is noted, and only then. His message is stamped a
      // millisecond ahead, so it is later than the wipe and its chat must survive. The promise is
      // awaited only after the wipe, since this replacement has to stay synchronous.
      begun ??= d.ask("chatConfig", rawEnvelope(dan.number, ada.number, { created }));
      noteErasure(...erasure);
      takeLong();
    });
    const message = { type: "reversePinTriggered", created: String(Date.now()) };
    await a.ask("REVERSE_PIN_TRIGGERED", { friends: [], message });
    expect(await begun).toMatchObject({ status: "ok" });
    // The phone leaves aside what comes ahead of the answer.
    const chat = { from: dan.number, type: "CREATE" };
    // Dan's chat is announced twice: when he begins it, and once more for the phone that was still
    // waiting for its answer.
    expect(await heardBy(a, "convoConfig")).toMatchObject([chat, { type: "CREATE" }]);
  });

  test("a missed erasure comes before what was written since, until it is deleted", async () => {
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    await sender.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
    await sender.ask("chatConfig", toBob("2"));
    const receiver = await connect(bob);
    // A greeting ends with INIT and four more events, so the sixth from the end is the one right
    // before INIT. Coming any later, the erasure could take along the message that was written
    // after it.
    const erasure = receiver.heard.at(-6)?.payload;
    expect(erasure).toMatchObject({ type: "DELETEFOREVEYONE", from: ada.number });
    expect(receiver.payloadsOf("INIT")).toMatchObject([{ data: { conversations: [{ chatId }] } }]);
    expect(receiver.payloadsOf("GET_USER_ALL_MESSAGES")).toMatchObject([[{ created: "2" }]]);

    // The notice carries an id and a conversation of its own, by which the phone deletes it like a
    // message. The next connection then no longer brings it.
    const { created, conversationId } = recordFrom(erasure);
    await receiver.ask(
      "DELETE_MULTIPLE_MESSAGES",
      deletion(String(created), String(conversationId)),
    );
    expect((await connect(bob)).payloadsOf("convoConfig")).toEqual([]);
  });
});
