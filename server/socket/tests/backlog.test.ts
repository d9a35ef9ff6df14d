/*
 * Stores more for Bob while he is away than can leave at once, then opens his socket and checks in
 * what order, in what portions and how often things reach him. lag() holds back further pages
 * until the function it returns is called, while answers and some live events still come through.
 * The tests call that function and often lag() again right after it, which stops the backlog
 * halfway. Pages arrive as lists under GET_USER_ALL_MESSAGES, live messages under chatConfig, and
 * the helpers below keep the two apart. Messages stay in the inbox until the phone deletes them.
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
  OK,
  open,
  server,
  signUpEve,
  toBob,
  waitingFor,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { batchOf, groupMessage, nextTime } from "@testing/raw/rawGroups";
import { type RawSocket, rawEnvelope } from "@testing/raw/rawSocket";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { listFrom, recordFrom } from "@/wire/json";

// Stands ahead of the hook that befriends the two, since beforeEach hooks run in the order in
// which they are registered.
withAdaAndBob();
beforeEach(befriend);

/**
 * The strings "1" to "30", which serve both as a message's time and as the id by which it is
 * deleted. "31" is thus the first one free for a later message.
 */
const CREATEDS = Array.from({ length: 30 }, (_, index) => String(index + 1));
/**
 * Keeps the borders between pages, so that a test can count them and measure each.
 */
const pagesOf = (socket: RawSocket) => socket.payloadsOf("GET_USER_ALL_MESSAGES").map(listFrom);
/**
 * Flattens the pages in the order of arrival and keeps repeats, so comparing with CREATEDS by
 * toEqual also shows that nothing came twice.
 */
const createdsIn = (socket: RawSocket) =>
  pagesOf(socket)
    .flat()
    .map((it) => recordFrom(it).created);
/** Of what came by itself, and not with a page. */
const liveIdsOn = (socket: RawSocket) =>
  socket.payloadsOf("chatConfig").map((it) => recordFrom(it).id);

/**
 * Thirty messages of 35,000 characters make 1,050,000. Each is awaited before the next is sent, so
 * they are stored in the order of CREATEDS. Another sender passes an envelope function of his own.
 */
async function writeAMegabyte(sender: RawSocket, envelope = toBob): Promise<void> {
  const content = "x".repeat(35_000);
  for (const created of CREATEDS) await sender.ask("chatConfig", envelope(created, { content }));
}

/** Somebody who has Bob's link. */
async function openEve() {
  const eve = await signUpEve();
  // Takes the same arguments as toBob, so that writeAMegabyte accepts it in its place.
  const toBobFromEve = (created: string, fields = {}) =>
    rawEnvelope(eve.number, bob.number, { created, ...fields });
  return { socket: await connect(eve), toBobFromEve };
}

test("a backlog leaves page by page as the phone takes it, and nothing new overtakes it", async () => {
  const sender = await connect(ada);
  // Written before the messages, so it has to reach the phone before them too: a deletion that
  // came after the pages would wipe out what they had just brought.
  await sender.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
  await writeAMegabyte(sender);
  await sender.ask("UPDATE_USER_REAL_TIMEINFO", { type: "FRIEND_UPDATED", to: bob.number });

  const receiver = await open(bob);
  const readOn = receiver.lag();
  await receiver.settle();
  // Both are written while pages are still held back. The message belongs to the chat that has the
  // backlog, so it has to queue behind it.
  await sender.ask("chatConfig", toBob("31"));
  await sender.ask("typing", { to: bob.number });
  await receiver.settle();
  // Fewer than 15 of the 30 may have left while the phone takes nothing, or the server would be
  // pushing out everything at once.
  expect(createdsIn(receiver).length).toBeLessThan(CREATEDS.length / 2);

  readOn();
  // The typing event was sent last, so once it is the latest thing heard, all that was queued
  // ahead of it has arrived.
  await eventually(() => eventsOf(receiver).at(-1)).toBe("typing");
  expect(createdsIn(receiver)).toEqual(CREATEDS);
  // At 35,000 characters each, eight messages (280,000) still fit into a page and nine (315,000)
  // don't.
  expect(Math.max(...pagesOf(receiver).map((page) => JSON.stringify(page).length))).toBeLessThan(
    300_000,
  );
  const order = eventsOf(receiver).filter((it) => /Config|INIT|USER_(ALL|REAL)/.test(it));
  // Neighbours of the same name are merged, so a run of pages counts once. A page that came after
  // the live message would show up as a second entry and fail the test.
  expect(order.filter((it, at) => it !== order[at - 1])).toEqual([
    "convoConfig",
    "INIT",
    "GET_USER_ALL_MESSAGES",
    "UPDATE_USER_REAL_TIMEINFO",
    "chatConfig",
  ]);

  // Now that everything has left, each of the 31 can be deleted. Of what hadn't left, the server
  // would keep the message, as a later test shows.
  for (const id of [...CREATEDS, "31"])
    await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion(id));
  expect(await waitingFor(bob)).toEqual([]);
});

test("a page that takes long to arrive is followed by none before the phone says that it has it", async () => {
  await writeAMegabyte(await connect(ada));
  // Only these two are replaced, and only after the backlog is written, so that the sockets go on
  // working in real time while the server's waiting is moved by hand.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const receiver = await open(bob);
  const readOn = receiver.lag();
  await receiver.settle();
  const { length } = createdsIn(receiver);
  // After 6 seconds without word from the phone, not one more message may have come.
  vi.advanceTimersByTime(6000);
  await receiver.settle();
  expect(createdsIn(receiver)).toHaveLength(length);
  // Earlier releases never say so.
  vi.advanceTimersByTime(6000);
  // With 12 seconds gone in all, the server goes on without the phone's word, so its patience ends
  // somewhere between the two checks.
  await eventually(() => createdsIn(receiver).length).toBeGreaterThan(length);
  readOn();
  await eventually(() => createdsIn(receiver)).toEqual(CREATEDS);
});

test("a slow line is given little at once, or what others write would wait behind it", async () => {
  await writeAMegabyte(await connect(ada));
  // Here just the clock that measures durations is replaced, so a page can seem to take 5 seconds
  // without the test waiting for it.
  vi.useFakeTimers({ toFake: ["performance"] });
  onTestFinished(() => void vi.useRealTimers());
  const receiver = await open(bob);
  let readOn = receiver.lag();
  for (const count of [1, 2, 3]) {
    await eventually(() => pagesOf(receiver)).toHaveLength(count);
    await receiver.settle();
    // The clock moves before the page is taken, which makes its journey look 5 seconds long. lag()
    // is then called again at once, so that the next page is held as well.
    vi.advanceTimersByTime(5000);
    readOn();
    readOn = receiver.lag();
  }
  await eventually(() => pagesOf(receiver)).toHaveLength(4);
  readOn();
  await eventually(() => createdsIn(receiver)).toEqual(CREATEDS);
  const lengths = pagesOf(receiver).map(({ length }) => length);
  // While each page takes so long, the next one carries a single message of 35,000 characters.
  expect(lengths.slice(0, 4)).toEqual([1, 1, 1, 1]);
  // The later pages are taken without delay and grow, but to no more than 7 messages, or 245,000
  // characters.
  expect(Math.max(...lengths)).toBe(7);
});

test("behind a flood nobody else waits, with what he wrote before or writes meanwhile", async () => {
  const friend = await connect(ada);
  const { socket: flooder, toBobFromEve } = await openEve();
  await writeAMegabyte(flooder, toBobFromEve);
  // Ada writes the first one after Eve's flood but before Bob connects, and the second one during
  // his greeting.
  const [early, live] = [toBob(nextTime()), toBob(nextTime())];
  await friend.ask("chatConfig", early);

  const receiver = await open(bob);
  const readOn = receiver.lag();
  // Ada's message is the youngest in the inbox and still fills the first page alone: another
  // chat's backlog doesn't hold it up.
  await eventually(() => createdsIn(receiver)).toEqual([early.id]);
  await flooder.ask("chatConfig", toBobFromEve("31"));
  await friend.ask("chatConfig", live);
  // Its phone has had no answer.
  await friend.ask("chatConfig", early);
  const liveIds = () => liveIdsOn(receiver);
  // Eve's "31" is missing here because it waits behind her own thirty. Ada's repeated message
  // comes live, although a page has brought it already.
  await eventually(liveIds).toEqual([live.id, early.id]);
  readOn();
  const readAll = receiver.lag();
  // Shows that the flood is still under way, without which the deletions below would prove nothing
  // about passing it.
  expect(createdsIn(receiver).length).toBeLessThan(CREATEDS.length);
  for (const { id } of [early, live]) {
    await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion(id));
    expect(server.store.inbox.has({ account: bob.number, udid: bob.udid }, id, chatId)).toBe(false);
  }

  readAll();
  // Only with the last of Eve's pages gone may her live message follow.
  await eventually(liveIds).toEqual([live.id, early.id, "31"]);
  // The repeat of Ada's message went out live alone, so the pages hold it just once.
  expect(createdsIn(receiver)).toEqual([early.id, ...CREATEDS]);
});

test("whatever passes a backlog can be deleted by its name, and doesn't come again", async () => {
  const friend = await connect(ada);
  const { socket: flooder, toBobFromEve } = await openEve();
  await writeAMegabyte(flooder, toBobFromEve);
  const [early, laptop] = [toBob(nextTime()), await connect(link(bob))];
  await friend.ask("chatConfig", early);

  const receiver = await open(bob);
  const readOn = receiver.lag();
  await eventually(() => createdsIn(receiver)).toEqual([early.id]);
  // A setting changed on the laptop is kept for Bob's other device too, and passes Eve's flood on
  // its way there.
  await laptop.ask("convoConfig", { type: "mute", chatId, muteFor: 60 });
  // Sealed anew, since its phone has had no answer.
  await friend.ask("chatConfig", toBob(early.id, { content: "sealed anew" }));
  readOn();
  const readAll = receiver.lag();
  const named = () => receiver.payloadsOf("UPDATE_USER_SETTING").map(recordFrom);
  await eventually(named).toMatchObject([{ type: "mute", chatId }]);
  await eventually(() => receiver.payloadsOf("chatConfig")).toHaveLength(1);
  expect(createdsIn(receiver).length).toBeLessThan(CREATEDS.length);
  // The setting brings its own time and conversation id, the two things the phone needs to delete
  // it. The default only spares a check for an empty list.
  const [{ created, conversationId } = {}] = named();
  await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion(String(created), String(conversationId)));
  await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion(early.id));
  const left = server.store.inbox.waitingFor({ account: bob.number, udid: bob.udid });
  // Both things that passed the flood are gone, and none of the thirty went with them, though the
  // phone has already had some.
  expect(left.map((it) => it.created)).toEqual(CREATEDS);
  readAll();
});

test("nor in a group behind a flood in another, of which nothing more comes once it is erased", async () => {
  const sender = await connect(ada);
  const say = (type: string, groupId: string, message: object, fields = {}) =>
    sender.ask("GROUP_CONFIG", { type, groupId, message, ...fields });
  const write = (groupId: string, content: string) =>
    say("CREATE_MESSAGE", groupId, groupMessage("text", { content }));
  const [flooded, quiet] = ["1700000000000", "1700000000001"];
  for (const groupId of [flooded, quiet]) {
    await sender.ask("GROUP_CONFIG", { type: "CREATE_GROUPV4", groupId, groupName: "Ours" });
    // Puts Bob into the group straight in the store, so no invitation has to be sent and accepted
    // first.
    server.store.groups.setMember(groupId, bob.number, { standing: "joined", joinedAt: 1 });
  }
  for (const _ of CREATEDS) await write(flooded, "x".repeat(35_000));
  await write(quiet, "sealed");
  const groupsIn = (socket: RawSocket) => batchOf(socket).map(({ groupId }) => groupId);
  // This connection takes everything without delay: the quiet group's one message leads, though it
  // was written last, and the thirty follow. Nothing is deleted, so the next connection starts
  // from the same backlog.
  expect(groupsIn(await connect(bob))).toEqual([quiet, ...CREATEDS.map(() => flooded)]);

  const receiver = await open(bob);
  const readOn = receiver.lag();
  await eventually(() => groupsIn(receiver)).toEqual([quiet]);
  const type = "GROUP_DELETE_FOR_EVERY_ONE";
  // The group is erased while its thirty messages are still held back.
  expect(await say(type, flooded, groupMessage(type), { messageId: type })).toMatchObject(OK);
  await sender.settle();
  readOn();
  // That nothing more comes can be told only once the greeting is over.
  await receiver.greeted();
  expect(groupsIn(receiver)).toEqual([quiet]);
});

test("what is written in a group, before or meanwhile, waits only for what waits in that group", async () => {
  const sender = await connect(ada);
  const { socket: flooder, toBobFromEve } = await openEve();
  // The first group has one message waiting, the second none and the third thirty, while Eve's
  // megabyte waits outside any group.
  const [early, quiet, flooded] = ["1700000000000", "1700000000001", "1700000000002"];
  const write = async (groupId: string, content: string) => {
    const message = groupMessage("text", { content });
    await sender.ask("GROUP_CONFIG", { type: "CREATE_MESSAGE", groupId, message });
  };
  for (const groupId of [early, quiet, flooded]) {
    await sender.ask("GROUP_CONFIG", { type: "CREATE_GROUPV4", groupId, groupName: "Ours" });
    server.store.groups.setMember(groupId, bob.number, { standing: "joined", joinedAt: 1 });
  }
  await writeAMegabyte(flooder, toBobFromEve);
  for (const _ of CREATEDS) await write(flooded, "x".repeat(35_000));
  await write(early, "waits");

  const receiver = await open(bob);
  const readOn = receiver.lag();
  await eventually(() => batchOf(receiver)).toMatchObject([{ groupId: early, content: "waits" }]);
  // The app waits for this, and for its first page ahead of any group's.
  expect(createdsIn(receiver)).toEqual([]);
  const lists = eventsOf(receiver).filter((event) => /_ALL_/.test(event));
  expect(lists).toEqual(["GET_USER_ALL_MESSAGES", "GET_ALL_GROUP_MESSAGES"]);
  for (const groupId of [flooded, early, quiet]) await write(groupId, "live");
  readOn();
  const readAll = receiver.lag();
  const live = () => receiver.payloadsOf("GROUP_CONFIG").map((it) => recordFrom(it).groupId);
  // The first two groups are free again as soon as their own messages have left, even though both
  // floods still stand.
  await eventually(live).toEqual([early, quiet]);
  expect(createdsIn(receiver).length).toBeLessThan(CREATEDS.length);
  readAll();
  await eventually(live).toEqual([early, quiet, flooded]);
  // One message from the first group and thirty from the flooded one. The live ones come as single
  // events and aren't counted here.
  expect(batchOf(receiver)).toHaveLength(1 + CREATEDS.length);
  await eventually(() => createdsIn(receiver)).toEqual(CREATEDS);
});

test("what he changes in a group as he is greeted isn't undone by what others had changed there", async () => {
  const [groupId, sender] = ["1700000000000", await connect(ada)];
  const rename = (line: RawSocket, groupName: string) =>
    line.ask("GROUP_CONFIG", {
      ...{ type: "CONFIG_CHANGE", subType: "GROUP_NAME", groupId, groupName },
    });
  await sender.ask("GROUP_CONFIG", { type: "CREATE_GROUPV4", groupId, groupName: "Ours" });
  const admin = { standing: "joined", joinedAt: 1, isAdmin: true } as const;
  // As an admin Bob may rename the group himself.
  server.store.groups.setMember(groupId, bob.number, admin);
  await writeAMegabyte(sender);
  const receiver = await open(bob);
  const readOn = receiver.lag();
  await receiver.settle();
  expect(await rename(sender, "Ada's")).toMatchObject(OK);
  expect(await rename(receiver, "Bob's")).toMatchObject(OK);
  readOn();
  const names = () => receiver.payloadsOf("GROUP_CONFIG").map((it) => recordFrom(it).groupName);
  // Both names have to arrive in the order in which they were given. Were Ada's to come last,
  // Bob's phone would show a name that the group no longer has.
  await eventually(names).toEqual(["Ada's", "Bob's"]);
});

test("what hasn't left yet can't be deleted, and waits for the next connection", async () => {
  const sender = await connect(ada);
  await writeAMegabyte(sender);
  const first = await open(bob);
  first.lag();
  await first.settle();
  await sender.ask("chatConfig", toBob("31"));
  // Names all 31 while only the first page or so has left. What the phone can't have seen yet has
  // to survive this.
  for (const id of [...CREATEDS, "31"]) await first.ask("DELETE_MULTIPLE_MESSAGES", deletion(id));
  expect(await heardBy(first, "chatConfig")).toEqual([]);
  first.close();

  const second = await open(bob);
  // Together both connections bring each message exactly once: what had left was really deleted,
  // and all the rest was kept in order.
  await eventually(() => [...createdsIn(first), ...createdsIn(second)]).toEqual([
    ...CREATEDS,
    "31",
  ]);
});

test("whoever falls behind as he is greeted is spared what comes meanwhile, and greeted once more", async () => {
  const sender = await connect(ada);
  await writeAMegabyte(sender);
  const receiver = await open(bob);
  const readOn = receiver.lag();
  const album = { type: "multiImages", content: "x".repeat(90_000) };
  // Fifty albums, "101" to "150", of 90,000 characters each: 4,500,000 on top of the megabyte.
  const albums = Array.from({ length: 50 }, (_, index) => String(101 + index));
  for (const created of albums) await sender.ask("chatConfig", toBob(created, album));
  readOn();
  // The last album comes on a page, not live, which shows that the backlog was read from the inbox
  // once more.
  await eventually(() => createdsIn(receiver).at(-1)).toBe(albums.at(-1));
  await sender.ask("chatConfig", toBob("201"));
  expect(await heardBy(receiver, "chatConfig")).toMatchObject([{ message: { created: "201" } }]);
  // Compared as sets, since a second greeting may repeat what the phone has had but not deleted.
  expect(new Set(createdsIn(receiver))).toEqual(new Set([...CREATEDS, ...albums]));
});

test("whoever floods him meanwhile silences nobody else, and is put off to the next greeting", async () => {
  const friend = await connect(ada);
  const { socket: flooder, toBobFromEve } = await openEve();
  await writeAMegabyte(flooder, toBobFromEve);
  const receiver = await open(bob);
  const readOn = receiver.lag();
  await eventually(() => createdsIn(receiver).length).toBeGreaterThan(0);
  // One goes out before Eve's albums and one after them, so a line silenced halfway would lose the
  // second.
  const [before, after] = [toBob(nextTime()), toBob(nextTime())];
  await friend.ask("chatConfig", before);
  const album = { type: "multiImages", content: "x".repeat(90_000) };
  const albums = Array.from({ length: 50 }, (_, index) => String(101 + index));
  for (const created of albums) await flooder.ask("chatConfig", toBobFromEve(created, album));
  await friend.ask("chatConfig", after);
  readOn();
  const readAll = receiver.lag();
  const liveIds = () => liveIdsOn(receiver);
  await eventually(liveIds).toEqual([before.id, after.id]);
  expect(createdsIn(receiver).length).toBeLessThan(CREATEDS.length);
  // Deleted now, so that the next greeting has no reason to bring them again.
  for (const { id } of [before, after]) {
    await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion(id));
  }
  readAll();
  await eventually(() => createdsIn(receiver).at(-1)).toBe(albums.at(-1));
  expect(liveIds()).toEqual([before.id, after.id]);
  expect(new Set(createdsIn(receiver))).toEqual(new Set([...CREATEDS, ...albums]));
});

test("what is written just before he is greeted once more comes once", async () => {
  const friend = await connect(ada);
  const { socket: flooder, toBobFromEve } = await openEve();
  await writeAMegabyte(flooder, toBobFromEve);
  const receiver = await open(bob);
  const readOn = receiver.lag();
  await eventually(() => createdsIn(receiver).length).toBeGreaterThan(0);
  const album = { type: "multiImages", content: "x".repeat(90_000) };
  // Enough to make a second greeting necessary, as in the test before.
  for (let at = 101; at <= 150; at += 1) {
    await flooder.ask("chatConfig", toBobFromEve(String(at), album));
  }
  const { inbox } = server.store;
  const waiting = inbox.waitingFor({ account: bob.number, udid: bob.udid });
  // Empties the inbox behind the server's back, so that the second greeting finds nothing but the
  // word written below.
  for (const { position } of waiting) inbox.removeAt(position);
  readOn();
  const readAll = receiver.lag();
  await receiver.greeted();
  const word = toBob(nextTime());
  await friend.ask("chatConfig", word);
  readAll();
  await eventually(() => createdsIn(receiver).at(-1)).toBe(word.id);
  // The word came on a page of the second greeting, so it mustn't come live as well.
  expect(await heardBy(receiver, "chatConfig")).toEqual([]);
});
