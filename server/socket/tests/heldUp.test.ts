/*
 * Puts a running test server under heavy loads and checks that no single action keeps its process
 * busy for too long. The load is mostly written straight into the store: first the most that one
 * account may own, then what others can add to it, since the second builds on the first. A timer
 * then measures the longest uninterrupted work, and reading that measure also resets it, so a test
 * reads it once after its preparations and again after an action. The results are gathered by
 * name, so that a failing comparison shows which action took how long. The last test measures
 * instead how long a message between two uninvolved friends takes while twenty accounts keep
 * asking for much.
 */
import { LARGEST_THUMBNAIL } from "@server/http/fields";
import { LIMITS } from "@server/limits";
import { openGroupKeys } from "@server/security/groupKeys";
import { textsIn } from "@server/seed/texts";
import { readSettings } from "@server/settings";
import { FRIENDS_PER_PAGE } from "@server/socket/connecting/friendLists";
import { startTestServer, type TestServer } from "@testing/network/server";
import { openRawDevice, pinPair, type RawPerson, signUpRaw } from "@testing/raw/rawApi";
import {
  addDevice,
  type Credentials,
  openRawSocket,
  type RawSocket,
  rawEnvelope,
} from "@testing/raw/rawSocket";
import { type Suggest, samplesOf } from "@testing/samples";
import { expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { delay } from "@/core/async/deadline";
import { createChatID } from "@/wire/chatId";
import { ECallType } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import type { Door } from "../../doors";

/** Of posts in groups. */
const POSTS = 20_000;
/** Of what nobody counts for the one whom it reaches: throwaway accounts call him, write into his groups, send him files. */
const CALLS = 6000;
const TINY_POSTS = 400_000;
const TINY_FILES = 100_000;
/** In bytes. */
const LARGEST_MESSAGE = 500 * 1024;
/** Of chats in which as many messages were taken back as are remembered. */
const TAKEN_BACK_IN = 400;
/** In milliseconds of this process's work, so that a busy machine is no fault of the server's. */
const LONGEST_WAIT = 1000;
/** The same, of what goes on without a pause. What this process makes of the answer is in it, and its tidying up. */
const LONGEST_STRETCH = 500;
/** In bytes, of what one event has a single other person sent, beyond what it brings itself. Thousands may be sent the same. */
const MOST_TOLD = 4096;
/** Who have left each group. */
const FORMER_MEMBERS = 400;
/** The same, of a popular one. */
const TOWN = 15_000;
/** Who have come by a group's link. */
const VISITORS = 300;
/** Of messages in their group, by name. */
const ERASURES = 100;
/** For this long, the attacker does all he can. */
const ATTACK = 5000;

/**
 * Made once, when the module loads, and shared by the tests, which offer it among the values for
 * fields that none of the patterns name.
 */
const PIN_PAIR = await pinPair("1234");

/**
 * Account numbers by index, so that separate helpers can name the same person without handing him
 * around: numberOf(0) is "300000000", the first friend.
 */
const numberOf = (index: number) => String(300_000_000 + index);
/**
 * Owners have a thousand ids each: groupOf(2, 3) is "1700000002003". An index of 1000 or more
 * would run into the ids of the next owner.
 */
const groupOf = (owner: number, index: number) => String(1_700_000_000_000 + owner * 1000 + index);

/**
 * Both clocks are read together, since the work done is later compared with the time that passed.
 */
const now = () => ({ time: performance.now(), work: process.cpuUsage() });

/** Several threads tidy up the memory at once, so their work can be more than the time in which they did it. */
function workSince({ time, work }: ReturnType<typeof now>): number {
  // With an earlier reading as its argument, cpuUsage returns the difference, in microseconds,
  // hence the division by 1000.
  const { user, system } = process.cpuUsage(work);
  // The smaller of the two counts. Work of 5 ms during 50 ms on a busy machine gives 5, and work
  // of 30 ms by several threads during 20 ms gives 20.
  return Math.min((user + system) / 1000, performance.now() - time);
}

/**
 * Has to be called from within a running test, because it registers the stopping of the server
 * with that test, which then happens after a failure too.
 */
async function openServer(settings = {}): Promise<TestServer> {
  const server = await startTestServer(settings);
  onTestFinished(() => server.stop());
  return server;
}

/** Two friends, who have nothing to do with the others. Writing faster, they would wait for a share of their own. */
async function measureFriends(server: TestServer) {
  // They sign up one after the other, and are entered as contacts in both directions, since one
  // call of befriend covers only one side.
  const [ada, bob] = [await signUpRaw(server, "Ada"), await signUpRaw(server, "Bob")];
  server.store.contacts.befriend(ada.number, bob.number, "Bob");
  server.store.contacts.befriend(bob.number, ada.number, "Ada");
  const [sender, receiver] = [await openRawSocket(server, ada), await openRawSocket(server, bob)];
  await Promise.all([sender.settle(), receiver.settle()]);
  let longest = 0;
  let isOver = false;

  async function converse(): Promise<void> {
    // The counter gives each message a name of its own. The loop ends only between two messages,
    // never while one is on its way.
    for (let created = 1; !isOver; created++) {
      const before = now();
      // Listens before the message is sent. In the other order, a quick arrival could be missed,
      // and the wait for it would never end.
      const arrival = new Promise((resolve) => receiver.socket.once("chatConfig", resolve));
      sender.tell("chatConfig", rawEnvelope(ada.number, bob.number, { created: String(created) }));
      await arrival;
      longest = Math.max(longest, workSince(before));
      await delay(100);
    }
  }
  const conversation = converse();

  return {
    /** The longest that a message has taken. */
    longestWait: () => longest,
    // The conversation has to end before the sockets close, since a message still on its way could
    // no longer arrive and the loop would wait for it forever.
    async end(): Promise<void> {
      isOver = true;
      await conversation;
      for (const { close } of [sender, receiver]) close();
    },
  };
}

/** As many friends, chats and full groups as one may have, the largest pictures, and much that waits. */
function giveMuch({ store, dataFolder }: TestServer, { number, udid }: RawPerson): void {
  // The same numbers come from numberOf elsewhere, so the other helpers can address these friends
  // by index.
  const friends = Array.from({ length: LIMITS.contacts.most }, (_, index) => numberOf(index));
  // One set of keys is made and then used for all the groups below.
  const keys = openGroupKeys({ ...readSettings({}), dataFolder }, store).create();
  const device = { account: number, udid };
  const thumbBase64 = "x".repeat(LARGEST_THUMBNAIL);
  // A single transaction spares a commit for each of the many rows.
  store.transaction(() => {
    store.accounts.update(number, { thumbBase64 });
    for (const [index, friend] of friends.entries()) {
      // Only the first page of friends has pictures, so a page as heavy as can be exists without
      // storing a picture for each friend.
      const picture = index < FRIENDS_PER_PAGE ? { thumbBase64 } : {};
      store.accounts.create(friend, "key", { userName: "Friend", ...picture });
      store.contacts.befriend(number, friend, "Friend");
      store.contacts.befriend(friend, number, "Friend");
      store.conversations.open(number, friend);
    }
    // These ids belong to owner 0, so groupOf(0, index) finds the groups again in the other
    // helpers and the tests.
    for (let index = 0; index < LIMITS.groupsListed.most; index++) {
      const id = groupOf(0, index);
      store.groups.create({ id, creator: number, ...keys }, { groupName: "Crowd" });
      store.groups.setMember(id, number, { standing: "joined", joinedAt: 1, isAdmin: true });
      // Fills the group with contacts in one statement. One place less than the limit is taken,
      // because the account itself has joined just above. The offset moves on by 9 with each
      // group, so the groups have different but overlapping members: the first skips no contacts,
      // the second 9, the third 18.
      store.db.run(
        `INSERT INTO groupMembers (groupId, account, standing, joinedAt)
         SELECT ?, other, 'joined', 1 FROM contacts WHERE owner = ? LIMIT ? OFFSET ?`,
        ...[id, number, LIMITS.groupMembers.most - 1, index * 9],
      );
    }
    for (let index = 0; index < LIMITS.waitingItems.most; index++) {
      // The friends take turns as senders, starting again with the first when there are more items
      // than friends.
      const sender = friends[index % friends.length] ?? "";
      const created = String(1_700_000_000_000 + index);
      const { conversationId, message } = rawEnvelope(sender, number, { created });
      const item = { sender, conversationId, created, kind: "message text", body: message };
      store.inbox.put(device, item);
      // Every item goes to the inbox, but only the first POSTS of them are written into a group as
      // well.
      if (index >= POSTS) continue;
      const post = { created, type: "text", addedTime: "", file: null, body: message };
      const groupId = groupOf(0, index % LIMITS.groupsListed.most);
      // Posts are spread over the groups in turn. Those with an odd index are by the account
      // itself and the others by a friend, so both kinds wait.
      const id = store.groupPosts.put({ ...post, groupId, sender: index % 2 ? number : sender });
      store.groupPosts.address(id, [number], { account: "", udid: "" });
    }
  });
}

/** What others can pile up for him, although each of them does no more than he may. */
function pileUp({ store }: TestServer, { number, udid }: RawPerson): void {
  // Both come from giveMuch, which therefore has to run first.
  const [friend, groupId] = [numberOf(0), groupOf(0, 0)];
  // Puts a table of the numbers 1 to most in front of a statement, which can then insert that many
  // rows without a round trip for each: with most = 3, counted holds 1, 2 and 3. The limit becomes
  // part of the SQL text, while the other values are bound in the order of their question marks.
  const numbered = (most: number, sql: string, ...values: (string | number)[]) =>
    store.db.run(
      `WITH RECURSIVE counted (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM counted WHERE n < ${most}) ${sql}`,
      ...values,
    );
  store.transaction(() => {
    const call = { caller: friend, receiver: number, callerName: "Friend", receiverName: "Eve" };
    const missed = { ...call, pushId: "", isAudioCall: true, status: ECallType.MISSED };
    for (let index = 0; index < CALLS; index++) store.calls.add(missed);
    // A thousand different names of 30 digits each: the 16 digits of 10 ** 15 + index, filled up
    // with zeros. They stay distinct because the part before the filling has the same length in
    // all.
    const ids = Array.from({ length: 1000 }, (_, index) => `${10 ** 15 + index}`.padEnd(30, "0"));
    store.db.run("UPDATE chatTimes SET entries = ?", ids.length);
    // The same thousand ids are noted for a different friend each time, which makes 400 chats with
    // 1000 ids, or 400,000 in all.
    for (let index = 0; index < TAKEN_BACK_IN; index++) {
      const by = numberOf(index);
      store.conversations.noteTakenBack(createChatID(number, by), number, { by, ids });
    }
    // Has to be read before the two inserts below. It separates their rows from the posts of
    // giveMuch, which have been addressed already and must not get a second copy.
    const firstId = store.groupPosts.lastId() + 1;
    // Odd numbers become texts and even ones erasures, so 200,000 of each lie mixed in one group.
    // They have almost no content: it is their number that weighs.
    numbered(
      TINY_POSTS,
      `INSERT INTO groupPosts (groupId, sender, created, type, addedTime, at, body)
       SELECT ?, ?, 1500000000000 + n, iif(n % 2, 'text', 'GROUP_DELETE_FOR_EVERY_ONE'), '', n, '{}' FROM counted`,
      ...[groupId, friend],
    );
    // Here it is the content that weighs. Each of the 100 erasures names all thousand ids, in a
    // JSON string within the JSON of the body. They go to the second group, so they don't share
    // their names with the tiny posts, whose times are counted from the same start.
    numbered(
      ERASURES,
      `INSERT INTO groupPosts (groupId, sender, created, type, addedTime, at, body)
       SELECT ?, ?, 1500000000000 + n, 'GROUP_DELETE_FOR_EVERY_ONE', '', 1 + n, ? FROM counted`,
      ...[groupOf(0, 1), friend, JSON.stringify({ content: JSON.stringify(ids) })],
    );
    // Gives the device a copy of each post from firstId on, 400,100 of them, in one statement
    // instead of addressing them singly.
    store.db.run(
      `INSERT INTO groupCopies SELECT inboxId, id, account FROM devices CROSS JOIN groupPosts
       WHERE account = ? AND udid = ? AND id >= ?`,
      ...[number, udid, firstId],
    );
    // The ids run from 'tiny1' to 'tiny100000'. Their common beginning is how the next statement
    // finds them again.
    numbered(
      TINY_FILES,
      `INSERT INTO files (id, owner, kind, contentType, createdAt, size)
       SELECT 'tiny' || n, ?, 'media', '', ?, 1 FROM counted`,
      ...[friend, Date.now()],
    );
    // Ties each of these files to the chat with the friend who owns it, as something that the
    // device has yet to fetch.
    store.db.run(
      `INSERT INTO fileClaims (file, inboxId, account, conversationId, sender, created)
       SELECT files.id, inboxId, account, ?, owner, '1500000000000' FROM devices CROSS JOIN files
       WHERE account = ? AND udid = ? AND files.id GLOB 'tiny*'`,
      ...[createChatID(number, friend), number, udid],
    );
  });
}

/** One message of each of the others in a group, by the names under which he says that he has it. */
function writtenByAll({ store }: TestServer, { number }: RawPerson) {
  // All authors use the same message id, so only the sender tells these posts apart. A lookup by
  // group and time alone would find as many as there are authors.
  const [chatId, messageId] = [groupOf(0, 0), "1800000000000"];
  const others = store.groups.membersOf(chatId).filter(({ account }) => account !== number);
  return others.map(({ account: sender }) => {
    const post = { groupId: chatId, sender, created: messageId, type: "text", addedTime: "" };
    const id = store.groupPosts.put({ ...post, file: null, body: {} });
    store.groupPosts.address(id, [number], { account: "", udid: "" });
    return { chatId, sender, messageId };
  });
}

/** They were in the group before, and haven't heard what has been taken back there since. */
function askingToReturn({ store }: TestServer, groupId: string): string[] {
  const visitors = Array.from({ length: VISITORS }, (_, index) => numberOf(1000 + index));
  const place = { standing: "left", joinedAt: 1, chatSince: 1, request: "pending" } as const;
  // Sets the pending request anew, so a second call prepares the same visitors again after their
  // first requests were answered.
  for (const visitor of visitors) store.groups.setMember(groupId, visitor, place);
  return visitors;
}

/** To read the list of somebody who is in hundreds of groups takes half a millisecond. */
function readListsSlowly({ store }: TestServer) {
  // Each call keeps the thread busy for a whole millisecond. A timer would not do, since time
  // spent waiting is neither work nor a hold-up. For 1000 people this comes to about a second,
  // twice LONGEST_STRETCH, so the lists can't all be read in one go without failing the test.
  return vi.spyOn(store.groups, "listLengthOf").mockImplementation(() => {
    const end = performance.now() + 1;
    while (performance.now() < end);
    return { all: LIMITS.groupsListed.most, unanswered: 0 };
  });
}

/** Resolves once it has been greeted. It reads nothing, since that would be work of this process too. */
async function connect(
  { url }: TestServer,
  person: Credentials,
  handshake: object = {},
  address = "",
): Promise<RawSocket> {
  // The header is sent only when an address is given. Otherwise the connection counts as coming
  // from wherever it really does.
  const options = address ? { extraHeaders: { "X-Forwarded-For": address } } : {};
  const connection = await openRawSocket({ url }, person, handshake, options);
  // Removes the listeners for events of any name, which openRawSocket may have set to collect what
  // arrives.
  connection.socket.offAny();
  await new Promise((resolve) => connection.socket.once("GET_ALL_GROUP_MESSAGES", resolve));
  return connection;
}

/** What the process was at in one go. All that arrives meanwhile has to wait. */
function watchStretches() {
  // The timer can't fire while other code holds the thread, so the span between two looks contains
  // whatever ran in between. If something runs for 300 ms without a pause, the next look sees
  // about 300 ms, whereas the same work done in pieces of 10 ms shows as pieces.
  let [longest, before] = [0, now()];
  const looks = setInterval(() => {
    longest = Math.max(longest, workSince(before));
    before = now();
  }, 1);
  onTestFinished(() => clearInterval(looks));

  /** The longest since the last question. */
  return async (): Promise<number> => {
    // Lets the timer look once more, so that work which ended just before the question is counted
    // too.
    await delay(5);
    const stretch = longest;
    // Each question starts a new measurement. This is why tests ask once and drop the answer after
    // preparing something: its cost would otherwise be charged to the next action.
    longest = 0;
    return stretch;
  };
}

/**
 * The filling runs before the watching starts, so its long stretches don't count. Each call makes
 * a new server and an empty list of waits.
 */
async function openCrowdedServer() {
  const server = await openServer({ limitsOff: "all" });
  const eve = await signUpRaw(server, "Eve");
  giveMuch(server, eve);
  pileUp(server, eve);
  return { server, eve, longestStretch: watchStretches(), waits: new Map<string, number>() };
}

/**
 * Returns names along with times, so that the comparison with an empty list prints the offenders
 * when it fails.
 */
const tooLong = (waits: ReadonlyMap<string, number>, longest: number) =>
  [...waits].filter(([, wait]) => wait > longest);

/** Counts what these people are sent: the bytes since the last question, of whoever got most. */
async function listenFor(server: TestServer, numbers: readonly string[]) {
  const listeners = numbers.map(async (number) => {
    const phone = addDevice(server.store, number, "primary");
    const { socket, settle } = await connect(server, phone, {}, "203.0.113.1");
    let bytes = 0;
    // Counts at the level of packets, so nothing has to be decoded. Packets without data count as
    // empty.
    socket.io.engine.on("packet", ({ data = "" }) => {
      bytes += data.length;
    });
    return async () => {
      // Waits until what is under way has arrived, then takes the sum and starts again from zero.
      // Like the measure of stretches, it can be read only once for each action.
      await settle();
      const told = bytes;
      bytes = 0;
      return told;
    };
  });
  const counts = await Promise.all(listeners);
  // The greatest, not the sum: if one is sent 3000 and the other 2000, the answer is 3000.
  return async () => Math.max(...(await Promise.all(counts.map((count) => count()))));
}

function suggestionsFor({ store }: TestServer, eve: RawPerson): Suggest {
  const friend = numberOf(0);
  // All friends in a single string, separated by commas, for fields that take a list.
  const all = Array.from({ length: LIMITS.contacts.most }, (_, index) => numberOf(index)).join();
  const questions = textsIn().questions.slice(0, 3);
  const answers = questions.map((question, at) => ({ question, QId: at + 1, answer: "a" }));
  const suggestions: [RegExp, unknown][] = [
    [/^(chat|conversation)Id$/, createChatID(eve.number, friend)],
    [/^groupId$/, groupOf(0, 0)],
    [/^friends$|^userNumbers$|^friendIds$/i, all],
    [/password/i, eve.password],
    [/number|friend|^to$|userId/i, friend],
    [/^created$/, String(Date.now())],
    [/^sealedFor$/, store.accounts.get(friend).publicKey],
  ];
  // A name may match several patterns, and gets a value from each: "friendIds" is offered the
  // whole list and then a single friend. The general values follow for every name, so a field
  // unknown to the patterns still has something to try.
  return (name) => [
    ...suggestions.flatMap(([names, value]) => (names.test(name) ? [value] : [])),
    ...["1", 1, true, eve.pin, PIN_PAIR, "a@example.org", "some.name", JSON.stringify(answers)],
  ];
}

test("whoever has the most of everything holds nobody up as he connects, or has read what all have written in a group", async () => {
  const { server, eve, longestStretch, waits } = await openCrowdedServer();

  // Connects once as a device that is merely coming back and once as one that has just signed in,
  // and closes each connection before its time is read.
  for (const isNewUserLoggedIn of [false, true]) {
    (await connect(server, eve, { isNewUserLoggedIn, heldEntries: "" })).close();
    waits.set(isNewUserLoggedIn ? "signing in" : "connecting", await longestStretch());
  }

  const socket = await connect(server, eve, { heldEntries: "" });
  // Drops the stretch of connecting, which has been measured above.
  await longestStretch();
  const messages = writtenByAll(server, eve);
  // The spy only counts, and the real method still runs. With 100 authors, fewer than 1000 reads
  // are allowed, while one for each pair would come to about 10,000.
  const reads = vi.spyOn(server.store.db, "get");
  await socket.ask("GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID", { messages });
  // A few for each author, and none for each pair of members.
  expect(reads.mock.calls.length).toBeLessThan(10 * messages.length);
  reads.mockRestore();
  waits.set("having read what all have written in a group", await longestStretch());
  await socket.ask("GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID", { messageId: "1" });
  waits.set("naming a message in a group by its time alone", await longestStretch());
  socket.close();
  expect(tooLong(waits, LONGEST_STRETCH)).toEqual([]);
}, 300_000);

test("nor does he as he lets people into a group, or invites them", async () => {
  const { server, eve, longestStretch, waits } = await openCrowdedServer();
  const socket = await connect(server, eve, { heldEntries: "" });
  await longestStretch();
  const groupId = groupOf(0, 1);
  const requests = { groupId, userNumbers: askingToReturn(server, groupId) };
  await socket.ask("CANCEL_PENDING_INVITE", requests);
  waits.set("refusing all who ask to join a group", await longestStretch());
  // The requests were refused just before, so they have to be pending again for the acceptance to
  // find any.
  askingToReturn(server, groupId);
  const type = "ON_ACCEPT_INVITE";
  const message = { type, content: "", created: String(Date.now()) };
  await socket.ask("GROUP_CONFIG", { ...requests, type, message });
  waits.set("letting all in who ask to join a group", await longestStretch());
  // Shows that the acceptance took effect. Had it been turned down, the short time measured would
  // mean nothing.
  expect(server.store.groups.member(groupId, numberOf(1000))?.standing).toBe("joined");
  const lists = readListsSlowly(server);
  // These numbers start at 2000, beyond the visitors, who end at 1299.
  const userNumbers = Array.from({ length: 1000 }, (_, index) => numberOf(2000 + index));
  // One later than now, so it isn't named like the message of the acceptance.
  const invitation = { ...message, created: String(Date.now() + 1) };
  const toAll = { type: "REQUEST_ADD_USER_V4", groupId, userNumbers, message: invitation };
  await socket.ask("GROUP_CONFIG", toAll);
  // The slowed method must have been called once for each person invited. Without this, an
  // invitation that ended early would pass as a quick one.
  expect(lists).toHaveBeenCalledTimes(userNumbers.length);
  lists.mockRestore();
  waits.set("inviting people with long lists", await longestStretch());
  socket.close();
  expect(tooLong(waits, LONGEST_STRETCH)).toEqual([]);
}, 300_000);

/** All that he can say takes long, so it is said in parts, each to a server of its own. */
const PARTS = 3;

test.each([...Array(PARTS).keys()])(
  "nor does he by anything that he says (%i)",
  async (part) => {
    const { server, eve, longestStretch, waits } = await openCrowdedServer();
    const suggest = suggestionsFor(server, eve);
    const socket = await connect(server, eve, { heldEntries: "" });
    const [friend, stranger] = [numberOf(0), numberOf(1)];
    // The second listener no longer has any contacts of his own, although he is still among the
    // other's contacts. So both a mutual friend and a one-sided one are listened to.
    server.store.db.run("DELETE FROM contacts WHERE owner = ?", stranger);
    const bytesTold = await listenFor(server, [friend, stranger]);
    const loud = new Map<string, number>();
    // Drops what reached the listeners while everything was being set up.
    await bytesTold();
    // What takes everything away comes last.
    const isWipe = ({ name }: { name: string }) => name.includes("REVERSE_PIN");
    // The parts take every third event: the first has 0, 3, 6 and so on. Sorting then moves only
    // the wiping events to the end and keeps the others in order.
    const events = server.socketEvents
      .filter((_, index) => index % PARTS === part)
      .toSorted((one, other) => +isWipe(one) - +isWipe(other));
    await longestStretch();
    // One counter serves all events of the part, so no two samples share a name.
    let created = Date.now();
    // What has the name of an earlier message is taken for a repeat, and does nothing.
    const anew = (sample: unknown) =>
      JSON.parse(
        JSON.stringify(sample, (key, value) => (key === "created" ? String(++created) : value)),
      );
    for (const { name, shape } of events) {
      const samples = shape ? samplesOf(shape, suggest).map(anew) : [];
      // An event without a shape, or one for which no sample fits, fails here instead of being
      // passed over unnoticed.
      expect(samples, `something to say in ${name}`).not.toEqual([]);
      for (const sample of samples) {
        await socket.ask(name, sample);
        // Takes away the size of the sample itself, since passing it on is no excess. If a sample
        // of 200 characters makes a listener receive 5000, then 4800 remain, which is over
        // MOST_TOLD.
        const told = (await bytesTold()) - JSON.stringify(sample).length;
        if (told > MOST_TOLD) loud.set(name, told);
      }
      // One reading covers all samples of the event, and keeps the longest single stretch among
      // them.
      waits.set(name, await longestStretch());
    }
    socket.close();
    expect(tooLong(waits, LONGEST_STRETCH)).toEqual([]);
    expect([...loud]).toEqual([]);
  },
  300_000,
);

test("nor does a phone that takes his account over, nor any route", async () => {
  const { server, eve, longestStretch, waits } = await openCrowdedServer();
  const { store } = server;
  const suggest = suggestionsFor(server, eve);
  // Adds the 400 contacts with the highest numbers to each group as people who left. Whoever is a
  // member there already keeps his row, because conflicting inserts are ignored.
  store.db.run(
    `INSERT OR IGNORE INTO groupMembers (groupId, account, standing, joinedAt)
     SELECT id, other, 'left', 1 FROM chatGroups CROSS JOIN
       (SELECT other FROM contacts WHERE owner = ? ORDER BY other DESC LIMIT ?)`,
    ...[eve.number, FORMER_MEMBERS],
  );
  // Then his phone looks for a chat that isn't muted, in vain.
  const mute = "SET mutedAt = 1, mutedMinutes = 0 WHERE account = ?";
  // Both tables have the columns that are set here, so the same clause mutes the chats in one and
  // the groups in the other.
  for (const table of ["members", "groupMembers"])
    store.db.run(`UPDATE ${table} ${mute}`, eve.number);

  async function call({ name, shape }: Door): Promise<void> {
    // A route's name consists of its method and its path, with a space between them.
    const [method = "", path = ""] = name.split(" ");
    const samples = samplesOf(shape ?? z.object({}), suggest);
    expect(samples, `something to ask of ${name}`).not.toEqual([]);
    for (const sample of samples) {
      const query = Object.entries(recordFrom(sample)).map(([key, value]) => `${key}=${value}`);
      const isRead = method === "GET" || method === "HEAD";
      // Looked up before each request, because the phones above have taken the account over and an
      // earlier route may have changed its devices again. The token has to belong to the device
      // that is the primary one now.
      const { udid = eve.udid } = store.devices.primaryOf(eve.number) ?? {};
      eve.token = store.tokens.issue({ kind: "user", account: eve.number, udid });
      // Each parameter in the path becomes "1" and a star disappears, so "files/:id" would be
      // asked for as "files/1".
      const target = path.replace(/:\w+/g, "1").replace("*", "");
      // Reading methods get the sample in the query and the others get it as a JSON body, since
      // fetch refuses a body with GET and HEAD.
      const response = await fetch(`${server.url}${target}${isRead ? `?${query.join("&")}` : ""}`, {
        method,
        headers: { Authorization: `Bearer ${eve.token}`, "Content-Type": "application/json" },
        body: isRead ? null : JSON.stringify(sample),
        redirect: "manual",
      });
      // Reads the answer to its end, so that the work of sending it falls into this route's
      // measurement.
      await response.arrayBuffer();
    }
    waits.set(name, await longestStretch());
  }

  const isEnd = ({ name }: Door) => /unfriendall|deactive/.test(name);
  await longestStretch();
  for (const name of ["another phone", "the next one"]) {
    const phone = await openRawDevice(server);
    await phone.read("POST users/confirmlogin", { userNumber: eve.number, pin: eve.pin });
    waits.set(name, await longestStretch());
  }
  // The routes that would take away the friends or the account come last. The others would
  // otherwise be measured with little left to work on.
  for (const route of server.routes.filter((it) => !isEnd(it))) await call(route);
  for (const route of server.routes.filter(isEnd)) await call(route);
  expect(tooLong(waits, LONGEST_STRETCH)).toEqual([]);
}, 300_000);

test("nor does a group that a town has left, whatever its admin does", async () => {
  const server = await openServer({ limitsOff: "all" });
  const { store, dataFolder } = server;
  const [eve, groupId] = [await signUpRaw(server, "Eve"), groupOf(0, 0)];
  const keys = openGroupKeys({ ...readSettings({}), dataFolder }, store).create();
  // More than 5000 characters for each of the 15,000 who left, or over 75 million in all, so
  // reading these rows whole is costly.
  const lastView = JSON.stringify({ leftUsers: "x".repeat(5000) });
  store.transaction(() => {
    store.groups.create({ id: groupId, creator: eve.number, ...keys }, { groupName: "Town" });
    store.groups.setMember(groupId, eve.number, { standing: "joined", joinedAt: 1, isAdmin: true });
    for (let index = 0; index < TOWN; index++) {
      store.accounts.create(numberOf(index), "key", { userName: "Somebody" });
      store.db.run(
        `INSERT INTO groupMembers (groupId, account, standing, joinedAt, request, erasedUpTo, lastView)
         VALUES (?, ?, 'left', 1, 'refused', 2, ?)`,
        ...[groupId, numberOf(index), lastView],
      );
    }
  });
  const longestStretch = watchStretches();
  const waits = new Map<string, number>();
  const socket = await connect(server, eve);
  const laptop = addDevice(store, eve.number, "linked");
  await longestStretch();
  // Sends the message itself first and then the group event that carries the same message, and
  // measures both together.
  const write = async (type: string) => {
    const message = { type, content: "sealed", created: String(Date.now()) };
    await socket.ask("GROUP_CONFIG", { type: "CREATE_MESSAGE", groupId, message });
    await socket.ask("GROUP_CONFIG", { type, groupId, message });
    waits.set(type, await longestStretch());
  };
  await write("text");
  (await connect(server, laptop, { isNewUserLoggedIn: true })).close();
  waits.set("signing in", await longestStretch());
  await socket.ask("getGrouplink", { groupId });
  waits.set("renewing the link", await longestStretch());
  // The 15,000 rows were stored as refused, so an empty list shows that renewing the link really
  // dealt with all of them.
  expect(store.groups.refusedIn(groupId)).toEqual([]);
  // Last, since the steps before it need a group that still exists.
  await write("DELETE_GROUP");
  expect(store.groups.find(groupId)?.isDeleted).toBe(true);
  expect(tooLong(waits, LONGEST_STRETCH)).toEqual([]);
  socket.close();
}, 120_000);

test("nor does whoever reads hundreds of large messages, or loses the phone for which they wait", async () => {
  const server = await openServer({ limitsOff: "all" });
  const { store } = server;
  const eve = await signUpRaw(server, "Eve");
  const device = { account: eve.number, udid: eve.udid };
  const names = Array.from({ length: 200 }, (_, index) => ({
    id: String(1_400_000_000_000 + index),
    conversationId: "chat",
  }));
  // Stores 200 messages of 500 KB, about 100 MB in all. It is called twice, because the first
  // round of messages is deleted by the client.
  const fill = () =>
    store.transaction(() => {
      for (const { id: created, conversationId } of names) {
        const body = { content: "x".repeat(LARGEST_MESSAGE) };
        const item = { sender: numberOf(0), conversationId, created, kind: "message text", body };
        store.inbox.put(device, item, true);
      }
    });
  // Connects while the inbox is still empty, so that greeting the device doesn't already involve
  // the large messages.
  const socket = await connect(server, eve);
  fill();
  const longestStretch = watchStretches();
  await longestStretch();
  await socket.ask("DELETE_MULTIPLE_MESSAGES", names);
  expect(store.inbox.countFor(device)).toBe(0);
  expect(await longestStretch()).toBeLessThan(LONGEST_STRETCH);
  socket.close();

  fill();
  await longestStretch();
  // These calls follow each other without a pause, so their work counts as one stretch and has to
  // stay below the limit together.
  store.devices.makePrimary({ account: eve.number, udid: "next" });
  store.devices.makePrimary({ account: eve.number, udid: "the one after" });
  store.devices.emptyNext();
  expect(await longestStretch()).toBeLessThan(LONGEST_STRETCH);
}, 60_000);

test("nor does whoever has no space left in groups, and writes on", async () => {
  const server = await openServer({ limits: { waitingKbInGroups: 100 } });
  const { store } = server;
  const [eve, friend] = [await signUpRaw(server, "Eve"), await signUpRaw(server, "Friend")];
  const socket = await connect(server, eve);
  const groupId = groupOf(0, 0);
  await socket.ask("GROUP_CONFIG", { type: "CREATE_GROUPV4", groupId, groupName: "Ours" });
  store.groups.setMember(groupId, friend.number, { standing: "joined", joinedAt: 1 });
  const post = { groupId, sender: eve.number, type: "text", addedTime: "", file: null };
  store.transaction(() => {
    // As many as are remembered of somebody who writes all day.
    for (let index = 0; index < 100_000; index++) {
      store.groupPosts.put({ ...post, created: String(1_600_000_000_000 + index), body: {} });
    }
    // Comes before the large post is stored, so only the many earlier ones lose their bodies. They
    // remain as rows to search through, while the space is taken up by the one post of 100 KB that
    // waits for the friend.
    store.db.run("UPDATE groupPosts SET body = ''");
    const body = { content: "x".repeat(100 * 1024) };
    const id = store.groupPosts.put({ ...post, created: String(Date.now()), body });
    store.groupPosts.address(id, [friend.number], { account: "", udid: "" });
  });

  // One later than now, so it can't have the name of the large post and be taken for its repeat.
  const message = { type: "text", content: "sealed", created: String(Date.now() + 1) };
  const write = { type: "CREATE_MESSAGE", groupId, message };
  const before = now();
  // All 200 are sent without waiting for answers, and the limit holds for their sum: under 1000 ms
  // together, or 5 ms each on average.
  const answers = Array.from({ length: 200 }, () => socket.ask("GROUP_CONFIG", write));
  for (const answer of await Promise.all(answers)) {
    expect(answer).toMatchObject({ data: { statusCode: "inbox_full" } });
  }
  expect(workSince(before)).toBeLessThan(LONGEST_WAIT);
  socket.close();
}, 60_000);

test("twenty accounts of one network don't keep a friend's message from arriving", async () => {
  const server = await openServer({ limitsOff: null });
  const { store } = server;
  const crowd = await Promise.all(
    Array.from({ length: 20 }, async (_, index) => {
      // The first three groups of the address are the same for all and the fourth differs, so the
      // twenty have a /64 each within one common /48.
      const address = `2001:db8:1:${index}00::1`;
      return { address, person: await signUpRaw({ url: server.url, address }) };
    }),
  );
  const keys = openGroupKeys(
    { ...readSettings({}), dataFolder: server.dataFolder },
    store,
  ).create();
  store.transaction(() => {
    for (const [owner, { person }] of crowd.entries()) {
      // Every account creates as many groups as it may, and all twenty join each of them. Whatever
      // goes through all the groups of one member therefore meets those of the others too.
      for (let index = 0; index < LIMITS.groups.most; index++) {
        const id = groupOf(owner, index);
        store.groups.create({ id, creator: person.number, ...keys }, { groupName: "Crowd" });
        for (const { person: member } of crowd) {
          store.groups.setMember(id, member.number, { standing: "joined", joinedAt: 1 });
        }
      }
    }
  });

  // Only now: a message on its way would wait for all that is being stored above.
  const friends = await measureFriends(server);
  const sockets = await Promise.all(
    crowd.map(({ person, address }) => connect(server, person, {}, address)),
  );
  const end = performance.now() + ATTACK;
  // A round every 100 ms makes about 50 rounds in 5 seconds, or up to 1000 requests from the
  // twenty. None of them waits for an answer, so they can pile up on the server.
  while (performance.now() < end) {
    for (const { tell } of sockets) tell("ALL_GROUPS_KEY_CHANGEDV3");
    await delay(100);
  }
  expect(friends.longestWait()).toBeLessThan(LONGEST_WAIT);
  for (const { close } of sockets) close();
  await friends.end();
}, 120_000);
