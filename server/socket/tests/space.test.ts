/*
 * Checks where the space that the server gives away has an end, and who may still write once
 * somebody has used up his share. `withAdaAndBob` sets small limits for each group of tests, so
 * that a few messages of about 10 kB reach them. `flood` fills a chat and `fill` a group until
 * something is refused, after which the tests look at what still passes or what was dropped. Some
 * states are put straight into the store, because they lie months back or beyond the limits. Old
 * entries are dropped only after a refusal, so tests settle or poll before they try again.
 */
import { LIMITS } from "@server/limits";
import { DAY } from "@server/time";
import { takeFaults } from "@testing/faults";
import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  creation,
  deletion,
  eventually,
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
import { refused, signUpRaw } from "@testing/raw/rawApi";
import { batchOf } from "@testing/raw/rawGroups";
import {
  type Credentials,
  openRawSocket,
  type RawSocket,
  rawEnvelope,
} from "@testing/raw/rawSocket";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { isAccepted } from "@/wire/socket/replies";
import { isPlausible } from "@/wire/time";

/**
 * The refusal that a sender gets when his message would go beyond a share of space. Other limits
 * answer with other codes, so comparing with this one also tells which kind was reached.
 */
const FULL = refused("inbox_full");
/**
 * One character is one byte here, so `padding(10)` is 10,240 bytes. The envelope around it comes
 * on top, which is why messages are a little larger than the number says.
 */
const padding = (kilobytes: number) => "x".repeat(kilobytes * 1024);
/**
 * Counts entries, not kilobytes, and only those of Bob's phone, not of devices linked to it.
 */
const waitingForBob = () => server.store.inbox.countFor({ account: bob.number, udid: bob.udid });

/** Sends messages of about 10 kB until one is refused, and says how many were taken. */
async function flood(sender: Credentials, to: string, type = "text"): Promise<number> {
  const socket = await connect(sender);
  for (let taken = 0; taken < 100; taken++) {
    // The messages of each flood are named "1", "2", "3" and so on, from the start again with each
    // call. Tests that erase or fetch them afterwards rely on these names.
    const fields = { type, created: String(taken + 1), metaData: padding(10) };
    const reply = await socket.ask("chatConfig", rawEnvelope(sender.number, to, fields));
    if (isAccepted(reply)) continue;
    // Any other refusal fails the test, as it would mean that something else than the space has
    // stopped the flood.
    expect(reply).toMatchObject(FULL);
    return taken;
  }
  throw new Error("Nothing stopped the flood");
}

async function groupWithBob() {
  const phone = await connect(ada);
  const groupId = "1700000000000";
  const config = (type: string, fields: object) =>
    phone.ask("GROUP_CONFIG", { type, groupId, ...fields });
  await config("CREATE_GROUPV4", { groupName: "Ours" });
  // Bob is put into the group directly, without an invitation. He joined at 1, which is no later
  // than any post that the tests write.
  server.store.groups.setMember(groupId, bob.number, { standing: "joined", joinedAt: 1 });
  // Writes one post of about 10 kB as Ada. The reason for a refusal is lost here, so a test that
  // cares about it has to ask by itself.
  const isTaken = async (created: number) => {
    const message = { type: "text", content: "sealed", metaData: padding(10) };
    return isAccepted(
      await config("CREATE_MESSAGE", { message: { ...message, created: String(created) } }),
    );
  };
  // Gives the first number that was refused, not how many were taken: if the posts 1 to 5 pass,
  // the result is 6. The caller can then try that same post again. Without a limit this wouldn't
  // end.
  async function fill(from: number) {
    let next = from;
    while (await isTaken(next)) next += 1;
    return next;
  }
  return { phone, isTaken, fill };
}

/**
 * Needs the group of `groupWithBob`. The members get no devices, so they make the group larger
 * without anything waiting for them on a phone. The numbers are the same with each call, so a test
 * calls it once.
 */
function addMembers(count: number): void {
  const { accounts, groups } = server.store;
  for (let number = 400_000_000; number < 400_000_000 + count; number++) {
    accounts.create(String(number), "key", { userName: "Member" });
    groups.setMember("1700000000000", String(number), { standing: "joined", joinedAt: 1 });
  }
}

/**
 * Sets back the time at which Bob's phone was last seen. Connecting as Bob afterwards may undo
 * this, so tests that need him absent leave him offline.
 */
const bobWasHere = (days: number) =>
  server.store.devices.setLastSeen(
    { account: bob.number, udid: bob.udid },
    Date.now() - days * DAY,
  );

/**
 * Each `befriend` of the store notes one direction only, so two are needed for both to have each
 * other among their contacts.
 */
async function friendOf(person: Credentials): Promise<Credentials> {
  const friend = await signUpRaw(server, "Cleo");
  server.store.contacts.befriend(person.number, friend.number, "Cleo");
  server.store.contacts.befriend(friend.number, person.number, "Friend");
  return friend;
}

describe("sizes", () => {
  withAdaAndBob();

  test.each([
    ["delivery", 1, 5],
    ["friendAction", 1, 5],
    // Ten thousand characters that JSON has to spell out, sealed.
    ["text", 80, 200],
    ["multiImages", 80, 200],
    ["deleteMessages", 180, 200],
    // One event has the same stored for everybody who has its sender among his contacts.
    ["userPrivacy", 25, 40],
  ])("%s may have %i kB, but not %i", async (type, fitting, tooMuch) => {
    befriend();
    const sender = await connect(ada);
    const send = (size: number) =>
      sender.ask("chatConfig", toBob(String(size), { type, anyField: padding(size) }));
    expect(await send(fitting)).toMatchObject(OK);
    expect(await send(tooMuch)).toMatchObject(refused("message_too_large"));
    // The refused message has the size as its name, so it is another message than the one that
    // fitted, and it must not have left anything in the inbox.
    expect(waitingForBob()).toBe(1);
  });

  test("somebody who is blocked gets a few short notices of his own block through, and true ones", async () => {
    server.store.contacts.block(bob.number, ada.number);
    const sender = await connect(ada);
    const answers = new Set<string>();
    for (let round = 1; round <= 100; round++) {
      // Odd rounds carry 100 kB and even ones 1 kB, so that both sizes are tried in turn from the
      // first round to the last.
      const [created, filler] = [String(round), padding(round % 2 ? 100 : 1)];
      // Ada says that she has blocked Bob, which isn't so. What he gets must tell the truth, hence
      // `blocked: false` at the end.
      const data = { created, blocked: true, filler };
      const notice = { type: "changeBlockStatus", to: bob.number, data };
      const action = { type: "friendAction", content: '{"eventType":"block"}', filler };
      const replies = [
        await sender.ask("UPDATE_USER_REAL_TIMEINFO", notice),
        await sender.ask("FRIEND_ACTION_CHANGED", toBob(created, action).message),
      ];
      // The size goes into the text with the answers, because large and small notices may be
      // answered differently. Two different texts in all then mean that the answer to a size was
      // the same in each of its fifty rounds.
      answers.add(JSON.stringify([round % 2, replies]));
    }
    expect(waitingForBob()).toBeLessThan(30);
    // When a refusal ended, Ada would see that Bob had been here.
    expect(answers.size).toBe(2);
    const [notice] = (await connect(bob)).payloadsOf("UPDATE_USER_REAL_TIMEINFO");
    expect(notice).toHaveProperty("data", { created: expect.any(String), blocked: false });
  });
});

describe("quotas", () => {
  // Kilobytes are what runs out here: a stranger's 50 are gone after about five messages. The
  // number of items is set so high that it doesn't stop anybody first.
  withAdaAndBob({
    limits: {
      waitingKbFromFriend: 200,
      waitingKbFromStranger: 50,
      waitingKbFromAllStrangers: 80,
      waitingKbFromAccount: 300,
      waitingKbInGroups: 200,
      waitingItems: 10_000,
      takenBack: 50,
    },
  });

  test("a day has an end to the made-up messages that somebody takes back", async () => {
    befriend();
    server.store.conversations.open(ada.number, bob.number);
    const sender = await connect(ada);
    // The first 40 ids stay below the limit of 50. The next 40 still find room and are noted as a
    // whole, which makes 80. The last 40 are no longer noted, though the message that brings them
    // is accepted like the others.
    for (const created of [100, 200, 300]) {
      const ids = Array.from({ length: 40 }, (_, index) => String(created + index));
      const erasure = { type: "deleteMessages", content: JSON.stringify(ids) };
      expect(await sender.ask("chatConfig", toBob(String(created), erasure))).toMatchObject(OK);
    }
    const [known] = [...server.store.conversations.takenBackFor(ada.number)];
    expect(known?.ids).toHaveLength(80);
  });

  test("a friend fills only his own share, can still erase, and goes on once it is fetched", async () => {
    befriend();
    const taken = await flood(ada, bob.number);
    expect(waitingForBob()).toBe(taken);
    // Another friend gets just as many through although Ada's share is full, so the space is
    // counted for each sender.
    expect(await flood(await friendOf(bob), bob.number)).toBe(taken);

    const sender = await connect(ada);
    const erasing = toBob("200", { type: "deleteMessages", content: '["1"]' });
    expect(await sender.ask("chatConfig", erasing)).toMatchObject(OK);
    expect(await sender.ask("chatConfig", toBob("201"))).toMatchObject(FULL);
    const receiver = await connect(bob);
    // Bob's phone confirms two of the messages, which removes them from his inbox and gives Ada
    // room for one more.
    for (const id of ["1", "2"]) await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion(id));
    expect(await sender.ask("chatConfig", toBob("201"))).toMatchObject(OK);
  });

  test("what takes something away still passes once edits have used up all space, the laptop's too", async () => {
    befriend();
    link(ada);
    // Texts fill the ordinary share first, and edits then use up what is left beyond it. Only
    // after both is an edit refused, too.
    for (const type of ["text", "editMessage"]) await flood(ada, bob.number, type);
    const phone = await connect(ada);
    const edit = toBob("200", { type: "editMessage" });
    expect(await phone.ask("chatConfig", edit)).toMatchObject(FULL);
    const erasing = { type: "deleteMessages", content: '["1"]' };
    expect(await phone.ask("chatConfig", toBob("201", erasing))).toMatchObject(OK);
    const { inbox } = server.store;
    // Claims that a huge amount waits for Ada's own account, which means her laptop, and nothing
    // for anybody else. The copy for the laptop must not hold up the erasure either.
    vi.spyOn(inbox, "lengthFor").mockImplementation((to) => (to === ada.number ? 1e6 : 0));
    expect(await phone.ask("chatConfig", toBob("202", erasing))).toMatchObject(OK);
  });

  test("a reverse PIN passes whatever waits for the laptop, which hears of the last alone", async () => {
    const laptop = { account: ada.number, udid: link(ada).udid };
    const item = {
      created: "1",
      conversationId: "another",
      sender: ada.number,
      kind: "message text",
    };
    // 500 kB is more than any share in this group allows, so it is put into the laptop's inbox
    // directly.
    server.store.inbox.put(laptop, { ...item, body: padding(500) });
    const phone = await connect(ada);
    for (const created of ["300", "301"]) {
      const message = { type: "reversePinTriggered", created };
      expect(await phone.ask("REVERSE_PIN_TRIGGERED", { friends: [], message })).toEqual(OK);
    }
    // The first entry is the padding from above. Behind it there is a single one with the time of
    // the second PIN, so the later has taken the place of the earlier.
    expect(server.store.inbox.waitingFor(laptop).slice(1)).toMatchObject([
      { body: { payload: { type: "reversePinTriggered", upTo: 301 } } },
    ]);
  });

  test("strangers share one space, in which all can say a few words, and leave the friends theirs", async () => {
    const taken: number[] = [];
    for (const name of ["Cleo", "Dan", "Eve"]) {
      const stranger = await signUpRaw(server, name);
      server.store.conversations.open(stranger.number, bob.number);
      taken.push(await flood(stranger, bob.number, "editMessage"));
    }
    // The first stranger fills his own 50 kB with five messages. Of the 80 kB for all strangers
    // too little is left for the others to do the same, and each of them gets a single message
    // through.
    expect(taken).toEqual([5, 1, 1]);
    const newcomer = await signUpRaw(server);
    server.store.conversations.open(newcomer.number, bob.number);
    const sender = await connect(newcomer);
    const say = (created: string, content: string) => {
      const message = { type: "text", created, content };
      return sender.ask("chatConfig", rawEnvelope(newcomer.number, bob.number, message));
    };
    // The same newcomer is refused with 20 kB and accepted with a word, so it is the size that
    // decides once the shared space is short.
    expect(await say("1", padding(20))).toMatchObject(FULL);
    expect(await say("2", "hello")).toMatchObject(OK);
    befriend();
    expect(await flood(ada, bob.number)).toBeGreaterThan(10);
  });

  test("an account that has too much waiting can still write to whoever fetches it", async () => {
    const taken: number[] = [];
    // Each flood goes to a new friend whose inbox is empty. What gets smaller is therefore the
    // share of the sending account, 300 kB in all, and not that of a receiver.
    for (let count = 0; count < 3; count++)
      taken.push(await flood(ada, (await friendOf(ada)).number));
    expect(taken[2]).toBeLessThan(Number(taken[0]) / 2);
    befriend();
    expect(await (await connect(ada)).ask("chatConfig", toBob("1"))).toMatchObject(OK);
  });

  test("one full inbox holds up neither a new profile nor the erasure of everything", async () => {
    befriend();
    const cleo = await friendOf(ada);
    await flood(ada, bob.number, "vemmoMeta");
    const sender = await connect(ada);
    expect(await sender.ask("UPDATE_USER_PRIVACY", { userName: "Ida" })).toEqual(OK);
    expect(await waitingFor(cleo)).toMatchObject([{ type: "userPrivacy" }]);

    const before = waitingForBob();
    // Three times that differ by a millisecond each, so that it is clear which of the three wipes
    // is the last.
    const stamps = [0, 1, 2].map((later) => String(Date.now() + later));
    for (const created of stamps) {
      const wipe = { friends: [bob.number], message: { type: "reversePinTriggered", created } };
      expect(await sender.ask("REVERSE_PIN_TRIGGERED", wipe)).toEqual(OK);
    }
    // Three wipes add one entry only, and what Bob gets carries the last of the three times.
    // Otherwise repeating the wipe would fill an inbox that is full already.
    expect(waitingForBob()).toBe(before + 1);
    expect((await connect(bob)).payloadsOf("chatConfig")).toMatchObject([
      { conversationId: chatId, message: { created: stamps[2] } },
    ]);
  });

  test("what waits for one's own other device counts too", async () => {
    link(ada);
    expect(await flood(ada, ada.number)).toBeLessThan(30);
  });

  test("a linked device that is long away makes way for those who write", async () => {
    befriend();
    const [laptop, tablet] = [link(bob), link(bob)];
    // The two absences lie on either side of a month, the laptop's just above and the tablet's
    // just below, so only the laptop may be given up.
    for (const [{ number, udid }, days] of [
      [laptop, 31],
      [tablet, 29],
    ] as const) {
      const lastSeen = Date.now() - days * DAY;
      server.store.db.run(
        "UPDATE devices SET lastSeen = ? WHERE account = ? AND udid = ?",
        lastSeen,
        number,
        udid,
      );
    }
    const taken = await flood(ada, bob.number);
    const isLinked = ({ udid }: Credentials) =>
      server.store.devices.find({ account: bob.number, udid })?.role === "linked";
    // The flood ends with a refusal, and the laptop is dropped some time after that, so this has
    // to be polled. The next flood then gets further, as nothing waits for the laptop any more.
    await expect.poll(() => [isLinked(laptop), isLinked(tablet)]).toEqual([false, true]);
    expect(await flood(ada, bob.number)).toBeGreaterThan(taken);
    const returning = await open(laptop);
    await expect.poll(() => returning.payloadsOf("LOGOUTUSER")).toHaveLength(1);
  });

  // Bob's phone hasn't been seen for 31 days, while his laptop fetches what it is sent. All that
  // piles up is the copy for the phone, and the tests ask which part of it may go.
  describe("with a phone that is gone and a laptop in daily use", () => {
    let nextCreated: number;
    let laptop: Credentials;
    const phoneOfBob = () => ({ account: bob.number, udid: bob.udid });
    const waitingForPhone = () =>
      server.store.inbox.waitingFor(phoneOfBob()).map(({ created }) => created);

    beforeEach(() => {
      befriend();
      laptop = link(bob);
      bobWasHere(31);
      // Goes on counting through all calls of `writeAll` in a test, so that a second round doesn't
      // repeat the names of the first.
      nextCreated = Date.now();
    });

    /** Writes until something is refused, and says how much was taken. The reader has each message at once. */
    async function writeAll(writer: Credentials, reader: Credentials): Promise<number> {
      const [phone, other] = [await connect(writer), await connect(reader)];
      for (let taken = 0; taken < 100; taken++) {
        const created = String(nextCreated++);
        const message = { created, metaData: padding(10) };
        const reply = await phone.ask(
          "chatConfig",
          rawEnvelope(writer.number, reader.number, message),
        );
        if (!isAccepted(reply)) return taken;
        // The reader's own copy is removed at once. So nothing waits for him, and only the phone
        // that is gone can make the writer stop.
        await other.ask("DELETE_MULTIPLE_MESSAGES", deletion(created));
      }
      throw new Error("Nothing stopped the flood");
    }

    // The pairs are functions because this table is made before any test runs, when `laptop`
    // hasn't been set yet.
    test.each<[string, () => [Credentials, Credentials]]>([
      ["his friends", () => [ada, laptop]],
      ["himself", () => [laptop, ada]],
    ])("it silences neither %s", async (_, pair) => {
      const taken = await writeAll(...pair());
      expect(taken).toBeGreaterThan(10);
      const all = waitingForPhone();
      // Less than four fifths may be left, but more than half. If 20 messages were taken, 11 to 15
      // of them go on waiting.
      await eventually(() => waitingForPhone().length).toBeLessThan(0.8 * taken);
      // The newest are still there, and go on waiting.
      expect(waitingForPhone()).toEqual(all.slice(-waitingForPhone().length));
      expect(waitingForPhone().length).toBeGreaterThan(taken / 2);
      expect(await writeAll(...pair())).toBeGreaterThan(1);
    });

    test("gives up only what the laptop has, and nothing about what may be on the phone", async () => {
      // The phone was last seen 31 days ago, which is between these two times. It may have what
      // was written at `before`, but can't have anything from `since` on.
      const [before, since] = [Date.now() - 32 * DAY, Date.now() - 30 * DAY];
      const [unread, read, call] = [since + 1, since + 2, since + 3];
      const later = since + 10;
      // Puts an entry into the phone's inbox alone, with a name in its body by which it is found
      // again. It returns the entry, so that the same one can be put into the laptop's inbox as
      // well.
      const put = (name: string, written: number, body: object, conversationId = chatId) => {
        const item = { created: String(written), conversationId, sender: ada.number };
        const stored = { ...item, kind: `message ${name}`, body: { ...body, name } };
        server.store.inbox.put(phoneOfBob(), stored);
        return stored;
      };
      const text = { type: "text", content: "sealed" };
      const erasing = (...ids: number[]) => ({
        type: "deleteMessages",
        content: JSON.stringify(ids),
      });
      const report = { type: "delivery", content: String(read) };
      put("written before the phone went", before, text);
      const device = { account: bob.number, udid: laptop.udid };
      // It still waits for the laptop, too, so the phone's copy must stay.
      server.store.inbox.put(device, put("not on the laptop yet", unread, text));
      put("on the laptop", read, text);
      put("in another chat", read, text, "another");
      put("a call", call, { type: "missedCall", content: "sealed" });
      // Also names the call, which is kept for the phone, so the erasure has to be kept with it.
      // The next one names only a message that is given up, and can go together with it.
      put("erases the call", later, erasing(read, call));
      put("erases what the phone lacks", later, erasing(read));
      put("erases what the phone has", later, erasing(read, before));
      put("reports what the laptop wrote", later, report);
      put("reports what the phone wrote", later, { ...report, cameWith: String(before) });
      await writeAll(ada, laptop);
      // Messages from `writeAll` have no name. For them the empty list is returned, which
      // `flatMap` leaves out of the result.
      const namesLeft = () =>
        server.store.inbox
          .waitingFor(phoneOfBob())
          .flatMap(({ body }) => recordFrom(body).name ?? []);
      // Three of the ten are gone: the message that the laptop has fetched, the erasure that
      // concerns only that message, and the report about it.
      await eventually(namesLeft).toEqual([
        "written before the phone went",
        "not on the laptop yet",
        "in another chat",
        "a call",
        "erases the call",
        "erases what the phone has",
        "reports what the phone wrote",
      ]);
    });

    test("gives up nothing while the phone may just be on a journey", async () => {
      bobWasHere(29);
      const taken = await writeAll(ada, laptop);
      // Gives the server time to drop something, so that the full count below isn't merely a
      // matter of looking too early.
      await (await connect(ada)).settle();
      expect(waitingForPhone()).toHaveLength(taken);
    });

    test("a laptop that is long away, too, stays linked: nobody could give its chats back", async () => {
      const device = { account: bob.number, udid: laptop.udid };
      // Now both devices have been away for more than a month. A laptop would be given up for that
      // if the phone were in use, but here it may be the only one that still has the chats.
      server.store.devices.setLastSeen(device, Date.now() - 32 * DAY);
      await flood(ada, bob.number);
      await (await connect(ada)).settle();
      expect(server.store.devices.find(device)?.role).toBe("linked");
    });
  });

  test.each([
    [89, "still keep their author from more", false],
    [91, "make way for what he writes now", true],
  ])(
    "posts that a phone hasn't taken for %i days %s, though it is here",
    async (days, _, isMade) => {
      const { phone, isTaken, fill } = await groupWithBob();
      await connect(bob);
      // `next` is the post that was refused. It is tried again after the line has settled: posts
      // of 91 days have made way for it by then, those of 89 days have not.
      const next = await fill(Date.now() - days * DAY);
      await phone.settle();
      expect(await isTaken(next)).toBe(isMade);
    },
  );

  test("whoever has used up the space for farewells as well still leaves", async () => {
    const { phone } = await groupWithBob();
    // Pretends that Ada has used up any space there could be, including what is kept for
    // farewells.
    vi.spyOn(server.store.groupPosts, "bytesFrom").mockReturnValue(Number.MAX_SAFE_INTEGER);
    const say = (type: string, created: string) =>
      phone.ask("GROUP_CONFIG", {
        type: "CREATE_MESSAGE",
        groupId: "1700000000000",
        message: { type, created, content: ada.number },
      });
    expect(await say("text", "1")).toMatchObject(FULL);
    // The content names Ada herself, so this is her own leaving, and it passes where a text has
    // just been refused.
    expect(await say("REMOVE_USER", String(Date.now()))).toMatchObject(OK);
  });

  test("old posts silence no author, though the space for farewells is used up as well", async () => {
    const { phone, isTaken } = await groupWithBob();
    const { groupPosts } = server.store;
    const name = { groupId: "1700000000000", sender: ada.number };
    const created = String(Date.now() - 91 * DAY);
    const post = { ...name, created, type: "text", addedTime: "", file: null };
    // A single old post of 300 kB, above the 200 kB for groups, is stored directly and addressed
    // to Bob's phone, which hasn't fetched it.
    groupPosts.address(groupPosts.put({ ...post, body: [padding(300)] }), [bob.number], {
      account: ada.number,
      udid: ada.udid,
    });
    // The first attempt is still refused, but it makes the server drop what is too old. After
    // settling, a new post passes.
    expect(await isTaken(Date.now())).toBe(false);
    await phone.settle();
    expect(await isTaken(Date.now())).toBe(true);
  });

  test("what phones say by themselves leaves space for words, though nobody fetches it", async () => {
    befriend();
    // Fills the part of Bob's inbox that is open to what phones send by themselves, before the
    // reports follow.
    await flood(ada, bob.number, "userPrivacy");
    const { phone, isTaken } = await groupWithBob();
    const report = (type: string, created: number) =>
      phone.ask("chatConfig", toBob(String(created), { type }));
    expect(await report("messageNotDelivered", 999)).toMatchObject(OK);
    for (let created = 1; created <= 200; created++) {
      expect(await report("delivery", created)).toMatchObject(OK);
    }
    // More than 200 entries were sent and each report was answered with OK, but only 101 entries
    // wait. The rest was accepted without being kept.
    expect(waitingForBob()).toBe(101);
    // The phone tries again. Without this word, its friend would take a text for sent that can't be read.
    expect(await report("messageNotDelivered", 1001)).toMatchObject(FULL);
    expect(await phone.ask("chatConfig", toBob("1000"))).toMatchObject(OK);

    // Each time, Bob's phone reports to Ada's.
    const [reader, groupId] = [await connect(bob), "1700000000000"];
    const send = (socket: typeof phone, created: number) => {
      const message = { type: "text", content: "sealed", created: String(created) };
      return socket.ask("GROUP_CONFIG", { type: "CREATE_MESSAGE", groupId, message });
    };
    // 500 short posts, each followed by a report from Bob's phone to Ada's. If the reports counted
    // as Bob's own words, his post after the loop would be refused.
    for (let created = 1; created <= 500; created++) {
      expect(await send(phone, created)).toMatchObject(OK);
      const read = { messageId: String(created), chatId: groupId, sender: ada.number };
      await reader.ask("GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID", read);
    }
    expect(await send(reader, 501)).toMatchObject(OK);
    expect(await isTaken(502)).toBe(true);
  });

  test("an author hears who has his post, also of a member who has no space left", async () => {
    const { phone, fill } = await groupWithBob();
    // Ada's share of the group is full from here on, so her phone's report about Bob's post has to
    // get through without any space of hers.
    const next = await fill(Date.now());
    const reader = await connect(bob);
    const groupId = "1700000000000";
    const message = { type: "text", content: "sealed", created: String(next) };
    const write = { type: "CREATE_MESSAGE", groupId, message };
    expect(await reader.ask("GROUP_CONFIG", write)).toMatchObject(OK);
    const read = { messageId: String(next), chatId: groupId, sender: bob.number };
    await phone.ask("GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID", read);
    const { groupPosts } = server.store;
    const device = { account: bob.number, udid: bob.udid };
    // Looks only at the newest post of the group, which must be the report. If there were none,
    // position 0 would be asked for, and the comparison would fail.
    const [report] = groupPosts.placesOf(device, groupPosts.lastId() - 1, groupPosts.lastId());
    expect(groupPosts.waitingAmong(device, [report?.position ?? 0])).toMatchObject([
      { type: "DELIVERY", sender: ada.number },
    ]);
  });

  test("a short post counts with all the devices that await it", async () => {
    const { phone, isTaken } = await groupWithBob();
    const { accounts, devices, groups } = server.store;
    for (let index = 0; index < 250; index++) {
      const number = String(300_000_000 + index);
      accounts.create(number, "key", {});
      // Each member gets a device of his own, because a post is counted for the devices that wait
      // for it and not for the members.
      devices.setRole({ account: number, udid: number }, "primary");
      groups.setMember("1700000000000", number, { standing: "joined" });
    }
    let taken = 0;
    // With 250 devices waiting, fewer than ten posts are taken, although each of them is no larger
    // than in the other tests.
    while (await isTaken(taken + 1)) taken += 1;
    expect(taken).toBeLessThan(10);
    await phone.settle();
  });

  test("in a group there is space to take back what was written, and an end to that as well", async () => {
    // Ada is alone in this group, so her laptop is the only device that her posts can wait for.
    link(ada);
    const phone = await connect(ada);
    const config = (type: string, fields: object) =>
      phone.ask("GROUP_CONFIG", { type, groupId: "1700000000000", ...fields });
    await config("CREATE_GROUPV4", { groupName: "Mine" });
    let nextCreated = Date.now();
    const takenOf = async (type: string, message: object, fields = {}) => {
      for (let taken = 0; taken < 100; taken++) {
        const created = String(nextCreated++);
        const padded = { created, content: "sealed", metaData: padding(10), ...message };
        const reply = await config(type, { message: padded, ...fields });
        if (isAccepted(reply)) continue;
        expect(reply).toMatchObject(FULL);
        return taken;
      }
      // When nothing is refused in 100 attempts, the result is endless. That satisfies the first
      // expectation below, but not the last one, which asks for an end.
      return Infinity;
    };
    expect(await takenOf("CREATE_MESSAGE", { type: "text" })).toBeGreaterThan(10);
    const erasure = { type: "GROUP_DELETE_FOR_ME" };
    const taken = await takenOf("GROUP_DELETE_FOR_ME", erasure, { messageId: ["1"] });
    expect(taken).toBeGreaterThan(5);
    expect(taken).toBeLessThan(15);
  });
});

describe("a friend who has filled what waits for an absent laptop", () => {
  withAdaAndBob({ limits: { waitingItems: 1000, waitingKbFromFriend: 1000 } });

  // The number of items that Bob has waiting for the laptop decides what the others may do. The
  // limit is 1000, so the rows stand for below, at and above it.
  test.each([
    [700, "keeps no other from writing", { newcomer: OK, friend: OK, answered: OK }],
    [
      1000,
      "silences nobody to whom its owner has written",
      { newcomer: OK, friend: FULL, answered: OK },
    ],
    [1200, "leaves a few words to all", { newcomer: FULL, friend: FULL, answered: FULL }],
  ])("with %i items has to stop, and %s", async (items, _, answers) => {
    befriend();
    const [newcomer, friend, answered] = [
      await friendOf(ada),
      await friendOf(ada),
      await friendOf(ada),
    ];
    const laptop = { account: ada.number, udid: link(ada).udid };
    const fill = (sender: string, items: number, body: string) => {
      for (let created = 1; created <= items; created++) {
        const name = { created: String(created), conversationId: sender, kind: "message reaction" };
        server.store.inbox.put(laptop, { ...name, sender, body });
      }
    };
    const write = async (from: Credentials, to: string) =>
      (await connect(from)).ask("chatConfig", rawEnvelope(from.number, to, { created: "1000" }));
    // Ada writes to this friend before anything is filled, and that alone sets him apart from the
    // other friend, who has just as much waiting.
    expect(await write(ada, answered.number)).toMatchObject(OK);
    // Even 1200 items of 400 bytes are only some 470 kB, below the 1000 kB for a friend. So it is
    // their number that stops Bob, not their size.
    fill(bob.number, items, "x".repeat(400));
    // The newcomer has 20 kB waiting and the others 100 kB each. That is why he may still write in
    // the middle row, where the friend may not.
    fill(newcomer.number, 2, padding(10));
    for (const { number } of [ada, friend, answered]) fill(number, 10, padding(10));

    expect(await write(bob, ada.number)).toMatchObject(FULL);
    expect({
      newcomer: await write(newcomer, ada.number),
      friend: await write(friend, ada.number),
      answered: await write(answered, ada.number),
    }).toMatchObject(answers);
    // The full inbox belongs to Ada. It must not keep her from writing, nor a complete stranger
    // from a first word to her, nor herself from wiping everything.
    expect(await write(ada, bob.number)).toMatchObject(OK);
    expect(await write(await signUpRaw(server), ada.number)).toMatchObject(OK);
    const message = { type: "reversePinTriggered", created: String(Date.now()) };
    const wipe = await (await connect(ada)).ask("REVERSE_PIN_TRIGGERED", { friends: [], message });
    expect(wipe).toEqual(OK);
  });
});

describe("who has written in groups all day", () => {
  withAdaAndBob({ limits: { groupPosts: 20 } });

  // The last column is the exact number that passes once texts are refused: five each for erasures
  // and invitations, and none for a new description.
  test.each<[string, object, number]>([
    ["GROUP_DELETE_FOR_ME", { messageId: ["1"] }, 5],
    ["REQUEST_ADD_USER_V4", { userNumbers: [] }, 5],
    ["CONFIG_CHANGE", { subType: "GROUP_DESCRIPTION", groupDescription: "Long" }, 0],
  ])("may still say %s, but not without end", async (type, fields, most) => {
    const { phone, isTaken } = await groupWithBob();
    let created = 1;
    while (await isTaken(created)) created += 1;
    let taken = 0;
    // `last` is set once, before the loop starts, so there are 20 attempts. They go on with the
    // numbers after the refused text, so none is a repetition.
    for (const last = created + 20; created < last; created++) {
      const message = { type: type.replace("_V4", ""), created: String(created) };
      const request = { type, groupId: "1700000000000", message, ...fields };
      taken += +isAccepted(await phone.ask("GROUP_CONFIG", request));
    }
    expect(taken).toBe(most);
  });
});

describe("a member who signs in over and over", () => {
  withAdaAndBob({ limits: { groupPosts: 10 } });

  test("uses up his own share of the group's posts, and no author's", async () => {
    const { phone, isTaken } = await groupWithBob();
    const type = "GROUP_DELETE_PARTICIPANT_MESSAGES";
    // Instead of a list of ids, the message id holds the name of the type.
    const erasure = { messageId: type, message: { type, created: String(Date.now()) } };
    const all = { type: "GROUP_DELETE_FOR_EVERY_ONE", groupId: "1700000000000", ...erasure };
    expect(await phone.ask("GROUP_CONFIG", all)).toMatchObject(OK);
    // Twenty sign-ins are twice the limit of 10 posts. If what they cause were counted for Ada,
    // her post at the end would be refused.
    for (let time = 0; time < 20; time++) {
      (await connect(bob, { isNewUserLoggedIn: true, heldEntries: "" })).close();
    }
    expect(await isTaken(Date.now() + 1)).toBe(true);
  });
});

describe("a share of the day", () => {
  withAdaAndBob({ limits: { groups: 1 } });

  test("isn't used up by what a full disk refuses, which the phone says again and again", async () => {
    const group = { type: "CREATE_GROUPV4", groupId: "1700000000000", groupName: "Ours" };
    // Opens a new connection each time, since a failed attempt ends with the old one being cut.
    const found = async () => (await connect(ada)).ask("GROUP_CONFIG", group);
    for (let times = 0; times < 2; times++) {
      vi.spyOn(server.store.groups, "create").mockImplementationOnce(() => {
        throw Object.assign(new Error("The disk is full"), { code: "SQLITE_FULL" });
      });
      await expect(found()).rejects.toThrow("disconnected");
    }
    expect(takeFaults()).toHaveLength(2);
    // Only one group a day is allowed, so this passes only if the two failed attempts haven't been
    // counted.
    expect(await found()).toMatchObject(OK);
  });
});

describe("where others have used up what an address may add to a nearly full disk", () => {
  withAdaAndBob({ limits: { lastKbByAddress: 0 } });

  test("a long list of messages is still taken back, and hardly takes up any of it", async () => {
    befriend();
    const sender = await connect(ada);
    // Stored while the disk still seems to have space. Only after this do the next lines pretend
    // that just 100 MB are left.
    await sender.ask("chatConfig", toBob("1", { content: padding(50) }));
    vi.spyOn(server.store, "bytesFree").mockReturnValue(100 * 1024 ** 2);
    const note = vi.spyOn(server.store.conversations, "noteTakenBack");
    // The list of 5000 ids is about 33 kB long, which the address may no longer add. The erasure
    // must pass all the same, and the ids aren't noted.
    const content = JSON.stringify(Array.from({ length: 5000 }, (_, at) => String(at + 1)));
    const takingBack = toBob("5001", { type: "deleteMessages", content });
    expect(await sender.ask("chatConfig", takingBack)).toMatchObject(OK);
    expect(note).not.toHaveBeenCalled();
    server.logged.length = 0;
  });
});

describe("who asks to join a group again and again", () => {
  withAdaAndBob({ limits: { storedKbByAddress: 100, storedKbAmongMany: 0, groupRequests: 1 } });

  test("uses up nothing of his neighbours' space once he is refused", async () => {
    const { groups } = server.store;
    const groupId = "1700000000000";
    const group = { id: groupId, creator: ada.number, publicKey: "", sealedKey: "" };
    groups.create(group, { groupName: "Town" });
    // Both get the key of the current link, as if they had opened it, and so may ask to join.
    const linkKey = groups.renewLink(groupId);
    for (const { number } of [ada, bob]) groups.setMember(groupId, number, { linkKey });
    const phone = await connect(ada);
    expect(await phone.ask("REQUEST_TO_JOIN", { groupId })).toMatchObject(OK);
    // Takes back Ada's request, so that her next ones are refused for their number and not because
    // one is still open.
    groups.setMember(groupId, ada.number, { request: "none" });
    for (let times = 0; times < 300; times++) {
      const answer = await phone.ask("REQUEST_TO_JOIN", { groupId });
      expect(answer).toMatchObject(refused("too_many_requests"));
    }
    // Bob comes from the same address. If 300 refused requests had cost space, the 100 kB would be
    // gone and he couldn't ask any more.
    expect(await (await connect(bob)).ask("REQUEST_TO_JOIN", { groupId })).toMatchObject(OK);
  });
});

describe("an address", () => {
  withAdaAndBob({
    limits: { storedKbByAddress: 100, storedKbAmongMany: 100 },
  });
  afterEach(() => {
    // Each test of this group has to reach the limit of the address, and however often it refuses,
    // the log says so once. A new test that stays below the limit would fail here.
    expect(server.logged.splice(0)).toEqual([expect.stringContaining("STORED_KB_BY_ADDRESS")]);
  });

  test("stores only so much in a day, whichever account it uses", async () => {
    befriend();
    const first = await flood(ada, bob.number);
    // Bob writes to another inbox with an account of his own, yet gets less through, because Ada
    // has used up part of what their common address may store.
    expect(await flood(bob, ada.number)).toBeLessThan(first);
  });

  test("has an end to the chats that are opened there, in which nobody writes", async () => {
    const phone = await connect(ada);
    let opened = 0;
    for (let number = 400_000_000; number < 400_000_250; number++) {
      const to = String(number);
      server.store.accounts.create(to, "key", { userName: "Somebody" });
      const conversation = { chatId: createChatID(ada.number, to) };
      const reply = await phone.ask("convoConfig", { type: "CREATE", to, conversation });
      if (isAccepted(reply)) opened += 1;
    }
    // Of 250 chats 200 are opened, which for 100 kB comes to half a kilobyte each.
    expect(opened).toBe(200);
  });

  const invitation = { type: "REQUEST_ADD_USER", created: "1", content: "" };
  test.each([
    ["GROUP_CONFIG", { standing: "joined", isAdmin: true }],
    ["addUserDirectToPublicGroup", { standing: "none" }],
    ["REQUEST_TO_JOIN", { standing: "none" }],
  ] as const)(
    "has an end to the people who come into groups by %s, since each keeps a view as he goes",
    async (event, place) => {
      befriend();
      const { accounts, groups } = server.store;
      // A view lists the members, so 200 of them make it large enough for the limit to be reached
      // within 60 groups.
      const crowd = Array.from({ length: 200 }, (_, index) => String(300_000_000 + index));
      for (const number of crowd) accounts.create(number, "key", {});
      const phone = await connect(ada);
      let taken = 0;
      for (let index = 0; index < 60; index++) {
        const groupId = String(1_700_000_000_000 + index);
        const group = { id: groupId, creator: ada.number, publicKey: "", sealedKey: "" };
        groups.create(group, { groupName: "Town", isPublicGroup: true });
        // One statement adds the whole crowd: `json_each` turns the list into a row for each
        // number. With 60 groups that makes 12,000 rows.
        server.store.db.run(
          `INSERT INTO groupMembers (groupId, account, standing, joinedAt)
         SELECT ?, value, 'joined', 1 FROM json_each(?)`,
          ...[groupId, JSON.stringify(crowd)],
        );
        // Ada's place depends on the event: as an admin she adds Bob, otherwise she comes in
        // herself. She has the key of the link in each case.
        groups.setMember(groupId, ada.number, { ...place, linkKey: groups.renewLink(groupId) });
        const type = "REQUEST_ADD_USER_V4";
        // One request serves all three events, each of which reads the fields that it needs.
        const request = { type, groupId, userNumbers: [bob.number], message: invitation };
        taken += +isAccepted(await phone.ask(event, request));
      }
      // A view takes some five kilobytes.
      expect(taken).toBeGreaterThan(30);
      expect(taken).toBeLessThan(50);
    },
  );

  test("has an end to the names of what was taken back, though nothing waits of them", async () => {
    befriend();
    server.store.conversations.open(ada.number, bob.number);
    const sender = await connect(ada);
    // Four lists of 400 ids that were never sent as messages. All four are accepted, but only 800
    // of the 1600 ids are noted.
    for (const first of [1000, 2000, 3000, 4000]) {
      const ids = Array.from({ length: 400 }, (_, index) => String(first + index));
      const erasure = { type: "deleteMessages", content: JSON.stringify(ids) };
      expect(await sender.ask("chatConfig", toBob(String(first), erasure))).toMatchObject(OK);
    }
    const [known] = [...server.store.conversations.takenBackFor(ada.number)];
    expect(known?.ids).toHaveLength(800);
  });

  test("that has stored enough for today keeps nobody from a friend who fetches it", async () => {
    befriend();
    const taken = await flood(ada, bob.number);
    const reader = await connect(bob);
    // The flood has named its messages from 1 to `taken`, so this fetches them all, and the share
    // of the address is free again.
    for (let id = 1; id <= taken; id++) {
      await reader.ask("DELETE_MULTIPLE_MESSAGES", deletion(String(id)));
    }
    expect(await flood(ada, bob.number)).toBeGreaterThan(5);
  });

  test("that has stored enough for today silences nobody there, much as may wait of his", async () => {
    befriend();
    const { isTaken } = await groupWithBob();
    const item = { created: "1", conversationId: chatId, sender: ada.number, kind: "message text" };
    const laptop = { account: ada.number, udid: link(ada).udid };
    // 8 MB wait for Ada's laptop, far more than the address may store in a day. Bob's flood then
    // uses up the share of the address, and Ada must still get a word and seven posts through.
    server.store.inbox.put(laptop, { ...item, body: padding(8 * 1024) });
    await flood(bob, ada.number);
    expect(await (await connect(ada)).ask("chatConfig", toBob("1"))).toMatchObject(OK);
    for (let created = 1; created < 8; created++) expect(await isTaken(created)).toBe(true);
  });

  test("that has stored enough for today silences nobody there whose phone others have report much", async () => {
    befriend();
    const { phone } = await groupWithBob();
    await flood(bob, ada.number);
    const item = { created: "1", conversationId: chatId, sender: ada.number, kind: "message text" };
    const laptop = { account: ada.number, udid: link(ada).udid };
    server.store.inbox.put(laptop, { ...item, body: padding(90) });
    // 200 reports of 1 kB are twice what the address may store. Each one is answered with OK, and
    // none of them may cost Ada the text that follows.
    for (let created = 1; created <= 200; created++) {
      const report = { type: "delivery", content: "1", cameWith: "", metaData: padding(1) };
      expect(await phone.ask("chatConfig", toBob(String(created), report))).toMatchObject(OK);
    }
    expect(await phone.ask("chatConfig", toBob("1000"))).toMatchObject(OK);
  });

  test("has an end to what it stores, however many people an account there writes to", async () => {
    const sender = await connect(ada);
    let taken = 0;
    for (let count = 0; count < 30; count++) {
      // Each message goes to somebody new, so no inbox and no pair comes near a limit. What ends
      // it is the space of the address.
      const { number } = await friendOf(ada);
      const message = { created: "1", metaData: padding(10) };
      taken += +isAccepted(
        await sender.ask("chatConfig", rawEnvelope(ada.number, number, message)),
      );
    }
    expect(taken).toBeGreaterThan(15);
    expect(taken).toBeLessThan(25);
  });

  test("has an end to what is taken back there, too", async () => {
    const { phone } = await groupWithBob();
    const type = "GROUP_DELETE_FOR_EVERY_ONE";
    let taken = 0;
    for (let created = 1; created <= 50; created++) {
      const message = { type, created: String(created), metaData: padding(10) };
      const erasure = { type, groupId: "1700000000000", messageId: ["1"], message };
      taken += +isAccepted(await phone.ask("GROUP_CONFIG", erasure));
    }
    expect(taken).toBeGreaterThan(15);
    expect(taken).toBeLessThan(40);
  });

  test("that has stored enough for today takes nothing from whoever is long away", async () => {
    const { phone, fill } = await groupWithBob();
    bobWasHere(91);
    const from = Date.now() - 100 * DAY;
    // `fill` gives the first refused number, so the start has to be subtracted to get how many
    // were taken.
    const taken = (await fill(from)) - from;
    await phone.settle();
    const device = { account: bob.number, udid: bob.udid };
    const { groupPosts } = server.store;
    expect(taken).toBeGreaterThan(1);
    // Bob has been away for 91 days and the posts are 100 days old, yet each of them still waits.
    // A refusal because of the address is no reason to drop what others wait for.
    expect(groupPosts.placesOf(device, 0, groupPosts.lastId())).toHaveLength(taken);
  });
});

describe("strangers behind one network", () => {
  withAdaAndBob({ limits: { waitingKbFromAllStrangers: 100, storedPercentByAddress: 40 } });

  test("fill only their part of the space that all share, however many accounts they make", async () => {
    async function sayFirstWords(address: string): Promise<boolean> {
      // A new account for each word, so that only the network is the same.
      const { number, udid, token } = await signUpRaw(server);
      server.store.conversations.open(number, bob.number);
      const headers = { extraHeaders: { "X-Forwarded-For": address } };
      const socket = await openRawSocket(server, { number, udid, token }, {}, headers);
      onTestFinished(socket.close);
      const message = { created: "1", metaData: padding(10) };
      return isAccepted(await socket.ask("chatConfig", rawEnvelope(number, bob.number, message)));
    }
    const fromHomes = async () => {
      let taken = 0;
      // The addresses differ in their fourth group alone, and so belong to one larger network. It
      // has to be counted as one, or each home would have a share of its own.
      while (taken < 20 && (await sayFirstWords(`2001:db8:1:${taken}00::1`))) taken += 1;
      return taken;
    };
    // 40 percent of 100 kB are 40 kB, enough for four messages of 10 kB.
    expect(await fromHomes()).toBe(4);
    expect(await sayFirstWords("2001:db8:2::1")).toBe(true);
    expect(server.logged.splice(0)).toEqual([expect.stringContaining("STORED_PERCENT_BY_ADDRESS")]);
    server.store.devices.emptyBox({ account: bob.number, udid: bob.udid });
    // Emptying Bob's inbox gives the network its part back, so the share is one of the space in
    // use and not of the day.
    expect(await fromHomes()).toBe(4);
  });
});

describe("an account that has told many strangers", () => {
  withAdaAndBob({ limits: { kbToStrangers: 100, kbToFriend: 300 } });

  test.each<[string, (created: string) => object]>([
    ["chatConfig", (created) => toBob(created, { type: "userPrivacy" })],
    ["convoConfig", () => creation()],
  ])("has an end to what it tells a friend by %s, who sees nothing of it", async (event, say) => {
    befriend();
    const [changedApp, phone] = [await connect(ada), await connect(bob)];
    // Forgets what the phone was greeted with, so that only what Ada causes is measured.
    phone.heard.splice(0);
    for (let created = 1; created <= 1000; created++) changedApp.tell(event, say(String(created)));
    await changedApp.settle();
    await phone.settle();
    expect(JSON.stringify(phone.heard).length).toBeLessThan(500 * 1024);
  });

  test("reaches no more of them that day, though it has told each of them little", async () => {
    befriend();
    const { contacts, conversations, inbox } = server.store;
    const strangers = await Promise.all(Array.from({ length: 10 }, () => signUpRaw(server)));
    for (const { number } of strangers) {
      // Only Ada has the others among her contacts. They don't have her, so they remain strangers,
      // while Bob and she have each other.
      contacts.befriend(ada.number, number, "Somebody");
      conversations.open(ada.number, number);
    }
    const phone = await connect(ada);
    for (const appVersion of ["1", "2", "3"])
      await phone.ask("UPDATE_USER_PRIVACY", { appVersion });
    const told = strangers.map(({ number, udid }) => inbox.countFor({ account: number, udid }));
    // Three changes for ten strangers would make 30 notices, of which fewer than ten may arrive.
    // Bob, as a friend, gets all three.
    expect(told.reduce((sum, count) => sum + count)).toBeLessThan(10);
    expect(waitingForBob()).toBe(3);
  });

  test("can still write all day to whoever has accepted its request, though he only reads", async () => {
    const { accounts } = server.store;
    accounts.update(bob.number, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
    const [writer, reader] = [await connect(ada), await connect(bob)];
    // The first message is a request, as Bob's setting asks for one. After he allows it, 18 more
    // pass without a word from him.
    expect(await writer.ask("chatConfig", toBob("1"))).toMatchObject(OK);
    await reader.ask("chatConfig", { type: "ALLOW_COMMUNICATION", to: ada.number });
    for (let created = 2; created < 20; created++) {
      expect(await writer.ask("chatConfig", toBob(String(created)))).toMatchObject(OK);
    }
  });
});

describe("a flood of notices", () => {
  withAdaAndBob({ limitsOff: "all" });

  test("doesn't date everybody else's ahead", async () => {
    const [phone, tablet, flooder] = [
      await connect(ada),
      await connect(link(ada)),
      await connect(bob),
    ];
    // If one counter dated all notices, at least a millisecond apart, 8000 within a moment could
    // push it seconds ahead of the clock. A notice between Ada's own devices must still have a
    // plausible time.
    for (let sent = 0; sent < 8000; sent++) flooder.tell("UPDATE_USER_PRIVACY", {});
    await flooder.settle();
    await phone.ask("SYNC_USER_SETTINGS", { content: "{}" });
    const [news] = await heardBy(tablet, "SYNC_USER_SETTINGS");
    expect(isPlausible(Number(recordFrom(news).created), Date.now())).toBe(true);
  });
});

describe("a post that everybody waits for", () => {
  withAdaAndBob({ limits: { postKbToAll: 100 } });

  test("goes to a few of somebody's many lines at once, and to no crowd if it is large", async () => {
    const { isTaken } = await groupWithBob();
    const lines = await Promise.all(Array.from({ length: 10 }, () => connect(bob)));
    expect(await isTaken(1)).toBe(true);
    await Promise.all(lines.map((line) => line.settle()));
    const countOf = (read: (line: RawSocket) => unknown[]) => lines.flatMap(read).length;
    // Of Bob's ten lines four get the post by itself and the other six in a batch, so each has it
    // once.
    await eventually(() => countOf((line) => line.payloadsOf("GROUP_CONFIG"))).toBe(4);
    await eventually(() => countOf(batchOf)).toBe(6);

    // With these there are twelve members, for whom a post of 10 kB comes to more than 100 kB. In
    // the next test there are nine, which still fits.
    addMembers(10);
    expect(await isTaken(2)).toBe(false);
  });

  test("greets nobody's phone or laptop anew, though its group is as large as it may be", async () => {
    const { isTaken } = await groupWithBob();
    addMembers(7);
    const lines = [await connect(bob), await connect(link(bob))];
    expect(await isTaken(1)).toBe(true);
    for (const line of lines) {
      expect(await heardBy(line, "GROUP_CONFIG")).toHaveLength(1);
      // One greeting is what each line got when it connected. A second would mean that the post
      // had made the server start over with it.
      expect(line.payloadsOf("INIT")).toHaveLength(1);
    }
  });
});

describe("a flood", () => {
  withAdaAndBob({ limits: { kbAtOnceByAddress: 50 } });

  test("from one address to somebody ends at once, wanted or not, whichever way it takes", async () => {
    // The clock stands still, so the time for which this limit counts doesn't run out during the
    // test, however slow the machine is.
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    befriend();
    const [eve, cleo] = [await friendOf(bob), await friendOf(bob)];
    server.store.contacts.block(cleo.number, eve.number);
    // Cleo has blocked Eve, but the flood ends after 50 kB as it would for anybody else.
    expect(await flood(eve, cleo.number)).toBe(5);

    const { phone, fill } = await groupWithBob();
    // Five posts of 10 kB use up the 50 kB, and the sixth is refused. From here on nothing large
    // from this address reaches Bob, neither in the chat nor in another group.
    expect(await fill(1)).toBe(6);
    expect(await phone.ask("chatConfig", toBob("1", { metaData: padding(10) }))).toMatchObject(
      FULL,
    );
    const groupId = "1700000000001";
    const configure = (type: string, fields: object) =>
      phone.ask("GROUP_CONFIG", { type, groupId, ...fields });
    await configure("CREATE_GROUPV4", { groupName: "Another" });
    server.store.groups.setMember(groupId, bob.number, { standing: "joined", joinedAt: 1 });
    const post = { type: "text", created: "1", content: "sealed", metaData: padding(10) };
    expect(await configure("CREATE_MESSAGE", { message: post })).toMatchObject(FULL);
    expect(server.logged.splice(0)).toHaveLength(1);
  });

  test("from many addresses ends as well, and leaves all a few words", async () => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    let kilobytes = 0;
    for (let index = 0; index < 20; index++) {
      const friend = await friendOf(bob);
      const extraHeaders = { "X-Forwarded-For": `203.0.113.${index}` };
      const { ask, close } = await openRawSocket(server, friend, {}, { extraHeaders });
      onTestFinished(close);
      // 76 kB from each address. The 1 kB at the start has to pass each time, while the larger
      // ones may be refused.
      for (const size of [1, 15, 30, 30]) {
        const text = { created: String(kilobytes + 1), metaData: padding(size) };
        const reply = await ask("chatConfig", rawEnvelope(friend.number, bob.number, text));
        if (isAccepted(reply)) kilobytes += size;
        else expect(size).toBeGreaterThan(1);
      }
    }
    // All 20 addresses together would bring 1520 kB. Fewer than 400 may pass, although no single
    // address has to be over its limit for that.
    expect(kilobytes).toBeLessThan(20 * 20);
    expect(server.logged.splice(0)).toHaveLength(1);
  });

  test("of invitations ends as well, since each brings a view of the group and its key", async () => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    befriend();
    const phone = await connect(ada);
    const invitee = await connect(bob);
    const configure = (type: string, fields: object) =>
      phone.ask("GROUP_CONFIG", { type, groupId: "1700000000000", ...fields });
    await configure("CREATE_GROUPV4", { groupName: "Ours" });
    let invited = 0;
    for (let created = Date.now(); ; created++) {
      const message = { type: "REQUEST_ADD_USER", content: "", created: String(created) };
      const invitation = { userNumbers: [bob.number], message };
      if (!isAccepted(await configure("REQUEST_ADD_USER_V4", invitation))) break;
      invited += 1;
      // Withdraws the invitation, so that Bob can be invited again. The loop has no end of its own
      // and relies on a refusal.
      await configure("REMOVE_JOIN_REQUEST", { userNumber: bob.number });
    }
    const bytes = JSON.stringify(await heardBy(invitee, "GROUP_CONFIG")).length;
    expect(invited).toBeGreaterThan(5);
    expect(bytes).toBeLessThan(80 * 1024);
    expect(server.logged.splice(0)).toHaveLength(1);
  });

  test("of hundreds who have opened his public link ends too, but not for first words, nor for whom he knows", async () => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    befriend();
    const friend = await connect(ada);
    const message = { metaData: padding(15) };
    let passed = 0;
    for (let count = 0; count < 30; count++) {
      const visitor = await friendOf(bob);
      const text = rawEnvelope(visitor.number, bob.number, { created: "1", ...message });
      if (isAccepted(await (await connect(visitor)).ask("chatConfig", text))) passed += 1;
    }
    expect(passed).toBeLessThan(20);
    expect(await friend.ask("chatConfig", toBob("1"))).toMatchObject(OK);
    expect(await friend.ask("chatConfig", toBob("2", message))).toMatchObject(FULL);
    // Bob writes to Ada, and the message that was refused just before now passes, though the clock
    // hasn't moved.
    await (await connect(bob)).ask("chatConfig", toAda("1"));
    expect(await friend.ask("chatConfig", toBob("2", message))).toMatchObject(OK);
    expect(server.logged.splice(0)).toHaveLength(1);
  });

  test("of a group's members ends too, though each has only a few words for it, and one may put them out", async () => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    const { phone } = await groupWithBob();
    const message = { type: "text", created: "1", content: "sealed", metaData: padding(10) };
    const members = await Promise.all(Array.from({ length: 10 }, () => signUpRaw(server)));
    for (const { number } of members) {
      const place = { standing: "joined", joinedAt: 1 } as const;
      server.store.groups.setMember("1700000000000", number, place);
    }
    let passed = 0;
    for (const member of members) {
      const post = { type: "CREATE_MESSAGE", groupId: "1700000000000", message };
      if (isAccepted(await (await connect(member)).ask("GROUP_CONFIG", post))) passed += 1;
    }
    // Ten members send 10 kB each, and five posts make up the 50 kB. The members share one
    // address, so it doesn't help that each has written only once.
    expect(passed).toBe(5);
    const removal = { type: "REMOVE_USER", created: String(Date.now()), content: bob.number };
    const telling = { type: "CREATE_MESSAGE", groupId: "1700000000000", message: removal };
    // Telling that Bob is put out is short and has to arrive, though texts to the group are
    // refused by now.
    expect(await phone.ask("GROUP_CONFIG", telling)).toMatchObject(OK);
    expect(server.logged.splice(0)).toHaveLength(1);
  });

  test("leaves no text behind those that were written after it, in a pair or a group", async () => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    befriend();
    const { isTaken, fill } = await groupWithBob();
    const phone = await connect(ada);
    const write = async (created: number) =>
      isAccepted(await phone.ask("chatConfig", toBob(String(created), { metaData: padding(10) })));
    for (const isSent of [write, isTaken]) {
      let first = 1;
      if (isSent === isTaken) first = await fill(1);
      else while (await isSent(first)) first += 1;
      vi.advanceTimersByTime(LIMITS.kbAtOnceByAddress.within);
      // If post 6 was refused, post 7 is refused as well even after the time has passed, until 6
      // has been sent again. Otherwise 6 would arrive behind a later text.
      expect(await isSent(first + 1)).toBe(false);
      for (const created of [first, first + 1]) expect(await isSent(created)).toBe(true);
    }
    expect(server.logged.splice(0)).toHaveLength(1);
  });

  test("keeps nothing from arriving that its neighbours have to say", async () => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    befriend();
    const eve = await friendOf(bob);
    await flood(eve, bob.number);
    // Ada shares Eve's address, whose 50 kB for Bob are used up. Her 20 small messages still pass,
    // and so does one of 20 kB after Eve's second flood.
    const phone = await connect(ada);
    const write = (created: number, kilobytes: number) =>
      phone.ask("chatConfig", toBob(String(created), { metaData: padding(kilobytes) }));
    for (let created = 1; created <= 20; created++) {
      expect(await write(created, 1)).toMatchObject(OK);
    }
    vi.advanceTimersByTime(LIMITS.kbAtOnceByAddress.within);
    await flood(eve, bob.number);
    expect(await write(30, 20)).toMatchObject(OK);
    expect(server.logged.splice(0)).toHaveLength(1);
  });

  test("keeps no change of its chat from a friend who is here", async () => {
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    befriend();
    server.store.conversations.open(ada.number, bob.number);
    const [phone, reader] = [await connect(ada), await connect(bob)];
    await flood(ada, bob.number);
    const conversation = { chatId, bubbleMessageTimer: 60 };
    const change = { type: "UPDATE_BUBBLE_TIMER", to: bob.number, conversation };
    expect(await phone.ask("convoConfig", change)).toMatchObject(FULL);
    vi.advanceTimersByTime(LIMITS.kbAtOnceByAddress.within);
    expect(await phone.ask("convoConfig", change)).toMatchObject(OK);
    // The chat change was refused once and accepted once, and Bob hears of it exactly once, so the
    // refused attempt hasn't told him anything.
    expect(await heardBy(reader, "convoConfig")).toMatchObject([{ conversation }]);
    expect(server.logged.splice(0)).toHaveLength(1);
  });
});
