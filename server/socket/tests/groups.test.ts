/*
 * Runs the server's groups from end to end, over real sockets and requests, with people who can
 * open what is sealed for them. Before each test a new server starts, with Ada and Bob signed up,
 * Ada's phone connected and an id for a group that nobody has founded yet. The helpers read these
 * shared variables at the moment of the call, so a test that sets another groupId points them at
 * another group. What somebody hears while connected is read from his socket, and what waits for
 * him by signing his device in again.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { takeFaults } from "@testing/faults";
import { startTestServer, type TestServer } from "@testing/network/server";
import { formWith, refused } from "@testing/raw/rawApi";
import {
  batchOf,
  groupMessage,
  type KeyedPerson,
  nextTime,
  signUpWithKeys,
} from "@testing/raw/rawGroups";
import { addDevice, type Credentials, openRawSocket, type RawSocket } from "@testing/raw/rawSocket";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { recordFrom } from "@/wire/json";
import { groupBatchItemShape, groupEventShape } from "@/wire/socket/groups";
import { wantsToHearOf } from "../../push/wishes";
import { awaitedFiles } from "../../store/fileClaims";
import { DAY, MINUTE } from "../../time";

/**
 * Says that a request was accepted, not that it reached anybody: invitations that are dropped and
 * repeats that are swallowed get the same answer. Tests therefore also look at what others hear.
 */
const SAVED = { status: "ok", type: "msg_saved" };

let server: TestServer;
let sockets: RawSocket[];
let ada: KeyedPerson;
let bob: KeyedPerson;
let groupId: string;
/** Ada's phone. */
let phone: RawSocket;

/**
 * The socket is noted before the greeting is awaited, so it gets closed afterwards even if the
 * greeting fails. Once greeted, it has been handed the first batch of what waits, which waitingFor
 * reads straight away.
 */
async function connect(device: Credentials, handshake?: object): Promise<RawSocket> {
  const socket = await openRawSocket(server, device, handshake);
  sockets.push(socket);
  await socket.greeted();
  return socket;
}

const config = (socket: RawSocket, type: string, fields: object = {}) =>
  socket.ask("GROUP_CONFIG", { type, groupId, ...fields });

/**
 * Insists that the server has taken the message, and returns it because its created time serves as
 * its id when it is acknowledged, erased or repeated.
 */
async function write(socket: RawSocket, content: string, fields = {}) {
  const message = groupMessage("text", { content, ...fields });
  expect(await config(socket, "CREATE_MESSAGE", { message })).toEqual(SAVED);
  return message;
}

/**
 * Speaks from Ada's phone whatever the test is about, so she has to be an admin of the current
 * group. The people are invited together, in one request.
 */
const invite = (...people: Credentials[]) =>
  config(phone, "REQUEST_ADD_USER_V4", {
    userNumbers: people.map(({ number }) => number),
    message: groupMessage("REQUEST_ADD_USER"),
  });

/**
 * Returns everything heard since the socket was opened, not just what is new, which is why tests
 * take the last event or compare counts. Parsing with the shape from the wire makes a malformed
 * event fail here.
 */
async function heardBy(socket: RawSocket) {
  await socket.settle();
  return socket.payloadsOf("GROUP_CONFIG").map((event) => groupEventShape.parse(event));
}

/** What waits for the device, as it would be handed over now. */
async function waitingFor(device: Credentials) {
  // Nothing is acknowledged, so what is read goes on waiting and the same device can be looked at
  // several times in a test.
  const socket = await connect(device);
  socket.close();
  return batchOf(socket).map((item) => groupBatchItemShape.parse(item));
}

const contentsFor = async (device: Credentials) =>
  (await waitingFor(device)).map(({ content }) => content);

/**
 * A post is named by its time, its group and its author together, because two members may have
 * written with the same time.
 */
const acknowledge = (socket: RawSocket, items: { created: string; user: string }[]) =>
  socket.ask("GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID", {
    messages: items.map(({ created, user }) => ({
      messageId: created,
      chatId: groupId,
      sender: user,
    })),
  });

/**
 * Read from the store and not from what a client is shown. The store's order is kept, and several
 * tests compare it too.
 */
const joinedIn = (id = groupId) =>
  server.store.groups
    .membersOf(id)
    .filter(({ standing }) => standing === "joined")
    .map(({ account }) => account);

/**
 * The list is part of the first INIT that a device gets, so this signs it in anew to see the list
 * as it is now.
 */
async function groupsListedFor(device: Credentials) {
  const socket = await connect(device);
  return recordFrom(recordFrom(socket.payloadsOf("INIT")[0]).data).groups;
}

beforeEach(async () => {
  server = await startTestServer();
  sockets = [];
  [ada, bob] = await Promise.all([signUpWithKeys(server, "Ada"), signUpWithKeys(server, "Bob")]);
  // Ada has Bob among her contacts, but Bob doesn't have her. The first lets her invite him, and
  // the second makes her a stranger to him, which the test of repeated invitations needs.
  server.store.contacts.befriend(ada.number, bob.number, "Bob");
  phone = await connect(ada);
  groupId = nextTime();
});

// Runs after failed tests as well. The variable is read here, so a test that has stopped the first
// server and started another leaves the new one to be stopped.
afterEach(async () => {
  for (const socket of sockets) socket.close();
  await server.stop();
});

describe("a group of two", () => {
  // The group's private key as Ada opened it when she founded the group. Tests compare with it
  // what others manage to open.
  let key: string;

  beforeEach(async () => {
    const creation = { groupName: "Friends" };
    const reply = recordFrom(await config(phone, "CREATE_GROUPV4", creation));
    key = await ada.keyIn(reply.data);
    // As if the answer to the first request had been lost.
    const again = recordFrom(await config(phone, "CREATE_GROUPV4", creation));
    // A repeated founding by the founder has to give the same key. A new one would part her from
    // those who got the first, and a refusal would leave her without any.
    expect(await ada.keyIn(again.data)).toBe(key);
    // Ada names herself as well. She is in already, and the invitation mustn't turn her from a
    // member into somebody invited.
    await invite(bob, ada);
  });

  // Two steps in this order: the first makes him a member, and the second tells the others in a
  // message, which only members may write.
  const accept = async (socket: RawSocket, { number }: Credentials) => {
    expect(await config(socket, "ADD_USERV2")).toEqual(SAVED);
    const message = groupMessage("ADD_USER", { content: JSON.stringify([number]) });
    await config(socket, "CREATE_MESSAGE", { message });
  };

  test("whoever says over and over that he has joined is heard a few times, and briefly", async () => {
    const bobs = await connect(bob);
    await accept(bobs, bob);
    // With the announcement in accept there are 13, of which Ada hears 10. Each of these twelve is
    // still answered as saved, so the sender can't tell that some were dropped.
    for (let count = 0; count < 12; count++) {
      const message = groupMessage("ADD_USER", { metaData: "x".repeat(2000) });
      expect(await config(bobs, "CREATE_MESSAGE", { message })).toEqual(SAVED);
    }
    const heard = await heardBy(phone);
    expect(heard).toHaveLength(10);
    // Ten events with 2000 characters of metaData each would come to more than 20,000, so staying
    // under 10,000 shows that this part isn't passed on.
    expect(JSON.stringify(heard).length).toBeLessThan(10_000);
  });

  test("invitation, writing, absence, two new keys and leaving", async () => {
    const [invitation] = await waitingFor(bob);
    expect(await bob.keyIn(invitation?.content)).toBe(key);
    let bobs = await connect(bob);
    await accept(bobs, bob);
    expect(joinedIn()).toEqual([ada.number, bob.number]);
    expect(await heardBy(phone)).toMatchObject([
      { message: { type: "ADD_USER", user: bob.number } },
    ]);

    await write(phone, "live");
    expect(await heardBy(bobs)).toMatchObject([{ from: ada.number, message: { content: "live" } }]);
    bobs.close();
    await write(phone, "missed");
    await bob.changeKeys();
    await bob.changeKeys();
    bobs = await connect(bob);
    const batch = batchOf(bobs).map((item) => groupBatchItemShape.parse(item));
    // Nothing was acknowledged, so all three are handed over again, even the text that the earlier
    // socket had heard live.
    expect(batch.map(({ type }) => type)).toEqual(["REQUEST_ADD_USER", "text", "text"]);
    expect(batch[0]?.remainingDeliveredTo).toEqual([bob.number]);
    // The invitation was sealed before Bob changed his keys twice, and still opens with his
    // newest. It has been sealed anew for them, or he could never get into the group's messages.
    expect(await bob.keyIn(batch[0]?.content)).toBe(key);
    await bobs.ask("ALL_GROUPS_KEY_CHANGEDV3");
    const [change] = await heardBy(bobs);
    expect(change).toMatchObject({ type: "KEY_CHANGED", message: { user: bob.number } });
    expect(await bob.keyIn(change)).toBe(key);

    // The news of his own key waits for him like a post, under his own number as its author. The
    // condition narrows the union, as other events needn't have a time at this place.
    const own = { created: change?.type === "KEY_CHANGED" ? change.created : "", user: bob.number };
    await acknowledge(bobs, [...batch, own]);
    expect(await waitingFor(bob)).toEqual([]);
    // The first event on Ada's phone was that Bob has joined, and the second is this report. One
    // report covers both texts, and the invitation that was acknowledged along with them isn't in
    // it.
    const [, report] = await heardBy(phone);
    const created = [batch[1]?.created, batch[2]?.created];
    expect(report).toMatchObject({
      type: "DELIVERY",
      content: { created, userNumber: bob.number },
    });

    // A REMOVE_USER whose content is the sender's own number means that he leaves.
    const message = groupMessage("REMOVE_USER", { content: bob.number });
    await config(bobs, "CREATE_MESSAGE", { message });
    await write(phone, "behind his back");
    expect(await waitingFor(bob)).toEqual([]);
    // Still just the news of the key: neither his own leaving nor what Ada wrote afterwards has
    // reached this socket.
    expect(await heardBy(bobs)).toHaveLength(1);
    expect(await groupsListedFor(bob)).toMatchObject([
      { groupParticipants: JSON.stringify([ada.number]), leftUsers: JSON.stringify([bob.number]) },
    ]);
  });

  test("whoever dates his acceptance back becomes no admin before those who were there", async () => {
    const cleo = await signUpWithKeys(server, "Cleo");
    server.store.contacts.befriend(ada.number, cleo.number, "Cleo");
    await invite(cleo);
    await accept(await connect(cleo), cleo);
    // Bob was invited before Cleo was, so this date lies before her joining. If the server
    // believed it, he would count as the older member and get Ada's right when she goes.
    const acceptedAt = server.store.groups.member(groupId, bob.number)?.invitedAt;
    expect(await config(await connect(bob), "ADD_USERV2", { acceptedAt })).toEqual(SAVED);
    await phone.ask("REMOVE_USER_FROM_GROUP_USER", { groupId });
    const admins = server.store.groups.membersOf(groupId).filter(({ isAdmin }) => isAdmin);
    expect(admins.map(({ account }) => account)).toEqual([cleo.number]);
  });

  test("an invitation into a group that has ended since keeps nobody out", async () => {
    // A server that was killed just then has left it there.
    server.store.groups.close(groupId);
    const batch = await waitingFor(bob);
    // There is no key to hand over any more, so the content is empty. The item itself has to come
    // nevertheless and be open to acknowledgement, or it would come back at each sign-in.
    expect(batch).toMatchObject([{ type: "REQUEST_ADD_USER", content: "" }]);
    await acknowledge(await connect(bob), batch);
    expect(await waitingFor(bob)).toEqual([]);
  });

  describe("once both are in", () => {
    let bobs: RawSocket;
    // Afterwards nothing waits for Bob, his socket has heard no group event, and Ada's phone has
    // heard exactly one, that he has joined. The counts in the tests below start from there.
    beforeEach(async () => {
      bobs = await connect(bob);
      await accept(bobs, bob);
      await acknowledge(bobs, batchOf(bobs) as never);
    });

    test("each device has its own copy, a repeat adds none, and a resend reaches whom it names", async () => {
      // Both devices are added before the message is written, so that each is due a copy of it.
      const [tablet, adasTablet] = [
        addDevice(server.store, bob.number, "linked"),
        addDevice(server.store, ada.number, "linked"),
      ];
      const message = await write(phone, "once");
      // The same message arrives twice more, under both types. Each time it is answered as saved,
      // and Bob still hears it once.
      for (const type of ["CREATE_MESSAGE", "RESEND_MESSAGE"]) {
        expect(await config(phone, type, { message })).toEqual(SAVED);
      }
      expect(await heardBy(bobs)).toHaveLength(1);
      // Acknowledging removes the copy of this one device. The tablet of the same account keeps
      // its own.
      await acknowledge(bobs, [{ ...message, user: ada.number }]);
      expect(await contentsFor(bob)).toEqual([]);
      expect(await contentsFor(tablet)).toEqual(["once"]);
      expect(await contentsFor(adasTablet)).toContain("once");

      // Bob has acknowledged this very id already. Naming him makes the server deliver it again,
      // with the new content, which is how a device gets what it couldn't open the first time.
      const to = [bob.number];
      await config(phone, "SEND_TO_SPECIFIC_USERS", {
        to,
        message: { ...message, content: "again" },
      });
      expect(await contentsFor(bob)).toEqual(["again"]);
    });

    test.each([
      ["who has opened it", "viewOnceOpened", "CREATE_MESSAGE"],
      ["who can't read it", "waitingForDelivery", "SEND_TO_SPECIFIC_USERS"],
    ])(
      "the author of a message hears %s, unless that one has blocked her",
      async (_, type, road) => {
        const tell = () => {
          const message = groupMessage(type, { content: "1" });
          return config(bobs, road, { message, to: [ada.number] });
        };
        // He tells her the same before and after blocking her. Exactly one of the two arrives, so
        // the block is what stops the second.
        await tell();
        server.store.contacts.block(bob.number, ada.number);
        await tell();
        const heard = (await heardBy(phone)).map(
          (event) => "message" in event && event.message.type,
        );
        expect(heard.filter((each) => each === type)).toHaveLength(1);
      },
    );

    test("whoever may write no more gives what he wrote no new words either", async () => {
      const cleo = await signUpWithKeys(server, "Cleo");
      const old = await write(bobs, "old");
      await acknowledge(phone, [{ ...old, user: bob.number }]);
      // Cleo joins after the old post was written and has no copy of it. Anything of Bob's that
      // came to her now would be new words from someone who may no longer write.
      server.store.groups.setMember(groupId, cleo.number, { standing: "joined" });
      const cleos = await connect(cleo);
      await config(phone, "CONFIG_CHANGE", { subType: "WHO_CAN_POST", whoCanPost: "ADMIN_ONLY" });
      const message = { ...old, content: "new" };
      const to = [ada.number, cleo.number];
      const edit = groupMessage("editMessage", { content: "sealed" });
      // Four ways round the rule: an old id with new content, an edit sent to named people, an
      // edit sent to everybody, and a resend. The answers aren't checked; what counts is that Cleo
      // gets nothing.
      const attempts: [string, object][] = [
        ["SEND_TO_SPECIFIC_USERS", { to, message }],
        ["SEND_TO_SPECIFIC_USERS", { to, message: edit }],
        ["CREATE_MESSAGE", { message: edit }],
        ["RESEND_MESSAGE", { message }],
      ];
      for (const [type, fields] of attempts) await config(bobs, type, fields);
      // The change of who can post reaches Cleo too, but it has no message in it, so the filter
      // leaves it out.
      expect((await heardBy(cleos)).filter((event) => "message" in event)).toEqual([]);
      expect(await contentsFor(cleo)).toEqual([]);
      expect(await config(bobs, "CREATE_MESSAGE", { message: groupMessage("reaction") })).toEqual(
        SAVED,
      );
    });

    test("a device names posts by their time alone, hundreds at once, and all are looked for together", async () => {
      const [one, two, three] = [
        await write(phone, "one"),
        await write(phone, "two"),
        await write(phone, "three"),
      ];
      // The first names no author, the second the right one and the third a wrong one. The first
      // two are removed, while the third stays because Bob hasn't written a post with that time.
      const messages = [
        { messageId: one.created },
        { messageId: two.created, sender: ada.number },
        { messageId: three.created, sender: bob.number },
      ];
      // Counts how often the store reads the copies. One read for the whole request is expected,
      // as one for each message would be slow with hundreds of them.
      const reads = vi.spyOn(server.store.db, "all");
      await bobs.ask("GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID", { messages });
      const ofAllThatWaits = reads.mock.calls.filter(([, sql]) => /FROM groupCopies/.test(sql));
      reads.mockRestore();
      expect(ofAllThatWaits).toHaveLength(1);
      expect(await contentsFor(bob)).toEqual(["three"]);
    });

    test("once everybody has a post, hardly anything of it is left on the disk", async () => {
      // Two fields of 40,000 characters each, which is far above the 500 that the query allows for
      // a post once its last copy is gone. What remains may be enough to recognise a repeat, but
      // not the bulk.
      const long = "9".repeat(40_000);
      const sent = { type: "voice", bubbleMessageAddedTime: long, fileUrl: long };
      await acknowledge(bobs, [{ ...(await write(phone, "sealed", sent)), user: ada.number }]);
      const large = "SELECT 1 FROM groupPosts WHERE length(concat(addedTime, file, body)) > 500";
      expect(server.store.db.has(large)).toBe(false);
    });

    test("what an admin or its author erases isn't delivered any more, late or not", async () => {
      bobs.close();
      const [first, second] = [await write(phone, "first"), await write(phone, "second")];
      // Made before anything is erased, so its time lies before both erasures although it is sent
      // after them.
      const late = groupMessage("text", { content: "late" });
      const erase = async (messageId: unknown) => {
        const type = "GROUP_DELETE_FOR_EVERY_ONE";
        await config(phone, type, { messageId, message: groupMessage(type) });
      };
      await erase([first.created]);
      // The erased post is sent again to Bob by name. It has to stay away, or resending would undo
      // the erasure.
      await config(phone, "SEND_TO_SPECIFIC_USERS", { to: [bob.number], message: first });
      expect(await contentsFor(bob)).toEqual(["second", JSON.stringify([first.created])]);
      await erase("GROUP_DELETE_FOR_EVERY_ONE");
      const answer = await config(phone, "CREATE_MESSAGE", { message: late });
      // The erasure of all messages covers whatever was written up to its time, and this one was.
      // The message "new", written afterwards, gets through.
      expect(answer).toMatchObject(refused("expired"));
      await write(phone, "new");
      const waiting = await waitingFor(bob);
      expect(waiting.map(({ type }) => type)).toEqual([
        "GROUP_DELETE_FOR_EVERY_ONE",
        "GROUP_DELETE_FOR_EVERY_ONE",
        "text",
      ]);
      expect(waiting[1]).toMatchObject({ isByAdmin: true });
      // The erasure says how far it reaches, so that a device can drop what it has up to then and
      // keep what comes later.
      expect(waiting[1]?.upTo).toBeGreaterThan(Number(second.created));
    });

    test("whoever erases all that he has written leaves his reactions to what others wrote", async () => {
      const { created } = await write(bobs, "his");
      bobs.close();
      await write(phone, "hers");
      // The reaction refers to Bob's post through the time in its metaData. It belongs to his post
      // and not to Ada's own words, and so it outlives the erasure of everything she has written.
      await write(phone, "heart", { type: "reaction", metaData: { created } });
      const type = "GROUP_DELETE_PARTICIPANT_MESSAGES";
      const message = groupMessage(type);
      await config(phone, "GROUP_DELETE_FOR_EVERY_ONE", { messageId: type, message });
      expect(await contentsFor(bob)).toEqual(["heart", JSON.stringify(type)]);
    });

    test("what its author repeats in silence, and erases at once, reaches nobody", async () => {
      bobs.close();
      const again = groupMessage("text", { content: "again" });
      const type = "GROUP_DELETE_FOR_EVERY_ONE";
      // Both are sent without waiting for an answer in between, so the erasure comes while the
      // message may still be in the making. Bob is handed the erasure alone.
      await Promise.all([
        config(phone, "CREATE_MESSAGE", { message: again, isPendingMessage: true }),
        config(phone, type, { messageId: [again.created], message: groupMessage(type) }),
      ]);
      expect(await contentsFor(bob)).toEqual([JSON.stringify([again.created])]);
    });

    test("a member who erases an id that another's message has too keeps nobody from resending it", async () => {
      const { created, ...message } = await write(phone, "hers");
      // Bob's message takes the same time as Ada's, so the two differ by their authors alone.
      await write(bobs, "his", { created });
      const type = "GROUP_DELETE_FOR_EVERY_ONE";
      // Bob is no admin and names Ada as the author. The request is accepted, but it may reach
      // only what he wrote himself, as her resending below shows.
      const erasure = groupMessage(type, { author: ada.number });
      expect(await config(bobs, type, { messageId: [created], message: erasure })).toEqual(SAVED);
      const again = { ...message, created, content: "hers again" };
      await config(phone, "SEND_TO_SPECIFIC_USERS", { to: [bob.number], message: again });
      expect(await contentsFor(bob)).toEqual(["hers again"]);
    });

    test("a phone that signs in over and over waits for each erasure once", async () => {
      const type = "GROUP_DELETE_PARTICIPANT_MESSAGES";
      await config(bobs, "GROUP_DELETE_FOR_EVERY_ONE", {
        messageId: type,
        message: groupMessage(type),
      });
      // Empties what waits for Ada, so that anything her phone is handed from here on comes from
      // signing in as new.
      await acknowledge(phone, await waitingFor(ada));
      // A phone that signs in as new is told again what was erased, as it may still hold those
      // messages. The first round isn't acknowledged, and the second mustn't add another copy
      // beside it.
      for (const time of ["first", "second"]) {
        const fresh = await connect(ada, { isNewUserLoggedIn: true });
        expect(batchOf(fresh), time).toMatchObject([{ type, user: bob.number }]);
      }
    });

    test("a phone from before its owner was out of the group hears what was erased meanwhile, and before", async () => {
      const slip = await write(phone, "a slip");
      const type = "GROUP_DELETE_FOR_EVERY_ONE";
      const erase = (messageId: unknown) =>
        config(phone, type, { messageId, message: groupMessage(type) });
      // The first of three erasures of everything: this one while Bob is in the group, and one
      // more during each of his two absences.
      await erase(type);
      const leftAt = Date.now();
      for (const time of ["once", "twice"]) {
        const message = groupMessage("REMOVE_USER", { content: bob.number });
        expect(await config(bobs, "CREATE_MESSAGE", { message }), time).toEqual(SAVED);
        // While he is out, three kinds are erased: a single message, all that Ada wrote, and
        // everything.
        for (const messageId of [[slip.created], "GROUP_DELETE_PARTICIPANT_MESSAGES", type]) {
          await erase(messageId);
        }
        await invite(bob);
        await accept(bobs, bob);
      }
      // A phone that holds messages from before he left, now signing in as new.
      const earlier = addDevice(server.store, bob.number, "linked");
      const told = batchOf(await connect(earlier, { isNewUserLoggedIn: true }));
      const emptied = told.filter(({ content }) => content === `"${type}"`);
      // Of the three erasures of everything, one is handed over, and it reaches no further than
      // the moment before he first left. The other kinds are in the list as well.
      expect(emptied).toMatchObject([{ upTo: expect.any(Number) }]);
      expect(Number(emptied[0]?.upTo)).toBeLessThanOrEqual(leftAt);
      // Compared as sets, so neither the order nor a repeat matters here.
      expect(new Set(told.map(({ content }) => content))).toEqual(
        new Set([
          JSON.stringify([slip.created]),
          '"GROUP_DELETE_PARTICIPANT_MESSAGES"',
          `"${type}"`,
        ]),
      );
    });

    test("an earlier phone of somebody who has left hears what was erased until then", async () => {
      const [slip, song] = [await write(phone, "a slip"), await write(phone, "a song")];
      const type = "GROUP_DELETE_FOR_EVERY_ONE";
      const erase = (messageId: unknown) =>
        config(phone, type, { messageId, message: groupMessage(type) });
      // All three kinds are erased while Bob is still a member, so his phone has to hear of each.
      await erase([slip.created]);
      await erase("GROUP_DELETE_PARTICIPANT_MESSAGES");
      await erase(type);
      const message = groupMessage("REMOVE_USER", { content: bob.number });
      await config(bobs, "CREATE_MESSAGE", { message });
      const leftAt = Date.now();
      // What is erased in the same millisecond counts as before.
      while (Date.now() === leftAt);
      // The same three kinds once more, now that he has left. The song is the telltale: its id is
      // erased only here and mustn't be in what his phone is told.
      for (const erased of [[song.created], "GROUP_DELETE_PARTICIPANT_MESSAGES", type]) {
        await erase(erased);
      }
      const earlier = addDevice(server.store, bob.number, "linked");
      const told = batchOf(await connect(earlier, { isNewUserLoggedIn: true }));
      // An erasure without a limit passes this check, because Number(undefined) is NaN and
      // compares as false. The exact list below covers those.
      expect(told.filter(({ upTo }) => Number(upTo) > leftAt)).toEqual([]);
      expect(told.map(({ content }) => content)).toEqual([
        JSON.stringify([slip.created]),
        '"GROUP_DELETE_FOR_EVERY_ONE"',
        '"GROUP_DELETE_PARTICIPANT_MESSAGES"',
      ]);
    });

    test("an erasure dated ahead swallows nothing that is written after it", async () => {
      const type = "GROUP_DELETE_FOR_EVERY_ONE";
      const at = (ms: number) => ({ created: String(ms), time: String(ms) });
      // The erasure claims to be nine seconds ahead, and Bob's message three. Taken at its word,
      // the erasure would cover the message; it may count only up to the time at which it was
      // really received.
      const message = groupMessage(type, at(Date.now() + 9000));
      await config(phone, type, { messageId: type, message });
      await write(bobs, "soon after", at(Date.now() + 3000));
      expect((await heardBy(phone)).at(-1)).toMatchObject({ message: { content: "soon after" } });
    });

    test("only admins post when the group says so, and everybody still reacts", async () => {
      await config(phone, "CONFIG_CHANGE", { subType: "WHO_CAN_POST", whoCanPost: "ADMIN_ONLY" });
      const say = (type: string) =>
        config(bobs, "CREATE_MESSAGE", { message: groupMessage(type, { content: "sealed" }) });
      // The refusal has a reason of its own, so a client can tell it from a message that was lost.
      expect(await say("text")).toMatchObject({ data: { statusCode: "not_allowed" } });
      expect(await say("reaction")).toEqual(SAVED);
      await write(phone, "by an admin");
    });

    test("a new phone is handed what the old one hadn't read, and has as long to fetch its file", async () => {
      const { db, devices, files } = server.store;
      bobs.close();
      const address = await ada.read("POST aws/uploadfilesv2", formWith("sealed file"));
      // A message names its file by the last part of the address alone.
      const sent = { type: "image", fileUrl: address.split("/").at(-1) };
      const { created } = await write(phone, "for whichever phone", sent);
      const next = addDevice(server.store, bob.number, "linked");
      // The new phone takes over what waits for the old one, including a message that was written
      // before it was added.
      devices.makePrimary({ account: bob.number, udid: next.udid });
      expect(await contentsFor(next)).toEqual(["for whichever phone"]);

      // Bob's old phone has heard that it is replaced.
      devices.remove({ account: bob.number, udid: bob.udid });
      // Makes the file twenty days old. That is within the thirty passed to the clean-up, so it
      // has to be there still, although the phone for which it was first kept is gone.
      db.run("UPDATE files SET createdAt = createdAt - ?", 20 * DAY);
      await files.removeExpired(30 * DAY);
      expect((await fetch(address)).status).toBe(200);
      const fetched = { messageId: created, sender: ada.number, chatId: groupId };
      await (await connect(next)).ask("REMOVE_USER_FROM_PENDING_DOWNLOADS", fetched);
      // The new phone was the last that needed the file. It is deleted some time after the answer,
      // hence the polling.
      await expect.poll(async () => (await fetch(address)).status).toBe(404);
    });

    test("the end of a group is all that it leaves", async () => {
      bobs.close();
      const groupImage = await ada.read("POST aws/groupprofile", formWith("GIF89a and then some"));
      await config(phone, "CONFIG_CHANGE", { subType: "GROUP_IMAGE", groupImage });
      await write(phone, "too late");
      const cleo = await signUpWithKeys(server, "Cleo");
      // Somebody who merely asks to join has a place in the group as well, so the clean-up at the
      // end has to reach her too.
      server.store.groups.setMember(groupId, cleo.number, { request: "pending" });
      const message = groupMessage("DELETE_GROUP");
      // A phone that missed the first answer asks again. By then the group has ended, and the
      // repeat is still answered as saved.
      for (const time of ["first", "repeat"]) {
        expect(await config(phone, "DELETE_GROUP", { message }), time).toEqual(SAVED);
      }
      // The new picture and the message also waited for Bob. The end of the group replaces both,
      // and is all that he is handed.
      expect(await waitingFor(bob)).toMatchObject([{ type: "DELETE_GROUP", user: ada.number }]);
      expect(await groupsListedFor(bob)).toEqual([]);
      await expect.poll(async () => (await fetch(groupImage)).status).toBe(404);
      // The id stays taken, so a new group can't be confused with the ended one on phones that
      // haven't heard of the end.
      const creation = await config(phone, "CREATE_GROUPV4", { groupName: "Again" });
      expect(creation).toMatchObject({ data: { statusCode: "group_exists" } });

      // An earlier phone of theirs has a month to hear of it.
      const { groups } = server.store;
      const named = () => groups.membersOf(groupId).map(({ account }) => account);
      groups.forgetOld();
      expect(named()).toEqual([ada.number, bob.number, cleo.number]);
      // Registered before the clock is changed, so the real one comes back even if the test fails.
      // Only Date is replaced; timers go on running, as the sockets need them.
      onTestFinished(() => void vi.useRealTimers());
      vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 31 * DAY });
      groups.forgetOld();
      expect(named()).toEqual([]);
    });

    test("whoever had left a group before it was closed keeps its messages, on every phone", async () => {
      const { groups } = server.store;
      const message = groupMessage("DELETE_GROUP");
      expect(await config(phone, "DELETE_GROUP", { message })).toEqual(SAVED);
      // Of thousands, some are forgotten later.
      groups.setMember(groupId, bob.number, { standing: "left", forgottenAt: 0 });
      const back = await connect(bob, { isNewUserLoggedIn: true });
      expect(JSON.stringify(back.payloadsOf("UPDATE_USER_SETTING"))).not.toContain(groupId);
    });

    test("erasing for oneself reaches the own other devices and nobody else", async () => {
      const tablet = addDevice(server.store, ada.number, "linked");
      const type = "GROUP_DELETE_FOR_ME";
      // The id belongs to no message in the group. It is passed on to Ada's other device as it
      // stands.
      await config(phone, type, { messageId: ["1"], message: groupMessage(type) });
      expect(await waitingFor(tablet)).toMatchObject([{ type, content: '["1"]' }]);
      expect(await heardBy(bobs)).toEqual([]);
      expect(await waitingFor(bob)).toEqual([]);
    });

    test("what a member settles for himself reaches his other devices only", async () => {
      const tablet = addDevice(server.store, bob.number, "linked");
      await bobs.ask("convoConfig", { type: "mute", chatId: groupId, muteFor: 60 });
      const seen = { type: "messageSeen", conversationId: groupId, lastCreated: "1" };
      // Two marks are set, and just the newer is left waiting for the tablet, as it includes what
      // the older says.
      for (const lastCreated of ["1", "2"]) await bobs.ask("chatConfig", { ...seen, lastCreated });
      // The tablet's own mark, from before it was away, mustn't remove the one that waits for it.
      await (await connect(tablet)).ask("chatConfig", seen);
      expect(await waitingFor(tablet)).toMatchObject([{ type: "messageSeen", content: "2" }]);
      expect(await groupsListedFor(tablet)).toMatchObject([{ mutedDuration: 60 }]);
      expect(await groupsListedFor(ada)).toMatchObject([{ mutedDuration: null }]);
      // The one event is that Bob has joined. Neither his muting nor his reading is any business
      // of Ada's.
      expect(await heardBy(phone)).toHaveLength(1);
    });

    test("who deletes a group that he has muted hears of the next invitation to it", async () => {
      await bobs.ask("convoConfig", { type: "mute", chatId: groupId, muteFor: 0 });
      await bobs.ask("REMOVE_USER_FROM_GROUP_USER", { groupId });
      await invite(bob);
      // The muting has to go when he deletes the group. If it stayed, the new invitation would
      // wait unheard.
      expect(wantsToHearOf(server.store, bob.number)(groupId)).toBe(true);
    });

    test("of several read marks, the newest waits for a device that is away, and reaches as far as any", async () => {
      const tablet = addDevice(server.store, bob.number, "linked");
      const seen = { type: "messageSeen", conversationId: groupId };
      // The marks come as 1 and 3, then a text, and then 2. A single mark is left: it stands
      // behind the text, since the last one was set after it, and says 3, since a lower one
      // doesn't take back what was read.
      for (const lastCreated of ["1", "3"]) await bobs.ask("chatConfig", { ...seen, lastCreated });
      await write(phone, "written since");
      await bobs.ask("chatConfig", { ...seen, lastCreated: "2" });
      const waiting = (await waitingFor(tablet)).map(({ type, content }) => [type, content]);
      expect(waiting).toEqual([
        ["text", "written since"],
        ["messageSeen", "3"],
      ]);
    });

    test("what he has read or written on one device is no news to his others", async () => {
      const tablet = {
        account: bob.number,
        udid: addDevice(server.store, bob.number, "linked").udid,
      };
      // Counts what the tablet would announce. Of two posts the one that Bob wrote himself doesn't
      // count, so the amount is 1.
      const news = () => server.store.news.waitingFor(tablet, ["text"]);
      const { created: lastCreated } = await write(phone, "read");
      await write(bobs, "his own");
      expect(news()).toMatchObject([{ chatId: groupId, amount: 1 }]);
      // Read on the phone, and the tablet has nothing to announce any more. The message written
      // next counts again, from 1.
      await bobs.ask("chatConfig", { type: "messageSeen", conversationId: groupId, lastCreated });
      expect(news()).toEqual([]);
      const { created } = await write(phone, "unread");
      expect(news()).toMatchObject([{ chatId: groupId, amount: 1 }]);
      const isRead = (id: string) => server.store.news.isRead(tablet, groupId, ada.number, id);
      // The mark reaches exactly up to the post it names: that one is read, and the later one
      // isn't.
      expect([lastCreated, created].map(isRead)).toEqual([true, false]);
    });

    test("a file stays until each device has it, and its author learns of it", async () => {
      const address = await ada.read("POST aws/uploadfilesv2", formWith("sealed file"));
      const fileUrl = address.split("/").at(-1);
      const message = groupMessage("image", { content: "sealed", fileUrl });
      await config(phone, "CREATE_MESSAGE", { message });
      // He has the message but not its file yet. Therefore no report goes to the author, and the
      // file stays.
      await acknowledge(bobs, [{ ...message, user: ada.number }]);
      // Ada's phone hears only that he has joined.
      expect(await heardBy(phone)).toHaveLength(1);
      expect((await fetch(address)).status).toBe(200);

      const fetched = { messageId: message.created, sender: ada.number, chatId: groupId };
      await bobs.ask("REMOVE_USER_FROM_PENDING_DOWNLOADS", fetched);
      // The report to the author comes with the fetching of the file and not with the
      // acknowledgement before it.
      expect((await heardBy(phone)).at(-1)).toMatchObject({
        type: "DELIVERY",
        content: { created: [message.created] },
      });
      await expect.poll(async () => (await fetch(address)).status).toBe(404);
    });

    test("whoever takes a message back that names another's photo leaves the photo", async () => {
      const address = await ada.read("POST aws/uploadfilesv2", formWith("sealed file"));
      const fileUrl = address.split("/").at(-1) ?? "";
      // Lists who is still to fetch the file. Exactly one claim is expected both before Bob's
      // message names the same file and after he has erased it.
      const awaited = () => awaitedFiles(server.store.db, [fileUrl]);
      await write(phone, "sealed", { type: "image", fileUrl });
      expect(awaited()).toHaveLength(1);
      const { created } = await write(bobs, "sealed", { type: "image", fileUrl });
      const type = "GROUP_DELETE_FOR_EVERY_ONE";
      await config(bobs, type, { messageId: [created], message: groupMessage(type) });
      expect(awaited()).toHaveLength(1);
    });

    test.each<[string, () => void]>([
      ["hides that", () => server.store.accounts.update(bob.number, { hideDS: false })],
      ["has blocked him", () => server.store.contacts.block(bob.number, ada.number)],
    ])("no author learns that his words have reached whoever %s", async (_, arrange) => {
      arrange();
      const { udid } = addDevice(server.store, ada.number, "linked");
      // A second device of Ada's with a token of its own. It takes over her keys and number, and
      // signs in as her.
      const tablet = {
        ...ada,
        udid,
        token: server.store.tokens.issue({ kind: "user", account: ada.number, udid }),
      };
      // An author could learn of a delivery in two ways: from a DELIVERY event, or from her own
      // copy, whose list of those still waiting gets shorter. The list has to go on naming Bob
      // after he has the message.
      const awaited = async () => (await waitingFor(tablet)).at(-1)?.remainingDeliveredTo;
      const message = await write(phone, "hello");
      const before = await awaited();
      expect(before).toContain(bob.number);
      await acknowledge(bobs, [{ ...message, user: ada.number }]);
      expect(await contentsFor(bob)).toEqual([]);
      expect((await heardBy(phone)).map(({ type }) => type)).not.toContain("DELIVERY");
      expect(await awaited()).toEqual(before);
    });

    test("the group's picture is its admins' to take away, whoever uploaded it", async () => {
      const groupImage = await ada.read("POST aws/groupprofile", formWith("GIF89a and then some"));
      await config(phone, "CONFIG_CHANGE", { subType: "GROUP_IMAGE", groupImage });
      expect(await heardBy(bobs)).toMatchObject([{ subType: "GROUP_IMAGE", groupImage }]);
      // The request names the group as well as the picture, and it is Bob's place in that group
      // that decides. He is refused as a member and allowed as soon as he is an admin.
      const remove = () => bob.ask("POST aws/removegp", { value: groupImage, key: groupId });
      expect(await remove()).toMatchObject({ status: "error" });
      server.store.groups.setMember(groupId, bob.number, { isAdmin: true });
      expect(await remove()).toMatchObject({ status: "ok" });
      // Fetched without polling: the picture has to be gone by the time the request is answered.
      expect((await fetch(groupImage)).status).toBe(404);
    });

    test("nobody takes a group's picture away by showing it in a group of his own", async () => {
      const groupImage = await bob.read("POST aws/groupprofile", formWith("GIF89a and then some"));
      // Bob uploads the picture and shows it in two groups of his own. Afterwards groupId is that
      // of the second, so the next step takes his right away in that one alone.
      for (const groupName of ["Bob's own", "Family"]) {
        groupId = nextTime();
        await config(bobs, "CREATE_GROUPV4", { groupName });
        await config(bobs, "CONFIG_CHANGE", { subType: "GROUP_IMAGE", groupImage });
      }
      server.store.groups.setMember(groupId, bob.number, { isAdmin: false });
      // He uploaded the picture and is still an admin of the first group, and neither is enough
      // while a group shows it in which he is no admin.
      const reply = await bob.ask("POST aws/removegp", { value: groupImage });
      expect(reply).toMatchObject(refused("not_allowed"));
      expect((await fetch(groupImage)).status).toBe(200);
    });

    test("the group keeps its picture until it takes the next, whose sender may fail between", async () => {
      // The upload names the picture that it is to follow. That alone mustn't delete the former:
      // if the sender fails before the group is told, the group would be left without any.
      const upload = (former = "") =>
        ada.read(`POST aws/groupprofile?url=${former}`, formWith("GIF89a and then some"));
      const show = (groupImage: string) =>
        config(phone, "CONFIG_CHANGE", { subType: "GROUP_IMAGE", groupImage });
      const first = await upload();
      await show(first);
      const second = await upload(first);
      expect((await fetch(first)).status).toBe(200);
      await show(second);
      // The former goes only now that the group shows the next one.
      await expect.poll(async () => (await fetch(first)).status).toBe(404);
      expect((await fetch(second)).status).toBe(200);
    });

    test("whoever has left isn't sent to fetch a picture that the group has replaced since", async () => {
      const show = async () => {
        const groupImage = await ada.read("POST aws/groupprofile", formWith("GIF89a and so on"));
        await config(phone, "CONFIG_CHANGE", { subType: "GROUP_IMAGE", groupImage });
        return groupImage;
      };
      const first = await show();
      const message = groupMessage("REMOVE_USER", { content: bob.number });
      await config(bobs, "CREATE_MESSAGE", { message });
      // What he is shown is the group as it was when he left, with the picture of that time, as
      // long as that exists.
      expect(await groupsListedFor(bob)).toMatchObject([{ groupImage: first }]);
      await show();
      await expect.poll(async () => (await fetch(first)).status).toBe(404);
      // The rest of his view may stay, but it mustn't name an address at which there is nothing
      // any more.
      expect(await groupsListedFor(bob)).toEqual([
        expect.not.objectContaining({ groupImage: first }),
      ]);
    });

    test("a picture stays while one of two groups shows it, and one that none ever showed goes in days", async () => {
      const upload = () => ada.read("POST aws/groupprofile", formWith("GIF89a and then some"));
      const [shared, forgotten] = [await upload(), await upload()];
      const statuses = () =>
        Promise.all([shared, forgotten].map(async (address) => (await fetch(address)).status));
      const show = (groupImage: string) =>
        config(phone, "CONFIG_CHANGE", { subType: "GROUP_IMAGE", groupImage });
      const first = groupId;
      await show(shared);
      groupId = nextTime();
      await config(phone, "CREATE_GROUPV4", { groupName: "Family" });
      await show(shared);
      // Ends the second group while the first still shows the same picture. One use is left, so
      // the file has to survive.
      await config(phone, "DELETE_GROUP", { message: groupMessage("DELETE_GROUP") });
      await server.store.files.removeExpired(30 * DAY);
      expect(await statuses()).toEqual([200, 200]);

      // Just the date moves, by four days. That is less than the thirty passed to the clean-up,
      // yet enough for the picture that no group ever showed.
      vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 4 * DAY });
      await server.store.files.removeExpired(30 * DAY);
      vi.useRealTimers();
      expect(await statuses()).toEqual([200, 404]);

      groupId = first;
      // An empty address takes the picture away from the first group, and with its last use the
      // file goes too.
      await show("");
      await expect.poll(statuses).toEqual([404, 404]);
    });

    test("the last admin's right passes on when his account closes, and what he wrote goes", async () => {
      await write(phone, "farewell");
      const { groups } = server.store;
      const { number } = await signUpWithKeys(server, "Cleo");
      // Cleo counts as the longest member by far. Bob still gets the right, because he has been
      // asked to be an admin, even though he hasn't answered.
      groups.setMember(groupId, number, { standing: "joined", joinedAt: 1 });
      // He hasn't answered yet.
      groups.setMember(groupId, bob.number, { isInvitedAdmin: true });
      // The minute before the next attempt is skipped below. Fake time goes on by itself
      // meanwhile, so that whatever else waits for a timer doesn't hang.
      vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true });
      // Fails the first attempt at taking her out of her groups, once. The account is closed
      // nevertheless, and the rest has to be made up for later.
      vi.spyOn(groups, "idsOf").mockImplementationOnce(() => {
        throw new Error("The disk fails for a moment");
      });
      await ada.ask("POST users/deactive", { CurrentPassword: ada.password });
      // Taking the fault here accounts for it and shows that the failure did happen. Ada is still
      // in the group at this point.
      await expect.poll(takeFaults).toHaveLength(1);
      expect(joinedIn()).toContain(ada.number);
      vi.advanceTimersByTime(MINUTE);
      await expect.poll(() => joinedIn()).toEqual([bob.number, number]);
      const admins = groups.membersOf(groupId).filter(({ isAdmin }) => isAdmin);
      expect(admins.map(({ account }) => account)).toEqual([bob.number]);
      // Her message is gone from what waits for Bob. In its place he gets the erasure of all that
      // she wrote, and after it that she has left.
      expect((await waitingFor(bob)).map(({ type }) => type)).toEqual([
        "GROUP_DELETE_PARTICIPANT_MESSAGES",
        "REMOVE_USER",
      ]);
    });

    test("an only admin's right passes to nobody who has been away for months, if somebody is there", async () => {
      const { devices, groups } = server.store;
      const cleo = await signUpWithKeys(server, "Cleo");
      groups.setMember(groupId, cleo.number, {
        standing: "joined",
        joinedAt: 1,
        isInvitedAdmin: true,
      });
      // By age and by being asked Cleo would come first, but she hasn't been seen for 90 days, so
      // Bob gets the right.
      devices.setLastSeen({ account: cleo.number, udid: cleo.udid }, Date.now() - 90 * DAY);
      const admins = () =>
        groups.membersOf(groupId).flatMap(({ account, isAdmin }) => (isAdmin ? account : []));
      await phone.ask("REMOVE_USER_FROM_GROUP_USER", { groupId });
      expect(admins()).toEqual([bob.number]);
      // With Bob gone as well, Cleo is the only one left. Somebody absent is better than no admin,
      // so the right passes to her after all.
      await bobs.ask("REMOVE_USER_FROM_GROUP_USER", { groupId });
      expect(admins()).toEqual([cleo.number]);
    });

    test("whoever deletes the group has it off all his phones at once", async () => {
      // Of his two further devices one is connected and hears the news live, while the other is
      // away and is judged by what waits for it.
      const tablet = await connect(addDevice(server.store, bob.number, "linked"));
      const away = addDevice(server.store, bob.number, "linked");
      await write(phone, "for nobody");
      await bobs.ask("REMOVE_USER_FROM_GROUP_USER", { groupId });
      const told = (await heardBy(tablet)).map(({ type }) => type);
      expect(told).toEqual(["CREATE_MESSAGE", "CREATE_MESSAGE", "DELETE_GROUP"]);
      // The post that waited for his devices has to go with the group. Otherwise it would bring
      // the group back on a phone that has just dropped it.
      for (const device of [away, bob])
        expect(await contentsFor(device)).not.toContain("for nobody");
      // It may not have had the answer.
      expect((await heardBy(bobs)).map(({ type }) => type)).toContain("DELETE_GROUP");
      // For Ada the group goes on, so the word to drop it mustn't reach her.
      expect((await heardBy(phone)).map(({ type }) => type)).not.toContain("DELETE_GROUP");
    });

    test("the reversed PIN takes its owner out of all groups, with what he wrote", async () => {
      await write(phone, "secret");
      await phone.ask("GROUP_REVERSE_PIN_TRGIGGERED", { message: groupMessage("DELETE_GROUP") });
      // What Ada wrote no longer waits; Bob is handed the erasure and then her leaving, the same
      // two as when an account closes.
      expect((await waitingFor(bob)).map(({ type }) => type)).toEqual([
        "GROUP_DELETE_PARTICIPANT_MESSAGES",
        "REMOVE_USER",
      ]);
      expect(await groupsListedFor(ada)).toEqual([]);
    });

    test("one that comes late spares what he has written since", async () => {
      const typedAt = Date.now();
      // The message bears the moment at which the PIN was typed, though it is sent later. The
      // pause makes sure that the post in between has a later time than that.
      const message = { ...groupMessage("DELETE_GROUP"), time: String(typedAt) };
      await delay(5);
      await write(phone, "since");
      await phone.ask("GROUP_REVERSE_PIN_TRGIGGERED", { message });
      const waiting = await waitingFor(bob);
      expect(waiting.map(({ type }) => type)).toEqual([
        expect.anything(),
        "GROUP_DELETE_PARTICIPANT_MESSAGES",
        "REMOVE_USER",
      ]);
    });
  });

  test("the private key lies sealed, and in no answer", async () => {
    const folder = server.dataFolder;
    // Takes every file whose name begins like the database's, as SQLite may keep recent changes in
    // a file beside it. Read as latin1, each byte becomes one character, so a text can be searched
    // for in binary data.
    const files = (await readdir(folder)).filter((name) => name.startsWith("yarvo.db"));
    const stored = await Promise.all(files.map((name) => readFile(join(folder, name), "latin1")));
    // Finding the group's id shows that the search works on these files, without which not finding
    // the key would mean little.
    expect(stored.join("")).toContain(groupId);
    expect(stored.join("")).not.toContain(key);
    expect(JSON.stringify(phone.heard)).not.toContain(key);
    // The sealed key has to open after a restart too, so what unseals it can't live in memory
    // alone.
    await server.restart();
    const reply = await (await connect(bob)).ask("GROUP_KEY_CHANGE_BY_ID", { groupId });
    expect(await bob.keyIn(recordFrom(reply).data)).toBe(key);
  });
});

test("no group passes for the service", async () => {
  const create = (groupName: string) => config(phone, "CREATE_GROUPV4", { groupName });
  // One is written in letters that merely look alike, and the other is broken up by dots and has a
  // word after it. A plain comparison would let both through.
  for (const name of ["ʏᴀʀᴠᴏ", "Y.a.r.v.o support"]) {
    expect(await create(name)).toMatchObject({ status: "error" });
  }
  // The service's name runs through these letters too, across the space between the words. A check
  // that simply dropped spaces would mistake this person's name for it.
  await create("Harry Arvola");
  const rename = { subType: "GROUP_NAME", groupName: "Yarvo" };
  expect(await config(phone, "CONFIG_CHANGE", rename)).toMatchObject({ status: "error" });
});

describe("by link", () => {
  // More than a question: after it the server knows that this person has opened the link, and only
  // then does it take a request to join.
  const check = async (socket: RawSocket, inviteLink: unknown) =>
    recordFrom(await socket.ask("CHECK_GROUP_INVITE_LINK", { inviteLink }));

  // Founds the group from Ada's phone and returns its link. The fields can make it public, in
  // which case visitors enter without being granted it.
  async function open(fields = {}) {
    await config(phone, "CREATE_GROUPV4", { groupName: "Open", ...fields });
    return recordFrom(await phone.ask("getGrouplink", { groupId })).data;
  }

  test("a request waits for an admin, who grants or refuses it", async () => {
    const cleo = await signUpWithKeys(server, "Cleo");
    const [bobs, cleos] = [await connect(bob), await connect(cleo)];
    const link = await open();
    for (const socket of [bobs, cleos]) {
      // The same request fails before the link has been opened and succeeds afterwards. Knowing
      // the group's id alone isn't enough.
      expect(await socket.ask("REQUEST_TO_JOIN", { groupId })).toMatchObject({ status: "error" });
      expect(await check(socket, link)).toMatchObject({ status: "ok", data: { groupId } });
      expect(await socket.ask("REQUEST_TO_JOIN", { groupId })).toEqual({ status: "ok" });
    }
    const pendingRequests = JSON.stringify([bob.number, cleo.number]);
    expect((await heardBy(phone)).at(-1)).toMatchObject({ groupInfo: { pendingRequests } });

    const message = groupMessage("ON_ACCEPT_INVITE");
    await phone.ask("ON_ACCEPT_INVITE", {
      type: "ON_ACCEPT_INVITE",
      groupId,
      userNumbers: [bob.number],
      message,
    });
    // From an admin who names others this event is a refusal. From the person who asked, as in a
    // later test, it takes the request back.
    await phone.ask("CANCEL_PENDING_INVITE", { groupId, userNumbers: [cleo.number] });
    const [grant] = await heardBy(bobs);
    expect(grant?.type).toBe("ON_ACCEPT_INVITE");
    // The grant brings the group's key, sealed for Bob, so he can read from then on.
    expect(await bob.keyIn(grant)).not.toBe("");
    expect(await heardBy(cleos)).toMatchObject([{ type: "CANCEL_PENDING_INVITE" }]);
    expect(joinedIn()).toEqual([ada.number, bob.number]);
    expect(await check(cleos, link)).toMatchObject({ status: "error" });

    const newLink = recordFrom(await phone.ask("getGrouplink", { groupId })).data;
    // Asking for a link after the refusal gives one that lets Cleo in again, while the former
    // stays shut to her. Without a valid link her request is answered as expired.
    expect(await check(cleos, link)).toMatchObject({ status: "error" });
    const expired = { data: { statusCode: "expired" } };
    expect(await cleos.ask("REQUEST_TO_JOIN", { groupId })).toMatchObject(expired);
    expect(await check(cleos, newLink)).toMatchObject({ status: "ok" });
  });

  test("whoever is let in while another admin refuses many isn't told that he is alone", async () => {
    const cleo = await signUpWithKeys(server, "Cleo");
    const [bobs, cleos] = [await connect(bob), await connect(cleo)];
    await open();
    const { accounts, groups } = server.store;
    groups.setMember(groupId, bob.number, { standing: "joined", joinedAt: 1, isAdmin: true });
    const others = Array.from({ length: 10 }, (_, index) => String(300_000_000 + index));
    for (const other of others) accounts.create(other, "key", { userName: "Dan" });
    // Cleo stands last of eleven, so her turn comes after ten others have been refused, which
    // leaves time for the other admin.
    const userNumbers = [...others, cleo.number];
    for (const number of userNumbers) groups.setMember(groupId, number, { request: "pending" });

    const type = "ON_ACCEPT_INVITE";
    const grant = { type, groupId, userNumbers: [cleo.number], message: groupMessage(type) };
    // The real method is kept before it is replaced, since the replacement has to call it.
    const { setMember } = groups;
    let granted: Promise<unknown> | undefined;
    // The first refusal sets off Bob's grant on the other socket, once, because ??= keeps the
    // first promise. After that each change holds up the server for 30 milliseconds, about a third
    // of a second for eleven people, so the grant arrives while the refusals are under way.
    vi.spyOn(groups, "setMember").mockImplementation((...change) => {
      granted ??= bobs.ask(type, grant);
      // Takes as long as hundreds would.
      const until = performance.now() + 30;
      while (performance.now() < until);
      setMember(...change);
    });
    await phone.ask("CANCEL_PENDING_INVITE", { groupId, userNumbers });
    await granted;
    expect(joinedIn()).toContain(cleo.number);
    // Cleo hears one thing, that she is in. A refusal sent from the list as it was at the start
    // would come as a second event and contradict it.
    expect(await heardBy(cleos)).toMatchObject([{ type }]);
  });

  test.each<[string, (socket: RawSocket) => Promise<unknown>]>([
    ["deletes it again", (socket) => socket.ask("REMOVE_USER_FROM_GROUP_USER", { groupId })],
    [
      "enters his reverse PIN",
      (socket) =>
        socket.ask("GROUP_REVERSE_PIN_TRGIGGERED", { message: groupMessage("DELETE_GROUP") }),
    ],
    ["closes his account", () => bob.ask("POST users/deactive", { CurrentPassword: bob.password })],
    [
      "closes it as the server stops",
      async () => {
        // Closes the account in the store alone, so his places in groups aren't cleared yet. A
        // grant at that moment is refused, and the restarted server has to finish what the stopped
        // one left.
        server.store.closeAccount(bob.number);
        const type = "ON_ACCEPT_INVITE";
        const grant = { userNumbers: [bob.number], message: groupMessage(type) };
        expect(await config(phone, type, grant)).toMatchObject(refused("not_possible"));
        await server.restart();
      },
    ],
  ])(
    "whoever has deleted a group, asks to come back and %s asks no more",
    async (_, changeHisMind) => {
      const bobs = await connect(bob);
      await check(bobs, await open());
      // He deletes the group and then asks to join it, so his place holds both at once: a group
      // that he doesn't want to see and a request that is open.
      for (const event of ["REMOVE_USER_FROM_GROUP_USER", "REQUEST_TO_JOIN"]) {
        expect(await bobs.ask(event, { groupId })).toEqual({ status: "ok" });
      }
      await changeHisMind(bobs);
      // The store is looked up at each call, because one of the cases restarts the server.
      const requests = () => server.store.groups.member(groupId, bob.number)?.request;
      await expect.poll(requests).toBe("none");
    },
  );

  test("whoever has only its link sees a name, a picture and a size, and of the lists himself", async () => {
    const [cleo, dan] = [await signUpWithKeys(server, "Cleo"), await signUpWithKeys(server, "Dan")];
    server.store.contacts.befriend(ada.number, dan.number, "Dan");
    const link = await open({ groupDescription: "We meet at the old mill" });
    await invite(bob, dan);
    await config(await connect(bob), "ADD_USERV2");
    const cleos = await connect(cleo);
    // Two members are Ada and Bob; Dan is invited and doesn't count. The description is withheld
    // though the group has one, and the list of requests is empty though its form stays.
    const seen = { groupName: "Open", memberCount: 2, groupDescription: "", pendingRequests: "[]" };
    const answer = (await check(cleos, link)).data;
    expect(answer).toMatchObject(seen);
    await cleos.ask("REQUEST_TO_JOIN", { groupId });
    // Once she has asked, she finds herself in the list, and nobody else.
    const asked = { ...seen, pendingRequests: JSON.stringify([cleo.number]) };
    const described = await cleos.ask("GET_GROUP_DETAIL_BY_ID", { groupId });
    expect(described).toMatchObject({ response: asked });
    const listed = await groupsListedFor(cleo);
    expect(listed).toMatchObject([asked]);
    await cleos.ask("CANCEL_PENDING_INVITE", { groupId });
    // Gathers the four ways in which she is told of the group: opening the link, asking for
    // details, the list at sign-in and live events. None of them may contain the number of a
    // member or of somebody invited.
    const told = JSON.stringify([answer, described, listed, await heardBy(cleos)]);
    for (const { number } of [ada, bob, dan]) expect(told).not.toContain(number);
  });

  test("whoever is put out sees the group as it was then, though he once came by its link", async () => {
    const link = await open({ isPublicGroup: true });
    const bobs = await connect(bob);
    await check(bobs, link);
    await bobs.ask("addUserDirectToPublicGroup", { groupId });
    // Bob leaves by himself here, through the message that names his own number.
    await config(bobs, "CREATE_MESSAGE", {
      message: groupMessage("REMOVE_USER", { content: bob.number }),
    });
    await config(phone, "CONFIG_CHANGE", { subType: "GROUP_NAME", groupName: "Without him" });
    const cleo = await signUpWithKeys(server, "Cleo");
    server.store.contacts.befriend(ada.number, cleo.number, "Cleo");
    await invite(cleo);
    // The view from the moment of his leaving: the former name, and Ada as the only member. The
    // new name and Cleo's invitation came later.
    const view = { groupName: "Open", groupParticipants: JSON.stringify([ada.number]) };
    const described = () => bobs.ask("GET_GROUP_DETAIL_BY_ID", { groupId });
    expect(await described()).toMatchObject({ response: view });
    await bobs.ask("REMOVE_USER_FROM_GROUP_USER", { groupId });
    // Deleting the group ends his view of it, and mustn't open the current one through the link he
    // once used.
    expect(JSON.stringify(await described())).not.toContain(cleo.number);
  });

  test("whoever is put out of a public group, or refused, isn't let back in by the same link", async () => {
    const cleo = await signUpWithKeys(server, "Cleo");
    const [bobs, cleos] = [await connect(bob), await connect(cleo)];
    const link = await open({ isPublicGroup: true });
    await check(bobs, link);
    await bobs.ask("addUserDirectToPublicGroup", { groupId });
    const putOut = (content: string) =>
      config(phone, "CREATE_MESSAGE", { message: groupMessage("REMOVE_USER", { content }) });
    await putOut(bob.number);
    await check(cleos, link);
    await cleos.ask("REQUEST_TO_JOIN", { groupId });
    await phone.ask("CANCEL_PENDING_INVITE", { groupId, userNumbers: [cleo.number] });
    await config(phone, "CONFIG_CHANGE", { subType: "GROUP_NAME", groupName: "Without them" });

    // Hides the imported function of the same name for the rest of this test. Here it is a plain
    // pattern that fits any error.
    const refused = { status: "error" };
    // Tries every way in: the link itself, entering directly and asking to join.
    async function expectShutTo(socket: RawSocket): Promise<void> {
      expect(await check(socket, link)).toMatchObject(refused);
      for (const event of ["addUserDirectToPublicGroup", "REQUEST_TO_JOIN"]) {
        expect(await socket.ask(event, { groupId })).toMatchObject(refused);
      }
    }
    // Both are shut out, but they differ in what they see: Bob was a member and keeps the group
    // under its name of that time, while Cleo was never in and gets an error.
    for (const [person, socket, seen] of [
      [bob, bobs, { response: { groupName: "Open" } }],
      [cleo, cleos, refused],
    ] as const) {
      await expectShutTo(socket);
      expect(await socket.ask("GET_GROUP_DETAIL_BY_ID", { groupId })).toMatchObject(seen);
      await socket.ask("REMOVE_USER_FROM_GROUP_USER", { groupId });
      // Checked again after the group has been deleted on their side, since that mustn't wipe out
      // that they were put out or refused.
      await expectShutTo(socket);
      expect(await groupsListedFor(person)).toEqual([]);
    }
    // An admin's invitation lifts the ban at once, without a new link.
    await invite(bob);
    expect(await config(bobs, "ADD_USERV2")).toEqual(SAVED);
    expect(joinedIn()).toEqual([ada.number, bob.number]);

    await putOut(bob.number);
    // He is put out once more, and this time comes back through a link that was asked for
    // afterwards. The ban holds for the link of before.
    await check(bobs, recordFrom(await phone.ask("getGrouplink", { groupId })).data);
    expect(await bobs.ask("addUserDirectToPublicGroup", { groupId })).toEqual({ status: "ok" });
  });

  test.each([
    ["comes back by the link", ["leave", "return"], false],
    ["has left by then", ["leave"], false],
    ["has deleted the group by then", ["delete"], false],
    ["is asked back by an admin", ["leave", "ask", "return"], true],
    ["is put out by another admin, who forgives him", ["put out", "forgive", "return"], true],
  ] as const)(
    "whoever is put out of a public group by a phone without a line, and %s",
    async (_what, steps, mayStay) => {
      const bobs = await connect(bob);
      const link = await open({ isPublicGroup: true });
      const enter = async () => {
        await check(bobs, link);
        await bobs.ask("addUserDirectToPublicGroup", { groupId });
      };
      await enter();
      const removal = () => ({ message: groupMessage("REMOVE_USER", { content: bob.number }) });
      // Made while Bob is in for the first time, and sent only after all steps. Its time therefore
      // lies before everything that happens in them.
      const late = removal();
      const userNumbers = [bob.number];
      const does = {
        leave: () => config(bobs, "CREATE_MESSAGE", removal()),
        delete: () => bobs.ask("REMOVE_USER_FROM_GROUP_USER", { groupId }),
        return: enter,
        ask: () => invite(bob),
        "put out": () => config(phone, "CREATE_MESSAGE", removal()),
        forgive: () => phone.ask("REMOVE_USERS_FROM_REJECTED_LINKS", { groupId, userNumbers }),
      };
      // One after the other, because the order and the times of the steps decide the outcome.
      for (const step of steps) await does[step]();
      await config(phone, "CREATE_MESSAGE", late);
      await enter();
      // His own coming and going doesn't spare him, so the late removal still puts him out and
      // shuts the link to him. Where an admin has asked him back or forgiven him since, that later
      // decision stands and he may stay.
      expect(joinedIn().includes(bob.number)).toBe(mayStay);
    },
  );

  test("the founder who has come back as a member like any other can be put out", async () => {
    const link = await open({ isPublicGroup: true });
    const bobs = await connect(bob);
    await check(bobs, link);
    await bobs.ask("addUserDirectToPublicGroup", { groupId });
    const removal = { message: groupMessage("REMOVE_USER", { content: ada.number }) };
    // Ada puts herself out. She was the only admin, so her right passes to Bob, the one who is
    // left.
    await config(phone, "CREATE_MESSAGE", removal);
    await check(phone, link);
    await phone.ask("addUserDirectToPublicGroup", { groupId });
    expect(joinedIn()).toEqual([bob.number, ada.number]);
    const message = groupMessage("REMOVE_USER", { content: ada.number });
    // The creator can't be put out while she holds her first place. Having come back by the link,
    // she is a member like the rest, and Bob's removal takes effect.
    expect(await config(bobs, "CREATE_MESSAGE", { message })).toEqual(SAVED);
    expect(joinedIn()).toEqual([bob.number]);
  });

  test.each([
    ["addUserDirectToPublicGroup", "REMOVE_USER_FROM_GROUP_USER"],
    ["REQUEST_TO_JOIN", "CANCEL_PENDING_INVITE"],
  ])(
    "a group hears only some times a day of a visitor who comes and goes, by %s",
    async (event, leaving) => {
      const link = await open({ isPublicGroup: true });
      const bobs = await connect(bob);
      await check(bobs, link);
      // Ten rounds go through, and the eleventh attempt to come is refused, though each round
      // ended with leaving. Going away doesn't give an attempt back.
      for (let round = 0; round < 10; round++) {
        expect(await bobs.ask(event, { groupId })).toEqual({ status: "ok" });
        await bobs.ask(leaving, { groupId });
      }
      expect(await bobs.ask(event, { groupId })).toMatchObject(refused("too_many_requests"));
    },
  );

  test("a public group lets everybody in, until it is full", async () => {
    await server.stop();
    // The server from beforeEach is replaced by one whose groups hold two people, so Ada and Bob
    // fill it. The accounts went with the old one and have to be made again.
    server = await startTestServer({ limits: { groupMembers: 2 } });
    [ada, bob] = [await signUpWithKeys(server, "Ada"), await signUpWithKeys(server, "Bob")];
    phone = await connect(ada);
    const link = await open({ isPublicGroup: true });
    const bobs = await connect(bob);
    await check(bobs, link);
    expect(await bobs.ask("addUserDirectToPublicGroup", { groupId })).toEqual({ status: "ok" });
    expect(joinedIn()).toEqual([ada.number, bob.number]);
    const cleos = await connect(await signUpWithKeys(server, "Cleo"));
    // A full group still gives its name along with the error, so the visitor can be told which
    // group has no room.
    expect(await check(cleos, link)).toMatchObject({
      statusCode: "group_full",
      data: { groupName: "Open" },
    });
  });
});

test("nobody is invited who doesn't take it, or whom the admin has nothing to do with", async () => {
  const [cleo, dan] = [await signUpWithKeys(server, "Cleo"), await signUpWithKeys(server, "Dan")];
  const { contacts, accounts, groups } = server.store;
  contacts.befriend(ada.number, cleo.number, "Cleo");
  // Cleo takes invitations from friends only, and Ada isn't among hers; that Ada has Cleo as a
  // contact doesn't help. Dan has set nothing, but Ada has no tie to him. Bob passes both checks.
  accounts.update(cleo.number, { allowGroupsInvitation: "FRIENDS" });
  await config(phone, "CREATE_GROUPV4", { groupName: "Friends" });
  // The answer is the same as if all three had been invited, so it doesn't give away who was left
  // out.
  expect(await invite(bob, cleo, dan)).toEqual(SAVED);
  const invited = groups.membersOf(groupId).filter(({ standing }) => standing === "invited");
  expect(invited.map(({ account }) => account)).toEqual([bob.number]);
  expect(await waitingFor(cleo)).toEqual([]);
  expect(await waitingFor(dan)).toEqual([]);
});

test("a stranger's invitations make nobody's phone ring all day, and a friend's all arrive", async () => {
  await config(phone, "CREATE_GROUPV4", { groupName: "Friends" });
  const bobs = await connect(bob);
  const inviteOften = async () => {
    // Of 15 invitations from a stranger 10 are heard. Each is answered as saved, and the rest are
    // dropped in silence.
    for (let round = 0; round < 15; round++) expect(await invite(bob)).toEqual(SAVED);
    return (await heardBy(bobs)).length;
  };
  const heard = await inviteOften();
  expect(heard).toBe(10);
  // The tie that counts is the one on Bob's side. Once he has Ada as a contact, all 15 of the next
  // round arrive, even though the stranger's allowance is used up.
  server.store.contacts.befriend(bob.number, ada.number, "Ada");
  expect(await inviteOften()).toBe(heard + 15);
});

test("a long absence arrives in pages, in the order of writing", async () => {
  await config(phone, "CREATE_GROUPV4", { groupName: "Busy" });
  server.store.groups.setMember(groupId, bob.number, { standing: "joined" });
  const contents = Array.from({ length: 1100 }, (_, at) => String(at));
  // Each message's deadline begins when it is sent, so a busy machine mustn't have them all at once.
  for (let at = 0; at < contents.length; at += 100) {
    // The messages of a hundred are created in the order of their contents and sent together, so
    // the server may handle them side by side. The order in which they are handed over has to be
    // that of their times.
    await Promise.all(contents.slice(at, at + 100).map((content) => write(phone, content)));
  }
  // Opened without connect, since the greeting needn't mean that every page has come. The test
  // waits for the full number instead.
  const socket = await openRawSocket(server, bob);
  sockets.push(socket);
  await expect.poll(() => batchOf(socket).length).toBe(contents.length);
  expect(batchOf(socket).map(({ content }) => content)).toEqual(contents);
  const pages = socket.payloadsOf("GET_ALL_GROUP_MESSAGES").map((page) => recordFrom(page).hasMore);
  expect(pages.length).toBeGreaterThan(2);
  // The first page that says that there is no more is also the last one. A device that stopped
  // listening at an earlier one would miss the rest.
  expect(pages.indexOf(false)).toBe(pages.length - 1);
});

describe("how many", () => {
  beforeEach(async () => {
    await server.stop();
    // Small numbers, so that a few requests reach each limit. The accounts belong to the server,
    // and so everybody signs up anew.
    server = await startTestServer({ limits: { groupsListed: 3, groupsUnanswered: 2, groups: 5 } });
    [ada, bob] = [await signUpWithKeys(server, "Ada"), await signUpWithKeys(server, "Bob")];
    server.store.contacts.befriend(ada.number, bob.number, "Bob");
    phone = await connect(ada);
  });

  // Takes the id as an argument instead of using groupId, as these tests need several groups, or
  // the same one from two people.
  const found = (socket: RawSocket, id: number) =>
    socket.ask("GROUP_CONFIG", { type: "CREATE_GROUPV4", groupId: String(id), groupName: "One" });
  const FIRST = 1_800_000_000_000;

  test("nobody has more groups than his list may show, and others fill only a part of it", async () => {
    const bobs = await connect(bob);
    // Ada founds three groups, as many as a list may show, and asks Bob into each. Her fourth is
    // refused as too many groups; it is still within the five attempts allowed, or the refusal
    // would name another reason.
    for (const id of [FIRST, FIRST + 1, FIRST + 2]) {
      expect(await found(phone, id)).toMatchObject({ status: "ok" });
      const message = groupMessage("REQUEST_ADD_USER");
      const invitation = { type: "REQUEST_ADD_USER_V4", userNumbers: [bob.number], message };
      await phone.ask("GROUP_CONFIG", { ...invitation, groupId: String(id) });
    }
    expect(await found(phone, FIRST + 3)).toMatchObject(refused("too_many_groups"));
    // Of three invitations Bob's list shows one. The others don't take up his room, so he can
    // still found a group of his own.
    expect(await groupsListedFor(bob)).toHaveLength(1);
    expect(await found(bobs, FIRST + 4)).toMatchObject({ status: "ok" });
  });

  test("nobody finds out by asking on and on when others have founded their groups", async () => {
    await found(phone, FIRST);
    const bobs = await connect(bob);
    // Failed attempts count as well: five are told that the group exists, and the sixth gets no
    // such answer. An id that is taken would otherwise tell, by trying one after the other, when
    // it was founded.
    for (let asked = 0; asked < 5; asked++) {
      expect(await found(bobs, FIRST)).toMatchObject(refused("group_exists"));
    }
    expect(await found(bobs, FIRST)).toMatchObject(refused("too_many_requests"));
  });
});
