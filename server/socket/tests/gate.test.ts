/*
 * Checks which events the server passes from one account to another, and what the sender is told
 * when it doesn't. Ada and Bob start as strangers here, and a test that needs a friendship or a
 * block sets it up itself. The usual course is to change Bob's settings or contacts in the store,
 * let Ada send, and then compare her reply with what Bob's socket heard and what waits for him.
 * Three tests share tryEverything, which sends a broad range of events, so that their expected
 * lists show the difference between being shut out, being shut out later and blocking.
 */
import type { TestServer } from "@testing/network/server";
import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  creation,
  heardBy,
  link,
  OK,
  SAVED,
  server,
  toAda,
  toBob,
  waitingFor,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { refused } from "@testing/raw/rawApi";
import { type RawSocket, rawEnvelope } from "@testing/raw/rawSocket";
import { joinTrailingKey } from "@testing/trailingKey";
import { describe, expect, test } from "vitest";
import { createChatID } from "@/wire/chatId";
import { transportKey } from "@/wire/digest";
import { EConvoType, EMsgTypes, EUPDATEUSERINFO } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { typesWith } from "@/wire/messageTypes";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { createCodec } from "../line/codec";
import { approachOf, CONTENT } from "../post/rules";

withAdaAndBob();

/**
 * What a stranger is told once his messages are used up, unlike a block or a refused type, which
 * is acknowledged as if all were well.
 */
const UNANSWERED = refused("not_answered_yet");

describe("who may write", () => {
  // Returns a function instead of acting at once: the tables below are built while tests are
  // collected, and the store may only be touched when a test runs. Elsewhere it is therefore
  // called twice in a row, as in setBob({ allowMessages })().
  const setBob = (settings: Parameters<TestServer["store"]["accounts"]["update"]>[1]) => () =>
    server.store.accounts.update(bob.number, settings);

  test.each([
    ["blocked", () => server.store.contacts.block(bob.number, ada.number), "text"],
    ["blocking", () => server.store.contacts.block(ada.number, bob.number), "text"],
    ["friends only", setBob({ allowMessages: "FRIENDS" }), "text"],
    ["no voice notes", setBob({ allowVoiceNotes: "DISABLED" }), "voice"],
    ["a stranger's control message", () => {}, "conversationDeleted"],
  ])("%s: acknowledged as if away, and nothing arrives", async (_, arrange, type) => {
    arrange();
    const receiver = await connect(bob);
    const heardBefore = receiver.heard.length;
    // An exact match with the plain acknowledgement, so the reply must not hint at a refusal.
    expect(await (await connect(ada)).ask("chatConfig", toBob("1", { type }))).toEqual(SAVED);
    await receiver.settle();
    expect(receiver.heard).toHaveLength(heardBefore);
    // Nothing was kept for later either. Without this check a message held back for Bob's next
    // connection would go unnoticed.
    expect(await waitingFor(bob)).toEqual([]);
  });

  /** The settings by which Bob refuses something, and from whom. */
  const REFUSING = [
    {
      type: EMsgTypes.voice,
      senders: ["stranger", "friend"],
      refuse: setBob({ allowVoiceNotes: "DISABLED" }),
    },
  ] as const;

  test("each type with a rule of its own is refused below", () => {
    // Within this test the name refused stands for this set of types and hides the imported
    // function.
    const refused = new Set<string>(REFUSING.map(({ type }) => type));
    // Guards the table itself: a content type with an approach other than "writing" fails here
    // until REFUSING gets a row for it, and the message names the type.
    const missing = CONTENT.filter((type) => approachOf(type) !== "writing" && !refused.has(type));
    expect(missing.map((type) => `REFUSING has no setting for ${type}`)).toEqual([]);
  });

  // Each row is multiplied by its senders, so the one for voice notes gives two tests, one with a
  // stranger and one with a friend.
  test.each(
    REFUSING.flatMap(({ type, senders, refuse }) =>
      senders.map((sender) => [type, sender, refuse] as const),
    ),
  )(
    "a chat that was opened for a refused %s of a %s shows only with what comes through",
    async (type, sender, refuse) => {
      if (sender === "friend") befriend();
      refuse();
      const [a, b] = [await connect(ada), await connect(bob)];
      // Opens a new connection each time, because the chat list comes with INIT when a device
      // connects.
      const listed = async () => recordFrom((await connect(bob)).payloadsOf("INIT")[0]).data;
      // CREATE is sent again after the fetch, since repeating it must not bring the empty chat to
      // light either.
      for (const event of ["CREATE", "FETCH_ALL_CHATS", "CREATE"]) {
        await a.ask("convoConfig", { ...creation(), type: event });
      }
      await ada.ask(`POST /api/conversations/updateDeleteFalse/${chatId}`, {});
      await a.ask("chatConfig", toBob("1", { type }));
      // Five attempts so far, among them the refused message itself, and Bob has neither been told
      // of the chat nor finds it in his list.
      expect(await heardBy(b, "convoConfig")).toEqual([]);
      expect(await listed()).toMatchObject({ conversations: [] });

      // A type that isn't refused makes the chat appear. Exactly one CREATE is expected, so the
      // earlier ones were not saved up for him.
      await a.ask("chatConfig", toBob("2", { type: "bubbleMessageSetting" }));
      expect(await heardBy(b, "convoConfig")).toMatchObject([{ type: "CREATE" }]);
      expect(await listed()).toMatchObject({ conversations: [{ chatId }] });
    },
  );

  test("a stranger gets three messages through until he is answered", async () => {
    const tablet = link(ada);
    const sender = await connect(ada);
    // The last row sends "2" again. A repeated message is accepted and costs nothing, so the count
    // stays at 0 instead of ending in a refusal.
    for (const [created, leftUntilAnswer] of [
      ["1", 2],
      ["2", 1],
      ["3", 0],
      ["2", 0],
    ] as const) {
      const reply = await sender.ask("chatConfig", toBob(created));
      expect(reply).toEqual({ ...SAVED, leftUntilAnswer });
    }
    expect(await sender.ask("chatConfig", toBob("4"))).toMatchObject(UNANSWERED);
    // Ada's own tablet has three messages waiting, not four or five: the repetition and the
    // refused one leave no copy.
    expect(await waitingFor(tablet)).toHaveLength(3);
    await (await connect(bob)).ask("chatConfig", toAda("5"));
    // The very message that was refused passes now, so the refusal hadn't used up its name.
    expect(await sender.ask("chatConfig", toBob("4"))).toMatchObject(OK);
  });

  /** Every way in which Ada's app can show something on Bob's phone, or change something there. */
  async function tryEverything(sender: RawSocket): Promise<void> {
    // The index makes each name different (100, 101 and so on), so that none is taken for a
    // repetition of an earlier message.
    for (const [index, type] of typesWith("relayed").entries()) {
      await sender.ask("chatConfig", toBob(`10${index}`, { type }));
    }
    const to = bob.number;
    // Types with DELETE in their name are left out, since erasing follows rules of its own. Tests
    // that want it send it themselves.
    for (const type of Object.values(EConvoType).filter((it) => !it.includes("DELETE"))) {
      await sender.ask("convoConfig", { type, to, chatId, conversation: { chatId } });
    }
    for (const type of Object.values(EUPDATEUSERINFO)) {
      await sender.ask("UPDATE_USER_REAL_TIMEINFO", { type, to });
    }
    for (const type of ["userAction", "userPrivacy"]) {
      await sender.ask("USER_ACTION_CHANGED", { friends: [to], message: { type, created: "2" } });
    }
    await sender.ask("FRIEND_ACTION_CHANGED", toBob("3", { type: "friendAction" }).message);
    await sender.ask("UPDATE_USER_PRIVACY", { userName: "Read this" });
    await sender.ask("chatConfig", { type: "ALLOW_COMMUNICATION", to });
    for (const event of ["typing", "CHAT_RECREATE_CONFIG"]) await sender.ask(event, { to });
  }

  test.each(["DISABLED", "FRIENDS"] as const)(
    "with messages set to %s, adding somebody opens no way to him",
    async (allowMessages) => {
      setBob({ allowMessages })();
      // Puts Bob into Ada's contacts and not her into his. "FRIENDS" must go by his list, or
      // anybody could let himself in by adding him.
      server.store.contacts.befriend(ada.number, bob.number, "Bob");
      const [sender, receiver] = [await connect(ada), await connect(bob)];
      // Drops what Bob heard on connecting, so that the final check can demand an entirely empty
      // log.
      receiver.heard.length = 0;
      await tryEverything(sender);
      await sender.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
      const message = { type: "reversePinTriggered", created: "4" };
      await sender.ask("REVERSE_PIN_TRIGGERED", { friends: [bob.number], message });
      await receiver.settle();
      expect(receiver.heard).toEqual([]);
    },
  );

  test("a stranger who was shut out later can show nothing more, but takes back what he wrote", async () => {
    const sender = await connect(ada);
    // Sent while Bob still takes messages, so a chat exists by the time she is shut out. That is
    // the difference from the test before.
    await sender.ask("chatConfig", toBob("1"));
    setBob({ allowMessages: "DISABLED" })();
    const receiver = await connect(bob);
    receiver.heard.length = 0;
    await tryEverything(sender);
    await receiver.settle();
    // Prefers the type of the inner message and falls back on that of the event: a chat message of
    // type deleteMessages gives that, an event without a message gives its own type.
    const types = receiver.heard.map(({ payload }) => {
      const { type, message } = recordFrom(payload);
      return recordFrom(message).type ?? type;
    });
    // Of everything tried, these two come through, in this order. Taking back is allowed because
    // it shows Bob nothing new.
    expect(types).toEqual(["deleteMessages", "changeBlockStatus"]);
  });

  test("whoever is blocked hears what the other does to their chat, and nothing that her phone says by itself", async () => {
    befriend();
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    await sender.ask("chatConfig", toBob("1"));
    await receiver.ask("chatConfig", toAda("2"));
    // Ada is the one who blocks here, so the log is read as that of the blocked person.
    server.store.contacts.block(ada.number, bob.number);
    await receiver.settle();
    // Emptied only after the earlier messages and the block have settled, so none of their effects
    // are counted below.
    receiver.heard.length = 0;
    await tryEverything(sender);
    await receiver.settle();
    const types = receiver.heard.map(({ payload }) => {
      const { type, message } = recordFrom(payload);
      return recordFrom(message).type ?? type;
    });
    const settings = ["UPDATE_BUBBLE_TIMER", "UPDATE_CHAT_LOCK", "OFFLINELOCK", "OFFLINEUNLOCK"];
    // Both sides are sorted because the order of arrival doesn't matter here. Repetitions do:
    // friendAction has to arrive exactly twice.
    expect(types.toSorted()).toEqual(
      [
        ...[...typesWith("setting"), ...settings, "ssUnblockRequest", "ALLOW_COMMUNICATION"],
        ...["deleteMessages", "conversationDeleted"],
        ...["friendAction", "friendAction", "changeBlockStatus"],
      ].sort(),
    );
  });

  test("a chat that was deleted under Friends only isn't brought back by a stranger", async () => {
    await (await connect(ada)).ask("chatConfig", toBob("1"));
    setBob({ allowMessages: "FRIENDS" })();
    await (await connect(bob)).ask("convoConfig", {
      type: "DELETE_FOR_ME",
      conversation: { chatId },
    });
    // Ada's request gets the same treatment each time, and the result is read from Bob's own
    // membership in the chat, as deleting for oneself marks only that side.
    const isDeletedAfterTry = async () => {
      await ada.ask(`POST /api/conversations/updateDeleteFalse/${chatId}`, {});
      return server.store.conversations.member(chatId, bob.number)?.isDeleted;
    };
    expect(await isDeletedAfterTry()).toBe(true);
    // Nothing but the friendship changes between the two tries, so it alone decides whether the
    // chat comes back.
    befriend();
    expect(await isDeletedAfterTry()).toBe(false);
  });

  test("a request that was declined comes back with a stranger's words, and never empty", async () => {
    setBob({ allowMessages: "ALLOW_CONTACT_REQ" })();
    const [sender, holder] = [await connect(ada), await connect(bob)];
    await sender.ask("chatConfig", toBob("1"));
    await holder.ask("convoConfig", { type: "DELETE_FOR_ME", conversation: { chatId } });
    // The number of chat events heard up to the declining, against which the attempts without
    // words are measured.
    const shown = (await heardBy(holder, "convoConfig")).length;
    for (const type of ["CREATE", "FETCH_ALL_CHATS"]) {
      await sender.ask("convoConfig", { ...creation(), type });
    }
    expect(await heardBy(holder, "convoConfig")).toHaveLength(shown);
    // One payload with an empty list: the declined request is absent on a new connection too,
    // until the text below brings it back.
    expect((await connect(bob)).payloadsOf("USER_SPAM_CONVERSATIONS")).toEqual([[]]);
    await sender.ask("chatConfig", toBob("2"));
    expect((await connect(bob)).payloadsOf("USER_SPAM_CONVERSATIONS")).toMatchObject([
      [{ chatId }],
    ]);
  });

  test("notices count towards the three, what the apps tell each other unseen doesn't", async () => {
    // Ada takes messages from friends only, and Bob is none. What he sends below still reaches
    // her, since she began the chat.
    server.store.accounts.update(ada.number, { allowMessages: "FRIENDS" });
    const [a, b] = [await connect(ada), await connect(bob)];
    const unseenLocks = { type: "chatLockOnSSMsg", content: '{"messageNotAdded":true}' };
    await a.ask("convoConfig", creation());
    // This and the next message tell the apps something without showing it, so neither is taken
    // from Ada's three.
    await a.ask("chatConfig", toBob("1", { type: "userPrivacy" }));
    await a.ask("chatConfig", toBob("2", unseenLocks));
    await b.ask("chatConfig", toAda("3", unseenLocks));
    // All three share the name "4" but differ in type, so they count singly and leave 2, 1 and 0.
    for (const type of ["text", "offlineLock", "screenShot"]) {
      expect(await a.ask("chatConfig", toBob("4", { type }))).toMatchObject(OK);
    }
    // A delivery report and a screenshot notice come from Bob but are no answer, so the refusals
    // below still hold.
    await b.ask("chatConfig", toAda("5", { type: "delivery" }));
    await b.ask("chatConfig", toAda("6", { type: "screenShot" }));

    for (const type of ["text", "bubbleMessageSetting", "missedCall"]) {
      expect(await a.ask("chatConfig", toBob("7", { type }))).toMatchObject(UNANSWERED);
    }
    await a.ask("chatConfig", toBob("8", { type: "conversationDeleted" }));
    // The two unseen messages and the three that counted make five. Neither the refused ones nor
    // the deletion sent last are among them.
    expect(await heardBy(b, "chatConfig")).toHaveLength(5);
    // Of hers, the two notices are followed by what is left for her.
    const left = { type: "LEFT_UNTIL_ANSWER" };
    const heard = await heardBy(a, "chatConfig");
    // Three from Bob and two about what is left. The latter stand in second and third place,
    // between his first message and his two later ones.
    expect(heard).toHaveLength(5);
    expect(heard.slice(1, 3)).toMatchObject([
      { ...left, left: 1 },
      { ...left, left: 0 },
    ]);
  });

  test.each(["FRIENDS", "ALLOW_CONTACT_REQ"] as const)(
    "changing to %s doesn't lift the limit of a stranger who is already in",
    async (allowMessages) => {
      const sender = await connect(ada);
      for (const created of ["1", "2", "3"]) await sender.ask("chatConfig", toBob(created));
      // The three are used up under the old setting. A limit that began anew with each change
      // would let the fourth through.
      setBob({ allowMessages })();
      expect(await sender.ask("chatConfig", toBob("4"))).toMatchObject(UNANSWERED);
    },
  );

  test("calls under one name count one by one, as the phone stores them", async () => {
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    // All calls go under the name "2", so only their time or content can tell them apart.
    const call = (fields: object) =>
      sender.ask("chatConfig", toBob("2", { type: "missedCall", ...fields }));
    // The text was the first of three, the calls at 5 and 6 are the second and third. The second
    // call at 6 is a repetition and costs nothing.
    for (const time of ["5", "6", "6"]) expect(await call({ time })).toMatchObject(OK);
    expect(await call({ time: "7" })).toMatchObject(UNANSWERED);
    // Same name and same time, but other content makes it a new entry, and there is none left for
    // it.
    expect(await call({ time: "6", content: "another entry" })).toMatchObject(UNANSWERED);
  });

  test("a stranger's reversed PIN erases the chat, and announces nothing", async () => {
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    await sender.ask("convoConfig", creation());
    const message = { type: "reversePinTriggered", created: String(Date.now()) };
    await sender.ask("REVERSE_PIN_TRIGGERED", { friends: [bob.number], message });
    // Bob gets no chat message about it: a stranger mustn't use the announcement to be noticed.
    // The deletion itself arrives as a convoConfig event.
    expect(await heardBy(receiver, "chatConfig")).toEqual([]);
    expect(receiver.payloadsOf("convoConfig").at(-1)).toMatchObject({ type: "DELETEFOREVEYONE" });
  });

  test("the acknowledgement doesn't give away that somebody who hides it is online", async () => {
    setBob({ hideLastSeen: true })();
    await connect(bob);
    // Bob is connected, yet Ada reads the acknowledgement that is used elsewhere for somebody who
    // is away.
    expect(await (await connect(ada)).ask("chatConfig", toBob("1"))).toMatchObject(SAVED);
  });

  test("nobody makes himself known by saying that the other began the chat", async () => {
    // Marks Ada as the one who received the request, which would make Bob its author. The store
    // has to go by who really sent the event.
    await (await connect(ada)).ask("convoConfig", creation({ isSpam: { [ada.number]: true } }));
    expect(server.store.conversations.find(ada.number, chatId)?.creator).toBe(ada.number);
  });

  test("a request takes two messages, and only its holder can accept it", async () => {
    setBob({ allowMessages: "ALLOW_CONTACT_REQ" })();
    const sender = await connect(ada);
    const accepted = { [ada.number]: false, [bob.number]: false };
    const acceptance = { type: "ALLOW_COMMUNICATION", conversationId: chatId, data: accepted };
    // Ada claims twice that the request is accepted, once while creating the chat and once by the
    // event of its own below. Neither may help her.
    await sender.ask("convoConfig", {
      ...creation({ isSpam: accepted }),
      subType: "ADD_FRIEND_VIA_LINK",
    });
    await sender.ask("chatConfig", { ...acceptance, to: bob.number });
    for (const created of ["1", "2"]) await sender.ask("chatConfig", toBob(created));
    // A request leaves room for two messages and not three, so already the third is refused.
    expect(await sender.ask("chatConfig", toBob("3"))).toMatchObject(UNANSWERED);

    const holder = await connect(bob);
    // Bob finds the chat among the requests and not in his ordinary list, with Ada as its author.
    expect(holder.payloadsOf("INIT")).toMatchObject([{ data: { conversations: [] } }]);
    expect(holder.payloadsOf("USER_SPAM_CONVERSATIONS")).toMatchObject([
      [{ chatId, creator: ada.number }],
    ]);
    // The same acceptance as Ada's, but from the holder. It reaches her, and after it "3", refused
    // before, and "4" both pass.
    await holder.ask("chatConfig", { ...acceptance, to: ada.number });
    expect(await heardBy(sender, "chatConfig")).toMatchObject([acceptance]);
    for (const created of ["3", "4"]) {
      expect(await sender.ask("chatConfig", toBob(created))).toMatchObject(OK);
    }
  });

  test("whoever writes in a chat has accepted it, though his phone knows of no request", async () => {
    setBob({ allowMessages: "ALLOW_CONTACT_REQ" })();
    const [sender, holder] = [await connect(ada), await connect(bob)];
    await sender.ask("chatConfig", toBob("1"));
    // He had begun it himself, at the same time.
    await holder.ask("chatConfig", toAda("2"));
    // The acceptance comes before the message, so Ada's phone knows that the chat is open when the
    // words arrive.
    expect(await heardBy(sender, "chatConfig")).toMatchObject([
      { type: "ALLOW_COMMUNICATION", data: { [bob.number]: false } },
      { message: { created: "2" } },
    ]);
    // A newly linked device finds the chat in the ordinary list, so the acceptance was stored and
    // not merely announced.
    expect((await connect(link(bob))).payloadsOf("INIT")).toMatchObject([
      { data: { conversations: [{ chatId }] } },
    ]);
  });

  test("somebody who is blocked can erase nothing on the other side", async () => {
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    // From here on Ada tries four ways of removing something from Bob's side: the chat, the PIN, a
    // single message and her account.
    server.store.contacts.block(bob.number, ada.number);
    const message = { type: "reversePinTriggered", created: "2" };
    await sender.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
    await sender.ask("REVERSE_PIN_TRIGGERED", { friends: [bob.number], message });
    await sender.ask("chatConfig", toBob("3", { type: "deleteMessages", content: '["1"]' }));
    await sender.ask("UPDATE_USER_REAL_TIMEINFO", { type: "ACCOUNT_DELETED", to: bob.number });
    const receiver = await connect(bob);
    // The last six entries, compared by place, still hold the chat and message "1". An entry of
    // type deletion among them would shift the rest and fail the match.
    expect(receiver.heard.slice(-6)).toMatchObject([
      { event: "UI_LAYOUTS" },
      { payload: { data: { conversations: [{ chatId }] } } },
      {},
      { payload: [{ created: "1" }] },
      {},
      { event: "GET_PENDING_CALL" },
    ]);
  });

  test("forged and malformed events are refused, and the next one is served", async () => {
    // They are friends, so a refusal below is due to the event itself and not to Ada being a
    // stranger.
    befriend();
    // A chat between Bob and a third number, in which Ada has no part.
    const foreign = createChatID(bob.number, "555555555");
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    const heardBefore = receiver.heard.length;
    // Each row has one thing wrong, such as a foreign chat, an empty content or a time that is no
    // number. The last event name is one that any plain JavaScript object inherits, so looking it
    // up carelessly would find something.
    const forgeries: [string, unknown][] = [
      ["chatConfig", { ...toBob("1"), conversationId: foreign }],
      ["chatConfig", toBob("1", { conversationId: foreign })],
      ["chatConfig", { ...toBob("1", { content: '{"isBlocked":true}' }), type: "ADMIN_ACTION" }],
      ["chatConfig", { ...toBob("1"), type: "DELETE_MESSAGE_ARRAY", ids: ["1"] }],
      ["chatConfig", { type: "messageSeen", to: bob.number, conversationId: chatId }],
      ["chatConfig", toBob("1", { type: "mediaTimeExceeded" })],
      ["chatConfig", toBob("1", { content: "" })],
      ["chatConfig", toBob("yesterday")],
      ["chatConfig", rawEnvelope(ada.number, "555555555", { created: "1" })],
      ["chatConfig", rawEnvelope(ada.number, OFFICIAL_NUMBERS.support, { created: "1" })],
      ["chatConfig", null],
      ["convoConfig", { type: "DEVICE_CHANGED", to: bob.number, isDeleteData: true }],
      [
        "convoConfig",
        { type: "DELETEFOREVEYONE", to: bob.number, conversation: { chatId: foreign } },
      ],
      ["convoConfig", creation({ chatId: foreign })],
      ["checkConversationExists", { conversationId: foreign }],
      ["FRIEND_ACTION_CHANGED", { type: "friendAction", created: "1", conversationId: foreign }],
      ["USER_ACTION_CHANGED", { friends: [bob.number], message: toBob("1").message }],
      ["DEVICE_CHANGED", { to: bob.number, udid: "mine", isDeleteData: true }],
      ["REQUEST", { to: bob.number }],
      ["GROUP_CONFIG", { type: "CREATE_GROUPV4" }],
      ["constructor", {}],
    ];
    for (const [event, payload] of forgeries) {
      // The second argument is printed on failure, since the loop would otherwise not tell which
      // pair got through.
      expect(await sender.ask(event, payload), JSON.stringify([event, payload])).toMatchObject({
        status: "error",
      });
    }
    for (const garbage of [
      { type: "object", data: "no cipher" },
      { type: "object", data: {} },
      7,
    ]) {
      // Sent without the usual wrapping, so these test the step before any event is read: text
      // that doesn't decrypt, data of the wrong type, and no envelope at all.
      expect(await sender.askBare("chatConfig", garbage)).toMatchObject({ status: "error" });
    }
    await receiver.settle();
    expect(receiver.heard).toHaveLength(heardBefore);

    // Under a key of its own choosing, appended, and in somebody else's name.
    const impostor = { user: bob.number, sender: bob.number, receiver: "555555555" };
    // Bob is named as author both in the envelope and in the message, and a third number as the
    // receiver. The event is accepted, but has to arrive with these claims replaced by Ada's and
    // Bob's real numbers.
    const { data } = createCodec("any").wrap({ ...toBob("1", impostor), from: bob.number });
    const appended = joinTrailingKey(String(data), await transportKey("any"));
    await sender.askBare("chatConfig", { type: "object", data: appended });
    const stamped = { user: ada.number, sender: ada.number, receiver: bob.number };
    expect(await heardBy(receiver, "chatConfig")).toMatchObject([
      { from: ada.number, message: stamped },
    ]);
  });
});
