/*
 * Drives two signed-up accounts, ada and bob, over raw sockets against a test server and checks
 * what one side hears when the other's settings, picture, contacts, presence or account change. In
 * the describe block the two are friends before each test starts; the two tests after it begin
 * with a contact entered on Ada's side alone. State is changed either by events and requests, as a
 * phone would, or straight in server.store, which decides what is true. A socket's heard log keeps
 * growing while it is open, so a test notes its length, empties it or reads its end before judging
 * what is new.
 */
import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  deletion,
  eventsOf,
  eventually,
  heardBy,
  link,
  SAVED,
  server,
  toAda,
  toBob,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { formWith, refused, signUpRaw } from "@testing/raw/rawApi";
import type { Credentials, RawSocket } from "@testing/raw/rawSocket";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { ECALLSTATES } from "@/wire/enums";
import { listFrom, recordFrom } from "@/wire/json";

withAdaAndBob();

describe("friends", () => {
  // Tests in this block start with a friendship already in place. The two tests at the end of the
  // file stand outside because they need a Bob who never added Ada.
  beforeEach(befriend);

  test("friends and own devices hear of the settings as they are, whatever a phone says of them", async () => {
    // Linked before the events below but connected only near the end, so what this device hears
    // was kept for it while it was away.
    const tablet = link(ada);
    const sender = await connect(ada);
    const imageUrl = "https://tracker.example/pixel";
    // Written straight into the store, so the server's truth is DISABLED and true before the phone
    // says anything.
    server.store.accounts.update(ada.number, { allowCalls: ECALLSTATES.DISABLED, hideDS: true });
    // Each field contradicts the account: FRIENDS against DISABLED, 0 against true, Old against
    // Ada, and a picture on a foreign host. Any of them reaching Bob would show that the phone's
    // word was passed on.
    const old = { allowCalls: "FRIENDS", hideDS: 0, userName: "Old", imageUrl };
    await sender.ask("UPDATE_USER_PRIVACY", old);
    const content = JSON.stringify({ type: "chatPrivacyUpdate", data: { data: old } });
    await sender.ask("SYNC_USER_SETTINGS", { content });
    const data = { imageUrl, userName: "Old", created: "1" };
    await sender.ask("UPDATE_USER_REAL_TIMEINFO", { type: "PROFILE_IMAGE", to: bob.number, data });

    // Bob connects after all three events, so he is judged by what the server hands out on
    // connecting and not by live delivery.
    const receiver = await connect(bob, { isNewUserLoggedIn: true });
    const told = expect.stringContaining('"allowCalls":"DISABLED"');
    // An empty object matches any entry, so the two of them only hold the places between the
    // entries that matter. The array length still counts: exactly five are compared.
    expect(receiver.heard.slice(-5)).toMatchObject([
      { payload: [{ type: "userPrivacy", conversationId: chatId, content: told }] },
      {},
      {},
      { event: "UPDATE_FRIENDS", payload: { data: [{ allowCalls: "DISABLED", hideDS: true }] } },
      {
        event: "UPDATE_USER_REAL_TIMEINFO",
        payload: { from: ada.number, data: { userName: "Ada" } },
      },
    ]);
    // Searches the whole log as text, so the foreign address would be found at any depth, also in
    // the two entries skipped above.
    expect(JSON.stringify(receiver.heard)).not.toContain("tracker");
    const other = await connect(tablet);
    expect(other.payloadsOf("UPDATE_USER_SETTING")).toMatchObject([{ message: { content: told } }]);
    // Here the settings are a JSON string inside another JSON string, so their quotes carry a
    // backslash. The plain pattern used for Bob would not match.
    const copy = expect.stringContaining('\\"allowCalls\\":\\"DISABLED\\"');
    expect(other.payloadsOf("SYNC_USER_SETTINGS")).toMatchObject([{ content: copy }]);
  });

  test("a picture is for its owner's contacts, and for none whom he has blocked", async () => {
    const imageUrl = await ada.read("POST aws/uploadprofile", formWith("GIF89a and then some"));
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    const thumbBase64 = "her face";
    const message = { type: "userPrivacy", content: JSON.stringify({ thumbBase64 }) };
    const data = { imageUrl, base64Image: thumbBase64 };
    const lookUp = () => bob.ask(`GET UserFriend/getuserreferral?friendNumber=${ada.number}`);
    // Counts how often the address and the thumbnail occur, in that order. Splitting a text at a
    // part that occurs twice gives three pieces, and three less one is two.
    const timesIn = (told: unknown) =>
      [imageUrl, thumbBase64].map((part) => JSON.stringify(told).split(part).length - 1);

    // Sends the same picture by four different events and returns only what Bob's socket heard
    // from them, so that the calls before and after the unfriending can be compared.
    async function tell(): Promise<unknown[]> {
      const before = receiver.heard.length;
      const news = { friends: [bob.number], message: { ...message, created: "1" } };
      await sender.ask("UPDATE_USER_PRIVACY", { thumbBase64 });
      await sender.ask("USER_ACTION_CHANGED", news);
      await sender.ask("chatConfig", toBob("2", message));
      await sender.ask("UPDATE_USER_REAL_TIMEINFO", {
        type: "PROFILE_IMAGE",
        to: bob.number,
        data,
      });
      await receiver.settle();
      return receiver.heard.slice(before);
    }
    // The four events and Bob's own look-up together carry the address five times and the
    // thumbnail five times. This is the control: without it the zeros below could come from a
    // picture that is never told.
    expect(timesIn([await tell(), await lookUp()])).toEqual([5, 5]);
    server.store.contacts.unfriend(ada.number, bob.number);
    const told = await tell();
    // Four entries still arrive after the unfriending. The zeros in the next check therefore mean
    // that the picture was taken out, not that the news was held back.
    expect(told).toHaveLength(4);
    expect(timesIn([told, await lookUp()])).toEqual([0, 0]);
    // The friendship is restored first, so that the zeros after it can be due to the block alone
    // and not to the missing contact.
    befriend();
    server.store.contacts.block(ada.number, bob.number);
    expect(timesIn(await lookUp())).toEqual([0, 0]);
  });

  test("under which name somebody was saved, the account's other devices hear, and he doesn't", async () => {
    const [sender, tablet, receiver] = [
      await connect(ada),
      await connect(link(ada)),
      await connect(bob),
    ];
    const whatsMyName = "Meier, never pays";
    const content = JSON.stringify({ eventType: "editName", userNumber: bob.number, whatsMyName });
    // toBob builds a whole chat envelope, but this event takes the bare message, hence only that
    // part is used.
    const action = toBob("1", { type: "friendAction", content }).message;
    await sender.ask("FRIEND_ACTION_CHANGED", action);
    await Promise.all([tablet.settle(), receiver.settle()]);
    expect(JSON.stringify(tablet.heard)).toContain(whatsMyName);
    // Proves that the action did reach Bob. Without this line the next one would also pass if he
    // had heard nothing at all.
    expect(JSON.stringify(receiver.heard)).toContain("editName");
    expect(JSON.stringify(receiver.heard)).not.toContain(whatsMyName);
  });

  test("a closed account takes leave of its friends, and of no stranger, and no other does", async () => {
    // Cleo signs up but is befriended with nobody, so she is the stranger whom the farewell names
    // next to Bob.
    const cleo = await signUpRaw(server, "Cleo");
    const leaver = await connect(ada);
    const message = {
      type: "userAction",
      created: "1",
      content: '{"eventType":"ACCOUNT_DELETED"}',
    };
    const farewell = { friends: [bob.number, cleo.number], message };
    const data = { type: "ACCOUNT_DELETED" };
    // Three ways to claim a closed account while it is still open. The last one hides the claim in
    // data, under a type that is harmless in itself, so a check of the outer type alone would let
    // it pass.
    const lies: [string, object][] = [
      ["USER_ACTION_CHANGED", farewell],
      ["UPDATE_USER_REAL_TIMEINFO", { type: "ACCOUNT_DELETED", to: bob.number }],
      ["UPDATE_USER_REAL_TIMEINFO", { type: "FRIEND_UPDATED", to: bob.number, data }],
    ];
    for (const [event, lie] of lies) {
      expect(await leaver.ask(event, lie)).toMatchObject(refused("not_allowed"));
    }
    // Closes the account in the store while the leaver's socket stays open. The same farewell that
    // was refused a moment ago is now sent again, but an ordinary message from that socket is
    // refused.
    server.store.closeAccount(ada.number);
    await leaver.ask("USER_ACTION_CHANGED", farewell);
    expect(await leaver.ask("chatConfig", toBob("2"))).toMatchObject(refused("not_allowed"));
    // Connects afresh for each account, so it reads what was kept for somebody who was away while
    // the account was closed.
    const newsFor = async (it: Credentials) =>
      (await connect(it)).payloadsOf("UPDATE_USER_REAL_TIMEINFO");
    // One entry is expected although four events in all spoke of the closing, so neither the
    // refused claims nor repetition left anything behind.
    expect(await newsFor(bob)).toMatchObject([
      { type: "ACCOUNT_DELETED", from: ada.number, data: { created: expect.any(String) } },
    ]);
    expect(await newsFor(cleo)).toEqual([]);
  });

  describe("of an account that is closed", () => {
    // Each row pairs a title with a function. The functions run inside the test, once ada and the
    // server are ready, and not while the table is built.
    const CLOSINGS: [string, () => Promise<unknown>][] = [
      ["whose phone says nothing", () => ada.change("POST users/deactive")],
      [
        "as the server is killed",
        async () => {
          // The restart follows at once, so the friends can only hear of the closing if what is
          // owed to them was stored and is taken up again by the restarted server.
          server.store.closeAccount(ada.number);
          await server.restart();
        },
      ],
    ];

    test.each(CLOSINGS)("%s, each friend hears, and loses the chat", async (_, close) => {
      const cleo = await signUpRaw(server, "Cleo");
      // Cleo has Ada as a contact but no chat with her, while Bob has both. Hence both must get
      // the notice, and only Bob is checked for a deleted chat.
      server.store.contacts.befriend(cleo.number, ada.number, "Ada");
      await (await connect(ada)).ask("chatConfig", toBob("1"));
      await close();
      // Farewells are worked off after the closing has returned, so the test polls until none is
      // owed before anybody connects.
      const isSettled = () => server.store.farewells.owed().length === 0;
      await eventually(isSettled).toBe(true);
      const gone = { type: "ACCOUNT_DELETED", from: ada.number };
      const [bobs, cleos] = [await connect(bob), await connect(cleo)];
      expect(bobs.payloadsOf("convoConfig")).toMatchObject([{ type: "DELETEFOREVEYONE" }]);
      // One payload holding an empty list: the message that Ada wrote before closing is gone from
      // what Bob is given.
      expect(bobs.payloadsOf("GET_USER_ALL_MESSAGES")).toEqual([[]]);
      for (const { payloadsOf } of [bobs, cleos]) {
        expect(payloadsOf("UPDATE_USER_REAL_TIMEINFO")).toMatchObject([gone]);
      }
    });

    test("whoever had blocked it keeps all, also on another phone and once the block is lifted", async () => {
      const leaver = await connect(ada);
      await leaver.ask("chatConfig", toBob("1"));
      await bob.read("POST UserFriend/block", { friendNumber: ada.number });
      await ada.change("POST users/deactive");
      // The leaver also announces her closing herself, over the socket she still has. That must
      // not get round the block either.
      await leaver.ask("UPDATE_USER_REAL_TIMEINFO", { type: "ACCOUNT_DELETED", to: bob.number });
      await eventually(() => server.store.farewells.owed()).toEqual([]);

      // The first round changes nothing and runs while the block stands, the second lifts it. Both
      // rounds expect the same, so the unblocking must not set off a farewell that was held back.
      for (const lift of [
        async () => {},
        () => bob.read("POST UserFriend/unblock", { friendNumber: ada.number }),
      ]) {
        await lift();
        const phone = await connect(bob, { isNewUserLoggedIn: true });
        // Asks about Ada by number, which would be the phone's occasion to learn that she is gone.
        // The checks below expect silence on that too.
        await phone.ask("updateFriendsForce", ada.number);
        expect(phone.payloadsOf("INIT")).toMatchObject([{ data: { conversations: [{ chatId }] } }]);
        expect(phone.payloadsOf("GET_USER_ALL_MESSAGES")).toMatchObject([[{ created: "1" }]]);
        for (const event of ["convoConfig", "UPDATE_USER_REAL_TIMEINFO", "UPDATE_USER_SETTING"]) {
          expect(phone.payloadsOf(event)).toEqual([]);
        }
      }
    });

    test.each(["blocked", "erased"])(
      "whoever has a chat with it that was %s can't write there, and changes it on all his devices",
      async (end) => {
        await (await connect(ada)).ask("chatConfig", toBob("1"));
        const [phone, laptop] = [await connect(bob), await connect(link(bob))];
        // Used twice: before the closing in the blocked case, and near the end in both cases,
        // where blocking an account that no longer exists must still answer ok.
        const block = () => bob.ask("POST UserFriend/block", { friendNumber: ada.number });
        // The lock is set while Ada's account is still open, so that the end of the test has
        // something to undo after she is gone.
        await phone.ask("convoConfig", {
          type: "OFFLINELOCK",
          to: ada.number,
          chatId,
          conversation: { chatId },
        });
        if (end === "blocked") await block();
        await ada.change("POST users/deactive");
        await eventually(() => server.store.farewells.owed()).toEqual([]);
        // Empties the log in place, so that what the laptop hears from here on comes from the
        // phone's changes and not from the closing.
        laptop.heard.length = 0;

        const sealedFor = "her key";
        const changes = [
          "deleteMessages",
          "deleteMessageForMe",
          "bubbleMessageSeen",
          "viewOnceOpened",
        ];
        // These four change what is already in the chat and add nothing to read, so they are saved
        // even with nobody on the other side.
        for (const type of changes) {
          const change = toAda(`2${type.length}`, { type, content: deletion("1") });
          expect(await phone.ask("chatConfig", { ...change, sealedFor })).toEqual(SAVED);
        }
        const heard = await heardBy(laptop, "chatConfig");
        // The laptop must hear all four, in the order in which the phone sent them.
        expect(heard).toMatchObject(changes.map((type) => ({ message: { type } })));
        const reason = end === "blocked" ? "friend_not_exists" : "friend_deleted";
        // A new text is refused, unlike the changes above, and the reason differs by case: a
        // blocked account counts as no friend, an erased one as deleted.
        expect(await phone.ask("chatConfig", toAda("3"))).toMatchObject(refused(reason));
        expect((await block()).status).toBe("ok");
        const unlock = { type: "OFFLINEUNLOCK", to: ada.number, conversation: { chatId } };
        await phone.ask("convoConfig", unlock);
        expect(server.store.conversations.find(bob.number, chatId)?.details).toMatchObject({
          offlineLockedBy: "",
        });
      },
    );
  });

  test("the friend list comes in pages, and a device is told once of whom it lacks", async () => {
    // Numbers run from 300000000 to 300000099. Together with Bob, who is befriended already, Ada
    // has 101 friends.
    const numbers = Array.from({ length: 100 }, (_, index) => String(300_000_000 + index));
    server.store.transaction(() => {
      for (const number of numbers) {
        server.store.accounts.create(number, "key", {});
        server.store.contacts.befriend(ada.number, number, "Friend");
      }
    });
    const socket = await connect(ada);
    const page = (pageNumber: number) => socket.ask("reSyncFriends", { pageNumber });
    expect(await page(1)).toMatchObject({ totalPages: 2, hasNextPage: true });
    // With 101 friends in two pages and a single one on the second, the first page holds 100. One
    // friend fewer and there would be no second page to test.
    expect(await page(2)).toMatchObject({
      items: [{ userNumber: numbers.at(-1) }],
      hasNextPage: false,
    });
    // This report lacks Bob, so he is sent. The second names everybody and leaves nothing to send,
    // and the third lacks him again without his being sent twice.
    await socket.ask("UPDATE_FRIENDS", { friends: numbers.join() });
    await socket.ask("UPDATE_FRIENDS", { friends: [...numbers, bob.number].join() });
    // A phone that is still storing its friends reports after each.
    await socket.ask("UPDATE_FRIENDS", { friends: numbers.join() });
    expect(socket.payloadsOf("UPDATE_FRIENDS")).toMatchObject([
      { data: [{ userNumber: bob.number }] },
    ]);

    const fresh = await connect(ada, { isNewUserLoggedIn: true });
    // Turns each list into its length, so the expected 100 and 1 say that a new login is sent all
    // 101 friends unasked, split as the pages are.
    const listed = () =>
      fresh.payloadsOf("UPDATE_FRIENDS").map((list) => listFrom(recordFrom(list).data).length);
    await eventually(listed).toEqual([100, 1]);
  });

  test("a phone that comes back hears who is no contact any more, or not blocked, or gone", async () => {
    const { contacts } = server.store;
    const cleo = await signUpRaw(server, "Cleo");
    const dan = await signUpRaw(server, "Dan");
    // Three different endings: Bob is dropped from the contacts, Cleo is blocked and released
    // again, and Dan is a contact whose account closes.
    contacts.unfriend(ada.number, bob.number);
    contacts.block(ada.number, cleo.number);
    contacts.unblock(ada.number, cleo.number);
    contacts.befriend(ada.number, dan.number, "Dan");
    server.store.closeAccount(dan.number);

    const socket = await connect(ada);
    await socket.ask("updateFriendsForce", "");
    expect(socket.payloadsOf("UPDATE_FRIENDS")).toEqual([]);
    await socket.ask("updateFriendsForce", [bob.number, cleo.number, dan.number].join());
    // A closed account is told by an event of its own, while the two others share one list. Dan
    // must therefore not appear in that list, which has exactly two entries.
    expect(socket.payloadsOf("UPDATE_USER_REAL_TIMEINFO")).toMatchObject([
      { type: "ACCOUNT_DELETED", from: dan.number, to: ada.number },
    ]);
    expect(socket.payloadsOf("UPDATE_FRIENDS")).toMatchObject([
      {
        data: [
          { userNumber: bob.number, isInMyContacts: false },
          { userNumber: cleo.number, isBlockedByMe: false },
        ],
      },
    ]);
  });

  test("news for very many lets others pass, but not the sender's next event", async () => {
    const [sender, other] = [await connect(ada), await connect(bob)];
    // With Bob these make four accounts that have Ada as a contact, so her news is put into
    // several inboxes and there is a gap between them in which others can be served.
    for (const name of ["Cleo", "Dan", "Eve"]) {
      const { number } = await signUpRaw(server, name);
      server.store.contacts.befriend(number, ada.number, "Ada");
    }
    const answered: string[] = [];
    const ask = async (socket: RawSocket, name: string, event: string) => {
      await socket.ask(event, {});
      answered.push(name);
    };
    const { inbox } = server.store;
    // The original is taken before the spy replaces it. Calling inbox.put inside the mock would
    // call the mock again without end.
    const { put } = inbox;
    let passing: Promise<void> | undefined;
    vi.spyOn(inbox, "put").mockImplementation((...item) => {
      // Runs at the first put and not again, so Bob's request starts while Ada's news is still
      // being handed out.
      passing ??= ask(other, "passed", "UPDATE_SENT_STATUS");
      // Takes as long as thousands of friends would.
      const until = performance.now() + 30;
      // A busy loop on purpose: it holds the event loop as real work would. Awaiting a timer would
      // let others pass by itself and prove nothing.
      while (performance.now() < until);
      put(...item);
    });
    await Promise.all([
      ask(sender, "news", "UPDATE_USER_PRIVACY"),
      ask(sender, "next", "UPDATE_SENT_STATUS"),
    ]);
    await passing;
    // Bob's request finishes before the news does, so the server pauses between recipients. Ada's
    // second event, sent together with her first, still has to wait for it.
    expect(answered).toEqual(["passed", "news", "next"]);
  });

  test("presence and typing are told to a friend, but not when hidden or blocked", async () => {
    const watcher = await connect(ada);
    const status = () => watcher.ask("checkUserStatus", { userId: bob.number });
    expect(await status()).toMatchObject({ online: false, hideLastSeen: false });
    const heardBefore = watcher.heard.length;
    const first = await connect(bob);
    await first.ask("typing", { to: ada.number });
    first.close();
    // An exact comparison in order: coming online, typing and going offline are each heard once,
    // with nothing between them.
    await eventually(() => watcher.heard.slice(heardBefore)).toEqual([
      { event: `user_online_${bob.number}`, payload: undefined },
      { event: "typing", payload: { from: bob.number } },
      {
        event: `user_offline_${bob.number}`,
        payload: { id: bob.number, lastSeen: expect.any(String) },
      },
    ]);

    const second = await connect(bob);
    // Changes the stored setting first and then sends the event by which a phone reports it, so
    // the server finds the new value when it handles the report.
    const hide = (hideLastSeen: boolean) => {
      server.store.accounts.update(bob.number, { hideLastSeen });
      return second.ask("onHideLastSeen", { hideLastSeen });
    };
    const hidden = `hideOnlineStatusChanged_${bob.number}`;
    await hide(true);
    // An exact match, so the answer must not carry an online state or a last-seen time beside the
    // flag.
    expect(await status()).toEqual({ hideLastSeen: true });
    await eventually(() => eventsOf(watcher).at(-1)).toBe(hidden);
    for (const event of ["typing", "stopTyping"]) await second.ask(event, { to: ada.number });
    expect(await status()).toEqual({ hideLastSeen: true });
    expect(eventsOf(watcher).at(-1)).toBe(hidden);
    // Bob now stops hiding but blocks Ada. She must get the same answer as before, so the block
    // looks to her like a hidden status.
    server.store.contacts.block(bob.number, ada.number);
    await hide(false);
    await second.ask("typing", { to: ada.number });
    expect(await status()).toEqual({ hideLastSeen: true });
    expect(eventsOf(watcher).at(-1)).toBe(hidden);
  });

  test("who watches hears that somebody hides, also if the phone that hid him never says so", async () => {
    const watcher = await connect(ada);
    await connect(bob);
    await watcher.ask("checkUserStatus", { userId: bob.number });
    // Goes by the HTTP request alone. Bob's socket is open but never sends onHideLastSeen, so the
    // request itself has to tell the watcher.
    await bob.ask("PUT users", { hideLastSeen: true });
    await eventually(() => eventsOf(watcher).at(-1)).toBe(`hideOnlineStatusChanged_${bob.number}`);
    await bob.ask("PUT users", { hideLastSeen: false });
    await eventually(() => eventsOf(watcher).at(-1)).toBe(`user_online_${bob.number}`);
  });

  test("a phone follows those for whom it asked last, and never a whole town", async () => {
    const town = Array.from({ length: 250 }, (_, at) => String(500_000_000 + at));
    for (const number of town) server.store.accounts.create(number, "key", {});
    const watcher = await connect(ada);
    const follow = (friendNumber: string) => watcher.ask("JOINFRIENDSROOM", { friendNumber });
    // Bob is followed first and 250 others after him, so he is the oldest of 251 when the limit
    // drops somebody.
    await follow(bob.number);
    await Promise.all(town.map(follow));
    const last = link({ ...bob, number: town.at(-1) ?? "" });
    // Bob comes online before the last of the town. Once the later event has been heard, the
    // absence of his is no mere matter of time.
    await connect(bob);
    await connect(last);
    await eventually(() => eventsOf(watcher)).toContain(`user_online_${last.number}`);
    expect(eventsOf(watcher)).not.toContain(`user_online_${bob.number}`);
  });
});

test("of somebody who has never been answered, a phone hears what the server knows, and little of that in a day", async () => {
  // Ada can add Bob without asking him: it takes no more than his number.
  server.store.contacts.befriend(ada.number, bob.number, "Bob");
  server.store.conversations.open(ada.number, bob.number);
  const [stranger, receiver] = [await connect(ada), await connect(bob)];
  const padding = "x".repeat(100_000);
  const profile = {
    type: "userPrivacy",
    content: JSON.stringify({ appVersion: padding }),
    padding,
  };
  // Lets the given event be sent 15 times and returns the length of what Bob heard as JSON. The
  // log's length goes in front of the round, so with 7 entries heard the names run from 71 to 715.
  async function bytesToldBy(say: (created: string) => Promise<unknown>): Promise<number> {
    const before = receiver.heard.length;
    for (let round = 1; round <= 15; round++) await say(`${before}${round}`);
    await receiver.settle();
    return JSON.stringify(receiver.heard.slice(before)).length;
  }
  const unseen: ((created: string) => Promise<unknown>)[] = [
    (created) => stranger.ask("chatConfig", toBob(created, profile)),
    (created) =>
      stranger.ask("USER_ACTION_CHANGED", {
        friends: [bob.number],
        message: { ...profile, created },
      }),
    (created) =>
      stranger.ask("UPDATE_USER_REAL_TIMEINFO", {
        type: "PROFILE_IMAGE",
        to: bob.number,
        data: { created, base64Image: padding, padding },
      }),
  ];
  // Each of the three ways sends at least 1,500,000 characters in its 15 rounds. A result below
  // 50,000 means that not even one padding of 100,000 came through.
  for (const say of unseen) expect(await bytesToldBy(say)).toBeLessThan(50_000);

  const edit = (created: string) =>
    stranger.ask("chatConfig", toBob(created, { type: "editMessage", content: padding }));
  // An edit is shown to the reader, so its text does pass, but not without end: 15 edits would
  // make 1,500,000 characters, and below 1,200,000 at most eleven whole ones fit.
  expect(await bytesToldBy(edit)).toBeLessThan(1_200_000);
});

test("a stranger has a phone look him up only some times a day, however short his news is", async () => {
  server.store.contacts.befriend(ada.number, bob.number, "Bob");
  server.store.conversations.open(ada.number, bob.number);
  const [stranger, receiver] = [await connect(ada), await connect(bob)];
  for (let news = 0; news < 200; news++) {
    // The value differs each time, so none of the 200 can be dropped as a repetition of the one
    // before.
    await stranger.ask("UPDATE_USER_PRIVACY", { appVersion: String(news) });
  }
  const lookUps = (await heardBy(receiver, "chatConfig")).length;
  // Both bounds matter: the lower one shows that news does get through at first, the upper one
  // that most of the 200 cause nothing on Bob's phone.
  expect(lookUps).toBeGreaterThan(10);
  expect(lookUps).toBeLessThan(100);
});
