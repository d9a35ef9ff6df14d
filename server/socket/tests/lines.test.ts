/*
 * Pins down how the server treats socket lines: what it reads from them, what it keeps for a line
 * that isn't reading, how many lines it lets in and how fast it serves them. Groups that call
 * withAdaAndBob use the shared server, some with tight limits; the tests outside them start a
 * server or hand plain piles of bytes to overfull. Raw packets, stopReading, spies and a moved
 * clock set size and timing, and the checks look both at what a phone hears and into server.store
 * in the same process. What counts by address depends on the lines still open at that moment, so
 * the order in which they open and close matters.
 */
import { once } from "node:events";
import { connect as connectTo } from "node:net";
import { setTimeout as delay, setImmediate as nextRound } from "node:timers/promises";
import { openLine } from "@testing/network/line";
import { startTestServer } from "@testing/network/server";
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
  toAda,
  toBob,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { signUpRaw } from "@testing/raw/rawApi";
import { nextTime } from "@testing/raw/rawGroups";
import {
  addDevice,
  type Credentials,
  openRawSocket,
  PATIENCE,
  type RawSocket,
  rawEnvelope,
} from "@testing/raw/rawSocket";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { listFrom, recordFrom } from "@/wire/json";
import { SOCKET_PATH } from "@/wire/socket/auth";
import { PING_EVERY_SECONDS } from "@/wire/socket/line";
import { overfull } from "../../http/unsent";
import { createLimiter } from "../../security/limiter";
import { MINUTE, SECOND } from "../../time";

/**
 * 200,000 characters, and the source of smaller texts too: slice(0, n) gives n characters, while
 * LARGE.slice(110_000) leaves the last 90,000.
 */
const LARGE = "x".repeat(200_000);

/**
 * Calls Bob in two steps: the answer to UPDATE_ACTIVE_CALL brings the id, and only with it can the
 * offer be sent. The length of the offer is adjustable so that a call can weigh as much as a long
 * message. The id is returned for tests that end the call.
 */
async function ring(caller: RawSocket, bytes = 1000) {
  const call = { receiver: bob.number, isAudioCall: true, pushId: nextTime() };
  const { id } = recordFrom(recordFrom(await caller.ask("UPDATE_ACTIVE_CALL", call)).data);
  await caller.ask("REQUEST", { id, to: bob.number, callerOffer: LARGE.slice(0, bytes) });
  return id;
}

describe("what is read", () => {
  withAdaAndBob();

  test.each(["websocket", "polling"])(
    "over %s, nothing large without a token",
    async (transport) => {
      // Comes back only once the server has sent a first event, so that what a test sends next
      // meets a line that has been dealt with and not one still shaking hands.
      const openAs = async (token: string) => {
        const socket = await openRawSocket(
          server,
          { ...ada, token },
          {},
          { transports: [transport] },
        );
        onTestFinished(socket.close);
        await eventually(() => socket.heard.length).toBeGreaterThan(0);
        return socket;
      };
      const stranger = await openAs("guess");
      stranger.tell("addLogs", LARGE);
      await eventually(() => stranger.socket.connected).toBe(false);
      // The same event of the same size is answered with the right token, so it is the missing
      // token and not the size that cut the stranger.
      expect(await (await openAs(ada.token)).ask("addLogs", LARGE)).toEqual(OK);
    },
  );

  test("however small its events are, a stranger has only a few", async () => {
    const stranger = await openRawSocket(server, { ...ada, token: "guess" });
    onTestFinished(stranger.close);
    // Written beneath the socket.io client as a raw packet: 2 stands for an event without an
    // acknowledgement, followed by its JSON. Each is only a few bytes, so no limit on size can be
    // what ends the line.
    for (let sent = 0; sent < 50; sent++) stranger.socket.io.engine.write('2["x"]');
    await eventually(() => stranger.socket.connected).toBe(false);
  });

  test("a phone that polls gets rid of thousands of events", async () => {
    const transports = ["polling"];
    const phone = await openRawSocket(server, ada, {}, { transports });
    onTestFinished(phone.close);
    await phone.settle();
    // The writes happen in one go, so the polling transport gathers those that wait into large
    // request bodies. Thousands of events can thus arrive at once from an honest phone, and the
    // line has to survive it.
    for (let sent = 0; sent < 2000; sent++) phone.socket.io.engine.write('2["x"]');
    expect(await phone.settle()).toEqual(OK);
  });

  test("a handshake can't be large either", async () => {
    await expect(open(ada, { padding: LARGE })).rejects.toThrow();
  });

  test("a line can't be moved to where it isn't watched", async () => {
    const opening = await fetch(`${server.url}${SOCKET_PATH}/?EIO=4&transport=polling`);
    // The first character of the answer is the engine.io packet type, and JSON follows it. An
    // empty list of upgrades tells the client to stay with polling instead of moving to a
    // websocket.
    expect(recordFrom((await opening.text()).slice(1)).upgrades).toEqual([]);
  });

  test("no line opens whose packets come escaped, and would all be decoded in one go", async () => {
    // The parameter j asks engine.io for JSONP polling, in which packets travel escaped in a form
    // field.
    const opening = await fetch(`${server.url}${SOCKET_PATH}/?EIO=4&transport=polling&j=0`);
    expect(opening.status).toBe(400);
  });

  test("of many who claim to poll, a few are answered in each round", async () => {
    const lines = Array.from({ length: 200 }, () => connectTo(server.port, "127.0.0.1"));
    onTestFinished(() => lines.forEach((line) => void line.destroy()));
    // Every connection stands before the first request is written, so that the requests arrive
    // close together and opening connections doesn't spread them out.
    await Promise.all(lines.map((line) => once(line, "connect")));
    await delay(300);
    const perRound: number[] = [];
    let answered = 0;
    for (const line of lines) {
      line.once("data", () => (answered += 1));
      line.write(`GET ${SOCKET_PATH}/?EIO=4&transport=polling&sid=x HTTP/1.1\r\nHost: a\r\n\r\n`);
    }
    // Counts the answers of each round of the event loop, which works because the server runs in
    // this process. If the total goes from 0 to 12 to 30, the rounds are noted as 12 and 18. It
    // ends once all 200 lines have been answered, and no round may have had 50.
    for (let before = 0; answered < lines.length; before = answered) {
      await nextRound();
      perRound.push(answered - before);
    }
    expect(Math.max(...perRound)).toBeLessThan(50);
  });

  test("a phone that polls may say that it hangs up", async () => {
    const url = `${server.url}${SOCKET_PATH}/?EIO=4&transport=polling`;
    const opening = (await (await fetch(url)).text()).slice(1);
    // Speaks the polling protocol by hand, one packet per request. In 40 the 4 is an engine.io
    // message and the 0 a socket.io connect, which carries the credentials; 41 is a socket.io
    // disconnect, and a bare 1 closes the engine.io session itself.
    const tell = (body: string) =>
      fetch(`${url}&sid=${recordFrom(opening).sid}`, { method: "POST", body });
    const { token, number: userNumber, udid: deviceUdid } = ada;
    await tell(`40${JSON.stringify({ token, userNumber, deviceUdid })}`);
    await eventually(() => server.store.devices.isConnected(ada.number)).toBe(true);
    await tell("41");
    await eventually(() => server.store.devices.isConnected(ada.number)).toBe(false);
    // The session outlives the disconnect of the socket within it, so closing it is still a valid
    // request and not one for an unknown sid.
    expect((await tell("1")).status).toBe(200);
  });

  // The frames are raw socket.io packets. 59- announces a binary event with nine attachments, none
  // of which follows; 31 acknowledges the event with id 1; a leading 2 is a plain event. The last
  // one is only about 200,000 characters long but holds 100,001 values, so it is the number of
  // values that counts there.
  test.each([
    ["attachments that are announced and never finished", '59-["chatConfig"]'],
    ["an empty message", ""],
    ["a large acknowledgement", `31["${LARGE}"]`],
    ["a frame of two megabytes", `2["chatConfig","${LARGE.repeat(10)}"]`],
    ["a hundred thousand values", `2["chatConfig",[0${",0".repeat(100_000)}]]`],
  ])("with a token too, the line is cut at %s", async (_, frame) => {
    const { socket } = await connect(ada);
    socket.io.engine.write(frame);
    await eventually(() => socket.connected).toBe(false);
  });

  // Unlike the frames above, these leave the line open: the sender gets an answer with an error.
  // Both forms of a list are tried, real arrays and strings with commas or JSON, since either can
  // hold thousands of entries.
  test.each([
    ["UPDATE_FRIENDS", { friends: Array(20_000).fill("1") }],
    ["UPDATE_FRIENDS", { friends: "1,".repeat(100_000) }],
    ["GET_REMEMBERED_MESSGES_COUNT", { userNumbers: "1,".repeat(20_000) }],
    ["DELETE_MULTIPLE_MESSAGES", JSON.stringify(Array(20_000).fill(0))],
  ])("%s isn't worked through when it is longer than any phone's", async (event, payload) => {
    expect(await (await connect(ada)).ask(event, payload)).toMatchObject({ status: "error" });
  });

  test("numbers that the sender has nothing to do with aren't looked up, so time tells nothing", async () => {
    const sender = await connect(ada);
    const lookUp = vi.spyOn(server.store.accounts, "findOpen");
    for (const [event, type] of [
      ["REVERSE_PIN_TRIGGERED", "reversePinTriggered"],
      ["USER_ACTION_CHANGED", "userPrivacy"],
    ] as const) {
      const payload = { friends: [bob.number], message: { type, created: "1" } };
      // The answer is OK although Bob is a stranger here, so neither the answer nor the time of a
      // lookup tells the sender whether the number exists.
      expect(await sender.ask(event, payload)).toEqual(OK);
    }
    expect(lookUp).not.toHaveBeenCalledWith(bob.number);
  });
});

describe("a line that takes nothing", () => {
  // High enough that the thousands of messages below aren't held back by the limits on rate; what
  // a test sees then comes from the line that isn't reading.
  const ENDLESS = 1_000_000;
  withAdaAndBob({
    limits: { events: ENDLESS, calls: ENDLESS, callsInARow: ENDLESS, callsUnanswered: ENDLESS },
  });
  // The stamps run from "1" to "5000" and are all different, so a test can tell by counting them
  // whether a message got lost.
  const TEXTS = Array.from({ length: 5000 }, (_, index) => String(index + 1));

  /** More than the server remembers for a line. */
  async function fallBehind(phone: RawSocket) {
    befriend();
    const sender = await connect(ada);
    // From here on the phone takes nothing in but can still send. The returned function makes it
    // read again, and the test decides when.
    const readOn = phone.stopReading();
    for (let at = 0; at < TEXTS.length; at += 100) {
      // Whoever is silent as well is dead.
      phone.tell("typing", { to: ada.number });
      const next = TEXTS.slice(at, at + 100);
      // Waiting for each hundred keeps the sender from having 5,000 questions open at once, and
      // gives the phone's typing a chance to be read in between.
      await Promise.all(next.map((created) => sender.ask("chatConfig", toBob(created))));
    }
    return { readOn, sender };
  }
  // A message may reach the phone live or in the list it is sent when it is greeted. Both count as
  // having arrived, and one may come both ways, so whoever counts has to remove duplicates.
  const createdsIn = (phone: RawSocket) => [
    ...phone.payloadsOf("chatConfig").map((it) => recordFrom(recordFrom(it).message).created),
    ...phone
      .payloadsOf("GET_USER_ALL_MESSAGES")
      .flatMap(listFrom)
      .map((it) => recordFrom(it).created),
  ];

  test("is given nothing live, and all of it once it takes something again", async () => {
    const phone = await connect(bob);
    const { readOn, sender } = await fallBehind(phone);
    readOn();
    const count = () => new Set(createdsIn(phone)).size;
    // It doesn't have to wait for the next ping.
    const soon = (PING_EVERY_SECONDS * SECOND) / 2;
    await expect.poll(count, { timeout: soon }).toBe(TEXTS.length);
    // Shows which way they came: fewer than 2,500 of the 5,000 came as live events, so the bulk
    // must have come in lists.
    expect(phone.payloadsOf("chatConfig").length).toBeLessThan(TEXTS.length / 2);
    await phone.settle();
    // One more message checks that live delivery has resumed after the catching up, on the same
    // connection.
    await sender.ask("chatConfig", toBob("9999"));
    expect(await heardBy(phone, "chatConfig")).toContainEqual(
      expect.objectContaining({ message: expect.objectContaining({ created: "9999" }) }),
    );
    expect(phone.socket.connected).toBe(true);
  });

  test("is greeted anew once it takes a little, whoever goes on sending", async () => {
    const line = await openLine(server.port);
    onTestFinished(line.close);
    // The phone connects through a line in between whose pace the test can set, instead of
    // straight to the server. That makes it possible to have a phone that takes something, but
    // little.
    const phone = await openRawSocket({ url: `http://127.0.0.1:${line.port}` }, bob);
    onTestFinished(phone.close);
    await phone.greeted();
    const { readOn, sender } = await fallBehind(phone);
    line.slowTo(100_000);

    let isOver = false;
    // Repeats one action until the test is over, with 200 ms between the end of one and the start
    // of the next, so a slow answer never leads to overlapping calls by the same sender.
    async function goOn(say: () => Promise<unknown>): Promise<void> {
      for (; !isOver; await delay(200)) await say();
    }
    const flood = [
      goOn(() => sender.ask("chatConfig", toBob(nextTime(), { content: "x".repeat(9000) }))),
    ];
    // Ten callers with offers of 30,000 characters join Ada's stream of 9,000-character texts, so
    // that new things keep coming faster than one would expect the slowed line to empty.
    for (let count = 0; count < 10; count++) {
      const visitor = await signUpRaw(server, "Mob");
      server.store.contacts.befriend(bob.number, visitor.number, "Mob");
      const caller = await connect(visitor);
      await ring(caller, 30_000);
      flood.push(goOn(() => ring(caller, 30_000)));
    }
    readOn();
    const eve = await signUpEve();
    const word = rawEnvelope(eve.number, bob.number, { created: nextTime() });
    expect(await (await connect(eve)).ask("chatConfig", word)).toMatchObject(OK);
    // Eve's single word has to get through while the flood goes on; isOver is set only afterwards.
    // If the server waited for a quiet moment to greet the phone, this would time out.
    await expect.poll(() => createdsIn(phone), { timeout: PATIENCE }).toContain(word.id);
    isOver = true;
    // Lets the senders finish their last round, so that none of them is still asking when the
    // server goes away.
    await Promise.all(flood);
  });

  test("is cut once it has taken nothing for five minutes, though its phone goes on talking", async () => {
    // The spy has to be in place before the restart, because the server sets its intervals while
    // starting and only calls made after that are recorded.
    const intervals = vi.spyOn(globalThis, "setInterval");
    await server.restart();
    // Takes the callbacks that run once a second out of the server's hands: their real intervals
    // are cleared, and the test calls them itself. Intervals of other lengths go on as before.
    const everySecond = intervals.mock.calls.flatMap(([look, ms], index) => {
      if (ms !== SECOND) return [];
      // Seconds pass here alone, however long a busy machine takes.
      clearInterval(intervals.mock.results[index]?.value);
      return look;
    });
    intervals.mockRestore();
    const phone = await connect(bob);
    await fallBehind(phone);
    const isHere = () => server.store.devices.isConnected(bob.number);
    const adas = { account: ada.number, udid: ada.udid };
    let seconds = 0;
    // Each turn stands for ten seconds: the phone says something, then the callbacks run ten
    // times. So the phone isn't silent, and only its failure to take anything can end the line.
    // The bound of 400 stops the loop if the line is never cut.
    for (; isHere() && seconds < 400; seconds += 10) {
      const created = nextTime();
      phone.tell("chatConfig", toAda(created));
      const isRead = () => server.store.inbox.has(adas, created, chatId);
      // The phone's words must have been read before time moves on, or it might count as silent.
      // They are found in Ada's inbox; the second condition ends the wait if the line has been cut
      // in the meantime.
      await eventually(() => isRead() || !isHere()).toBe(true);
      for (let tick = 0; tick < 10; tick++) for (const look of everySecond) look();
    }
    // Five minutes are 300 seconds. The margins allow for steps of ten and for the time at which
    // the server last saw the line take something.
    expect(seconds).toBeGreaterThan(250);
    expect(seconds).toBeLessThan(400);
  });
});

describe("behind a flood on a slow line", () => {
  withAdaAndBob();
  const GROUP = "1700000000000";
  const inGroup = (created: string, content = "sealed") => ({
    type: "CREATE_MESSAGE",
    groupId: GROUP,
    message: { type: "text", created, content },
  });
  // Collects the stamps in the order of arrival, whatever the kind of event. Events whose message
  // has no stamp drop out through the empty array.
  const createdsOn = (phone: RawSocket) =>
    phone.heard.flatMap(({ payload }) => recordFrom(recordFrom(payload).message).created ?? []);

  /** Bob's phone, which takes nothing for now, with most of what Eve sends still on the server. */
  async function flooded() {
    const eve = await signUpEve();
    const { groups } = server.store;
    befriend();
    const [phone, laptop] = [await connect(bob), await connect(link(bob))];
    const [friend, flooder] = [await connect(ada), await connect(eve)];
    await friend.ask("GROUP_CONFIG", { type: "CREATE_GROUPV4", groupId: GROUP, groupName: "Ours" });
    // Bob and Eve are put into the group straight through the store, without the invitations and
    // answers that would otherwise stand in the queue and among the events.
    for (const { number } of [bob, eve]) {
      groups.setMember(GROUP, number, { standing: "joined", joinedAt: 1 });
    }
    const readOn = phone.stopReading();
    // Four texts of 90,000 characters each, three to Bob himself and one to the group, make
    // 360,000 in all. The tests below find that "1" is already on its way by then and can't be
    // overtaken, while what follows can still be put in another order.
    const content = LARGE.slice(0, 90_000);
    for (const created of ["1", "2", "3"]) {
      const text = rawEnvelope(eve.number, bob.number, { created, content });
      expect(await flooder.ask("chatConfig", text)).toMatchObject(OK);
    }
    expect(await flooder.ask("GROUP_CONFIG", inGroup("4", content))).toMatchObject(OK);
    return { phone, laptop, friend, eve, readOn };
  }

  test("a friend's words come next, and those of a chat in their order", async () => {
    const { phone, friend, readOn } = await flooded();
    expect(await friend.ask("GROUP_CONFIG", inGroup("5"))).toMatchObject(OK);
    for (const created of ["6", "7"]) await friend.ask("chatConfig", toBob(created));
    readOn();
    // "1" was already under way. Ada's own chat comes next with 6 and 7. Her 5 belongs to the
    // group, where Eve's 4 was written earlier, so 4 has to go before it. Eve's own 2 and 3 come
    // last.
    await eventually(() => createdsOn(phone)).toEqual(["1", "6", "7", "4", "5", "2", "3"]);
  });

  const write = (sender: RawSocket, { number }: Credentials) =>
    sender.ask("chatConfig", rawEnvelope(number, bob.number, { created: "10" }));

  test.each([
    ["write to him", write],
    ["call him", (caller: RawSocket) => ring(caller)],
  ])(
    "nor do many who have his public link and %s go ahead of whom he has answered",
    async (_, approach) => {
      const { phone, laptop, friend, readOn } = await flooded();
      // With this reply from his laptop Bob has answered Ada, which sets her apart from the
      // visitors. They are only in his contacts.
      await laptop.ask("chatConfig", toAda("0"));
      for (let count = 0; count < 10; count++) {
        const visitor = await signUpRaw(server, "Mob");
        server.store.contacts.befriend(bob.number, visitor.number, "Mob");
        await approach(await connect(visitor), visitor);
      }
      const content = LARGE.slice(0, 2000);
      await friend.ask("chatConfig", toBob("5", { content }));
      readOn();
      await eventually(() => createdsOn(phone)).toContain("5");
      // Calls count as well as texts, since either could go ahead. A call has no stamp and leaves
      // undefined in its place, so the index below still counts it.
      const said = phone.heard.filter(({ event }) => event === "chatConfig" || event === "REQUEST");
      const createds = said.map(({ payload }) => recordFrom(recordFrom(payload).message).created);
      // At most five things may come before Ada's 5. If the ten visitors went first, it would be
      // further back. The wait above makes sure that 5 has arrived, so this can't pass with an
      // index of -1.
      expect(createds.indexOf("5")).toBeLessThan(6);
    },
  );

  test("a call that has ended doesn't ring any more", async () => {
    const { phone, friend, readOn } = await flooded();
    const callID = await ring(friend);
    await friend.ask("DELETE_CURRENT_CALL_RECORD", { callID });
    readOn();
    // That something doesn't come can only be checked once something else has, so the test first
    // waits for ONCONFIGCHANGE.
    await eventually(() => eventsOf(phone)).toContain("ONCONFIGCHANGE");
    expect(eventsOf(phone)).not.toContain("REQUEST");
  });

  test("a call of which a greeting has told isn't offered once more, or it would find the line busy", async () => {
    const { phone, laptop, friend, readOn } = await flooded();
    await ring(friend);
    // Forgets what the phone heard before, so that the count and the order below concern only what
    // comes after this point.
    phone.heard.length = 0;
    server.events.emit("secondStepPassed", { account: bob.number, udid: bob.udid });
    await laptop.settle();
    readOn();
    await eventually(() => phone.payloadsOf("GET_PENDING_CALL")).toHaveLength(2);
    await phone.settle();
    const events = eventsOf(phone);
    // Only what follows the first GET_PENDING_CALL matters. A REQUEST before it would be fine,
    // since the phone would not have been told of the call yet.
    expect(events.slice(events.indexOf("GET_PENDING_CALL"))).not.toContain("REQUEST");
  });

  test("what he does on another device keeps its place in the chat, and lets no flood go first", async () => {
    const { phone, laptop, friend, readOn } = await flooded();
    await friend.ask("chatConfig", toBob("5"));
    // Erases Ada's message 5, so it has to reach the phone after 5 and before 7. If it went ahead,
    // the phone would be told to erase a message it doesn't have yet.
    const erasing = { type: "deleteMessageForMe", created: "6", content: '["5"]' };
    await laptop.ask("chatConfig", rawEnvelope(bob.number, ada.number, erasing));
    await friend.ask("chatConfig", toBob("7"));
    readOn();
    await eventually(() => createdsOn(phone)).toEqual(["1", "5", "6", "7", "4", "2", "3"]);
  });

  test("the erasure of everything comes after all that was there, and what it takes never does", async () => {
    const { phone, laptop, friend, readOn } = await flooded();
    const message = { type: "reversePinTriggered", created: "5" };
    await laptop.ask("REVERSE_PIN_TRIGGERED", { friends: [], message });
    await friend.ask("chatConfig", toBob("6"));
    readOn();
    await eventually(() => eventsOf(phone)).toContain("UPDATE_USER_SETTING");
    // Eve's 2 and 3 were still waiting and were taken by the erasure, so they never come. Ada's 6
    // was sent after it and arrives, as does the 4 in the group.
    expect(createdsOn(phone)).toEqual(["1", "6", "4"]);
  });

  test("nor does what others wrote in a group that he has deleted elsewhere", async () => {
    const { phone, laptop, eve, readOn } = await flooded();
    await laptop.ask("REMOVE_USER_FROM_GROUP_USER", { groupId: GROUP });
    const device = { account: bob.number, udid: bob.udid };
    const isWaiting = () => server.store.groupPosts.has(device, GROUP, eve.number, "4");
    // The laptop's request has to have taken the post out of what waits for the phone before the
    // phone reads on; otherwise the test would be a race between the two.
    await eventually(isWaiting).toBe(false);
    readOn();
    const types = () => phone.payloadsOf("GROUP_CONFIG").map((it) => recordFrom(it).type);
    await eventually(types).toContain("DELETE_GROUP");
    expect(createdsOn(phone)).not.toContain("4");
  });

  test("a notice comes, though the phone is done with a message of the same name", async () => {
    const { phone, eve, readOn } = await flooded();
    // The notice has the stamp "1", the same as Eve's first message. When the phone reports that
    // it is done with that message, the notice must not be dropped along with it.
    const info = { type: "FRIEND_UPDATED", to: bob.number, data: { created: "1" } };
    await (await connect(eve)).ask("UPDATE_USER_REAL_TIMEINFO", info);
    const chat = createChatID(eve.number, bob.number);
    const device = { account: bob.number, udid: bob.udid };
    phone.tell("DELETE_MULTIPLE_MESSAGES", deletion("1", chat));
    await eventually(() => server.store.inbox.has(device, "1", chat)).toBe(false);
    readOn();
    await eventually(() => eventsOf(phone)).toContain("UPDATE_USER_REAL_TIMEINFO");
  });

  test("what has yet to come stays, though the phone is done with others' words of the same millisecond", async () => {
    const { phone, friend, eve, readOn } = await flooded();
    // Now three different things have the stamp "1": Eve's text, and a text and a userPrivacy from
    // Ada.
    for (const type of ["text", "userPrivacy"])
      await friend.ask("chatConfig", toBob("1", { type }));
    // Neither request is awaited here: the phone isn't reading, so it would not get the answers
    // until readOn has been called.
    const deleted = phone.ask(
      "DELETE_MULTIPLE_MESSAGES",
      deletion("1", createChatID(eve.number, bob.number)),
    );
    const deletedByTime = phone.ask("DELETE_USER_PRIVACY", { messageId: "1" });
    const device = { account: bob.number, udid: bob.udid };
    // Eve's 1, 2 and 3 and Ada's two make five. Only Eve's 1, which is named by stamp and chat,
    // goes, and four remain. DELETE_USER_PRIVACY names a stamp alone and must not take Ada's
    // userPrivacy, which the phone hasn't received yet.
    await eventually(() => server.store.inbox.countFor(device)).toBe(4);
    readOn();
    await Promise.all([deleted, deletedByTime]);
    // Eve's "1" was already on its way when it was deleted, and Ada's two follow, which makes
    // three.
    await eventually(() => createdsOn(phone).filter((created) => created === "1")).toHaveLength(3);
  });

  test("what he changes in a group is answered at once, and holds, though others' earlier changes have yet to come", async () => {
    const { phone, friend, readOn } = await flooded();
    server.store.groups.setMember(GROUP, bob.number, { isAdmin: true });
    const rename = (line: RawSocket, groupName: string) => {
      const change = { type: "CONFIG_CHANGE", subType: "GROUP_NAME", groupId: GROUP, groupName };
      return line.ask("GROUP_CONFIG", change);
    };
    const names = () =>
      phone.payloadsOf("GROUP_CONFIG").flatMap((event) => recordFrom(event).groupName ?? []);
    expect(await rename(friend, "Ada's")).toMatchObject(OK);
    // Notes which names the phone had heard at the moment its own change was answered. The empty
    // list expected below means that the answer overtook Ada's waiting change.
    const namesBefore = rename(phone, "Bob's").then(names);
    await eventually(() => server.store.groups.find(GROUP)?.details.groupName).toBe("Bob's");
    readOn();
    expect(await namesBefore).toEqual([]);
    // Both changes arrive afterwards, and Bob's comes last, so a phone that applies them in order
    // ends with the name the server has.
    await eventually(names).toEqual(["Ada's", "Bob's"]);
  });

  test("others' earlier changes bring back nobody whom he has put out of a group, and no request that he has granted", async () => {
    const { phone, eve, readOn } = await flooded();
    const { groups } = server.store;
    const fay = await signUpRaw(server, "Fay");
    groups.setMember(GROUP, bob.number, { isAdmin: true });
    groups.setMember(GROUP, fay.number, { request: "pending" });
    const say = (line: RawSocket, type: string, created: string, content = "") =>
      line.ask("GROUP_CONFIG", { ...inGroup(created), message: { type, created, content } });
    // This change by Eve waits behind her flood. Bob then puts her out and lets Fay in before his
    // phone has seen it, so on the phone an old change arrives after his newer ones.
    await say(await connect(eve), "ADD_USER", "5");
    const message = { type: "ON_ACCEPT_INVITE", created: nextTime() };
    const grant = { type: message.type, groupId: GROUP, userNumbers: [fay.number], message };
    const answers = Promise.all([
      say(phone, "REMOVE_USER", nextTime(), eve.number),
      phone.ask("GROUP_CONFIG", grant),
    ]);
    // Waits in the store, because the answers can't be read yet, until the server has carried out
    // the grant.
    await eventually(() => groups.member(GROUP, fay.number)?.standing).toBe("joined");
    readOn();
    expect(await answers).toMatchObject([OK, OK]);
    // Reduces each group event to the full lists if it has any, and to its stamp if not, so one
    // comparison covers both kinds and their order.
    const heard = () =>
      phone.payloadsOf("GROUP_CONFIG").map((event) => {
        const { groupInfo, message } = recordFrom(event);
        return groupInfo ?? recordFrom(message).created;
      });
    const groupParticipants = JSON.stringify([ada.number, bob.number, fay.number]);
    const lists = { groupParticipants, pendingRequests: "[]" };
    // Eve's 4 and 5 still come, but the lists that follow name Ada, Bob and Fay and no open
    // request. They have the last word over whatever the earlier changes did on the phone.
    await eventually(heard).toMatchObject(["4", "5", lists]);
  });

  test("a phone that has lost the account is given no more of it", async () => {
    const { phone, readOn } = await flooded();
    server.store.devices.makePrimary({ account: bob.number, udid: "next" });
    const { number: account, udid } = bob;
    // Tells the server that another device has taken over, as the store already says. Eve's 1 was
    // on its way before; nothing else with a stamp may follow DEVICE_CHANGED_EVENT.
    server.events.emit("deviceMoved", { account, udid, newUdid: "next", clearData: true });
    readOn();
    await eventually(() => eventsOf(phone)).toContain("DEVICE_CHANGED_EVENT");
    await phone.settle();
    expect(createdsOn(phone)).toEqual(["1"]);
  });
});

describe("half an event", () => {
  withAdaAndBob({ limits: { unsentKbByAddress: 700 } });

  /** Says that it will be this long, and brings nearly all of it. */
  function begin({ socket }: RawSocket): void {
    const { transport, id } = socket.io.engine;
    if (transport.name === "polling") {
      // A connection of its own for the request, with the sid of the phone's session. The handler
      // for errors is needed since a reset by the server would otherwise be thrown as an unhandled
      // event.
      const line = connectTo(server.port, "127.0.0.1").on("error", () => {});
      onTestFinished(() => void line.destroy());
      const target = `${SOCKET_PATH}/?EIO=4&transport=polling&sid=${id}`;
      line.write(`POST ${target} HTTP/1.1\r\nHost: a\r\nContent-Length: ${LARGE.length}\r\n\r\n`);
      // One character short of the announced length, so the server goes on waiting for the rest
      // and has to hold what it already got.
      line.write(LARGE.slice(1));
      return;
    }
    // The head of a websocket frame: a final text frame, then masked with a length of eight bytes,
    // then that length, then four bytes for the mask, 14 in all. The length fills bytes 2 to 9,
    // and its lower half is written at 6.
    const head = Buffer.from([0x81, 0xff, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0]);
    head.writeUInt32BE(LARGE.length, 6);
    // Writes to the TCP socket beneath the websocket library, because the library itself only
    // sends whole frames.
    const { ws } = transport as unknown as { ws: { _socket: NodeJS.WritableStream } };
    ws._socket.write(head);
    ws._socket.write(LARGE.slice(1));
  }

  test.each(["websocket", "polling"])(
    "over %s takes up memory too, so an address has only so many",
    async (transport) => {
      const phones = await Promise.all(
        Array.from({ length: 10 }, () =>
          openRawSocket(server, link(ada), {}, { transports: [transport] }),
        ),
      );
      onTestFinished(() => phones.forEach((phone) => void phone.close()));
      const neighbour = await connect(bob);
      for (const phone of phones) await phone.settle();
      for (const phone of phones) begin(phone);
      // Ten phones at one address hold nearly 200,000 bytes each. Three make 600,000 and fit into
      // 700 KB; a fourth would make 800,000. Bob has the same address but holds no half event, and
      // keeps his line.
      await eventually(() => phones.filter(({ socket }) => socket.connected).length).toBe(3);
      expect(await neighbour.settle()).toEqual(OK);
      expect(server.logged.splice(0)).toEqual([expect.stringContaining("UNSENT_KB_BY_ADDRESS")]);
    },
  );
});

test("what lines of many networks hold together has an end, and none with much makes way for all others", () => {
  const limiter = createLimiter({ limits: { unsentKbInAll: 3000 }, limitsOff: null });
  const pilesOf = (network: string, count: number) =>
    Array.from({ length: count }, (_, index) => ({
      ...{ account: `${network} ${index}`, network, bytes: 60 * 1024 },
    }));
  const crowd = Array.from({ length: 10 }, (_, index) => pilesOf(`network ${index}`, 10)).flat();
  const [home, office] = [pilesOf("home", 3), pilesOf("office", 11)];
  // 11 + 3 + 30 lines of 60 KB are 2,640 KB, which is below 3,000, so nobody is cut even though
  // the office has more than its neighbours.
  expect(overfull([...office, ...home, ...crowd.slice(0, 30)], limiter)).toEqual([]);
  const cut = overfull([...office, ...home, ...crowd], limiter);
  // 114 lines hold 6,840 KB. Cutting 64 of them frees 3,840 KB and leaves exactly 3,000, so not
  // one more is cut than necessary.
  expect(cut).toHaveLength(64);
  expect(cut.filter((line) => home.includes(line))).toEqual([]);
  // Fifty lines stay. Home keeps its three, and the other 47 shared evenly among eleven networks
  // give about four each, so the office loses around seven of its eleven and not all of them.
  expect(cut.filter((line) => office.includes(line)).length).toBeLessThan(8);
});

test("a line for which nothing waits is never cut for what waits for its owner's others", () => {
  const limiter = createLimiter({ limits: { unsentKbInAll: 1000 }, limitsOff: null });
  const piles = Array.from({ length: 5 }, (_, index) => {
    const owner = { account: `account ${index}`, network: "office" };
    return [
      { ...owner, bytes: (300 + index) * 1024 },
      { ...owner, bytes: 0 },
    ];
  }).flat();
  // The piles of 300 to 304 KB add up to 1,510. Without 304 there are still 1,206 left, and
  // without 303 too there are 903, which fits. The empty lines of the same accounts stay, as
  // cutting them would free nothing.
  expect(overfull(piles, limiter).map(({ bytes }) => bytes / 1024)).toEqual([303, 304]);
});

test("idle lines of a few networks don't fill the memory, and leave a phone and a laptop their places", async () => {
  // Kept in a variable because it is lowered further down while the server runs, and the server
  // has to go by the new value.
  const limits = { socketsInAll: 100 };
  const server = await startTestServer({ limits });
  onTestFinished(server.stop);
  const arrive = async (home: number, device: Credentials) => {
    // Each home gets an address of its own this way, although every connection really comes from
    // this machine.
    const extraHeaders = { "X-Forwarded-For": `192.0.2.${home}` };
    const socket = await openRawSocket(server, device, {}, { extraHeaders });
    onTestFinished(socket.close);
    return socket;
  };
  const ada = await signUpRaw(server);
  const crowd: RawSocket[] = [];
  for (let count = 0; count < 6; count++) crowd.push(await arrive(1, await signUpRaw(server)));
  const laptop = await arrive(2, addDevice(server.store, ada.number, "linked"));
  // Her phone comes back before its former line counts as dead.
  await arrive(2, ada);
  const phone = await arrive(2, ada);
  const eve = await signUpRaw(server);
  for (let count = 0; count < 5; count++) crowd.push(await arrive(3, eve));
  // Earlier, one might be cut as it arrives.
  limits.socketsInAll = 7;
  // Of 14 lines, 7 may stay. Ada's laptop and the newer line of her phone take two, which leaves
  // five for the crowd. Her phone's earlier line has to go too, or the numbers wouldn't add up.
  await eventually(() => crowd.filter(({ socket }) => socket.connected).length).toBe(5);
  // The lines from Ada's home must still answer, so neither of her two devices paid for the idle
  // ones.
  for (const { settle } of [laptop, phone]) await settle();
  expect(server.logged).toEqual([expect.stringContaining("SOCKETS_IN_ALL")]);
});

test("of those who take nothing, the fullest are cut until the rest fits, and nobody who is merely slow", () => {
  const limits = { unsentKb: 1000, unsentKbByAddress: 3000 };
  const limiter = createLimiter({ limits, limitsOff: null });
  const pile = (account: string, network: string, kilobytes: number) => ({
    ...{ account, network, bytes: kilobytes * 1024 },
  });
  const lines = [
    ...[pile("ada", "home", 700), pile("ada", "home", 400), pile("ben", "home", 900)],
    ...[pile("cleo", "town", 60), pile("dan", "town", 990), pile("eve", "town", 980)],
    ...[pile("fay", "town", 970), pile("gus", "town", 500), pile("", "hut", 1200)],
  ];
  const cutOf = (piles: typeof lines) =>
    overfull(piles, limiter).map(({ account, bytes }) => [account, bytes / 1024]);
  // Ada's 700 + 400 are more than the 1,000 an account may hold, so her fuller line goes and 400
  // remain. The town holds 3,500 and may hold 3,000; without Dan's 990 it is at 2,510. Home is at
  // 2,000 even before Ada's cut.
  expect(cutOf(lines)).toEqual([
    ["dan", 990],
    ["ada", 700],
  ]);
  // Four accounts with nine lines of 100 KB hold 900 each, so none is over its own limit, but with
  // Lea's 800 the town is at 4,400 and something has to go.
  const many = ["hal", "ida", "jim", "kay"].flatMap((account) =>
    Array.from({ length: 9 }, () => pile(account, "town", 100)),
  );
  const cut = cutOf([pile("lea", "town", 800), ...many]);
  expect(cut).not.toEqual([]);
  // Lea has the fullest single line, yet less than each of the other accounts holds in sum. What
  // an account spreads over many lines must not make it look smaller than her.
  expect(cut).not.toContainEqual(["lea", 800]);
});

describe("how many", () => {
  withAdaAndBob({ limits: { socketsByAddress: 3, sockets: 2 } });

  test("an account's oldest socket gives way, and an address gets no more until one has closed", async () => {
    const oldest = await connect(ada);
    // With the third line Ada has more than the two an account may have, so the oldest goes and
    // two remain. Bob takes the third place of the address, and his next attempt is refused.
    const [second] = [await connect(link(ada)), await connect(link(ada))];
    await eventually(() => oldest.socket.connected).toBe(false);
    await connect(bob);
    await expect(open(bob)).rejects.toThrow();
    second.close();
    // The server learns of the close a little later, so opening is tried until it works. A refusal
    // counts as false and not as a failed test.
    await eventually(() => open(bob).then(Boolean, () => false)).toBe(true);
    // However often somebody is turned away.
    expect(server.logged.splice(0)).toEqual([expect.stringContaining("SOCKETS_BY_ADDRESS")]);
  });
});

test("whoever has a whole /48 gets twice as many as one address, and keeps nobody out without a token", async () => {
  const server = await startTestServer({ limits: { socketsByAddress: 2 } });
  onTestFinished(server.stop);
  // The homes differ in the fourth group, as in 2001:db8:1:100::1 and 2001:db8:1:200::1. They
  // share the first 48 bits, so they are separate addresses within one /48.
  const fromHome = (home: number) => ({ "X-Forwarded-For": `2001:db8:1:${home}00::1` });
  async function knock(home: number): Promise<number> {
    const url = `${server.url}${SOCKET_PATH}/?EIO=4&transport=polling`;
    return (await fetch(url, { headers: fromHome(home) })).status;
  }
  async function isLetIn(home: number): Promise<boolean> {
    const options = { extraHeaders: fromHome(home) };
    const phone = await signUpRaw(server);
    // A refusal becomes null, so the caller gets a plain yes or no. A line that was let in stays
    // open until the test ends, because it has to go on taking up its place.
    const socket = await openRawSocket(server, phone, {}, options).catch(() => null);
    if (!socket) return false;
    onTestFinished(socket.close);
    await socket.settle();
    return true;
  }
  // Six sessions are opened without a token, more than the addresses may have. They must not take
  // the places of those who show one afterwards.
  for (const home of [1, 1, 1, 2, 3, 4]) expect(await knock(home)).toBe(200);
  const letIn: boolean[] = [];
  for (const home of [1, 1, 1, 2, 3, 4]) letIn.push(await isLetIn(home));
  // Home 1 gets its two places and is refused a third. Homes 2 and 3 bring the /48 to four, twice
  // the limit of one address, so home 4 is refused although it has no line itself.
  expect(letIn).toEqual([true, true, false, true, true, false]);
  expect(server.logged).toEqual([expect.stringContaining("SOCKETS_BY_ADDRESS")]);
});

test("an account with more sockets than devices keeps nobody out who shares its address", async () => {
  const limits = { socketsByAddress: 3 };
  const server = await startTestServer({ limits });
  onTestFinished(server.stop);
  const [eve, phone] = [await signUpRaw(server), await signUpRaw(server)];
  // A phone that has lost its account has as many as it likes: it is told so on each of them, and no more.
  server.store.devices.setRole({ account: eve.number, udid: eve.udid }, "replaced");
  for (let count = 0; count < limits.socketsByAddress; count++) {
    const socket = await openRawSocket(server, eve);
    onTestFinished(socket.close);
    // The one event tells the device that it has lost the account. Waiting for it makes sure that
    // the server has dealt with each line before the next one comes.
    await eventually(() => socket.heard).toHaveLength(1);
  }
  const socket = await openRawSocket(server, phone);
  onTestFinished(socket.close);
  await socket.settle();
});

test("where there is no place left, a device has one line, and whoever has a laptop too keeps both", async () => {
  const server = await startTestServer({ limits: { socketsByAddress: 4 } });
  onTestFinished(server.stop);
  async function arrive(device: Credentials): Promise<RawSocket> {
    const socket = await openRawSocket(server, device);
    onTestFinished(socket.close);
    await socket.settle();
    return socket;
  }
  const [ada, eve] = [await signUpRaw(server), await signUpRaw(server)];
  const adas = [await arrive(ada), await arrive(addDevice(server.store, ada.number, "linked"))];
  // Ada's two lines and Eve's two fill the four places. The next phone still gets in, because
  // Eve's two belong to the same device and one of them gives way.
  for (const device of [eve, eve, await signUpRaw(server)]) await arrive(device);
  // Now the four lines belong to four different devices, so none can give way, and the newcomer is
  // refused.
  await expect(arrive(await signUpRaw(server))).rejects.toThrow();
  for (const { settle } of adas) await settle();
});

test("a phone that has lost its account cuts no line of whoever holds it now", async () => {
  const server = await startTestServer({ limits: { socketsByAddress: 3 } });
  onTestFinished(server.stop);
  const ada = await signUpRaw(server);
  const former = addDevice(server.store, ada.number, "linked");
  server.store.devices.setRole({ account: ada.number, udid: former.udid }, "replaced");
  const phone = await openRawSocket(server, ada);
  onTestFinished(phone.close);
  // Six lines of the former device are twice what the address may have. None of them may push out
  // the line of the phone that still holds the account.
  for (let count = 0; count < 6; count++) {
    const socket = await openRawSocket(server, former);
    onTestFinished(socket.close);
    await eventually(() => socket.heard).toHaveLength(1);
  }
  await phone.settle();
});

test("a slow phone has its time to show its token, though others come all the while", async () => {
  const server = await startTestServer({ limits: { socketsByAddress: 4 } });
  onTestFinished(server.stop);
  const phone = await signUpRaw(server);
  for (let count = 0; count < 3; count++) {
    const socket = await openRawSocket(server, phone);
    onTestFinished(socket.close);
    await socket.settle();
  }
  const url = `${server.url}${SOCKET_PATH}/?EIO=4&transport=polling`;
  // Opens a session without showing a token and returns its sid, which comes in the JSON after the
  // packet type.
  const knock = async () => recordFrom((await (await fetch(url)).text()).slice(1)).sid;
  const slow = await knock();
  // Sends an engine.io pong on the slow session. 200 means that the session still exists, and 400
  // that its sid is no longer known.
  const goOn = async () =>
    (await fetch(`${url}&sid=${slow}`, { method: "POST", body: "3" })).status;
  for (let count = 0; count < 2; count++) await knock();
  expect(await goOn()).toBe(200);
  await knock();
  // Two later arrivals left the slow phone its place, but the third one takes it: the time to show
  // a token is generous, not endless.
  expect(await goOn()).toBe(400);
});

describe("how fast, for a whole network", () => {
  withAdaAndBob({ limits: { signalsByAddress: 50 } });

  test("where all together send too many signals, those who send many are cut", async () => {
    const [quiet, loud] = [await connect(bob), await connect(ada)];
    // Raw events with the acknowledgement id 99, twice as many as the 50 signals allowed to the
    // address. Bob shares that address but sends few, and his line still answers.
    for (let sent = 0; sent < 100; sent++) loud.socket.io.engine.write('299["LINE_TEST"]');
    await expect(loud.testLine()).rejects.toThrow("disconnected");
    await quiet.testLine();
    expect(server.logged.splice(0)).toEqual([expect.stringContaining("SIGNALS_BY_ADDRESS")]);
  });

  test("nobody is cut for having answered that much has come", async () => {
    befriend();
    const [sender, phone] = [await connect(ada), await connect(bob)];
    const loud = await connect(await signUpRaw(server, "Eve"));
    // Uses up what the whole network may send, so that every acknowledgement Bob's phone returns
    // afterwards comes when there is nothing left.
    for (let sent = 0; sent < 100; sent++) loud.socket.io.engine.write('299["LINE_TEST"]');
    const content = LARGE.slice(0, 17_000);
    for (let created = 1; created <= 25; created++) {
      sender.tell("chatConfig", toBob(String(created), { content }));
    }
    await eventually(() => phone.payloadsOf("chatConfig").length).toBe(25);
    await phone.settle();
    // The single entry stems from the flood. The 25 acknowledgements of the phone neither cut its
    // line nor lead to another entry.
    expect(server.logged.splice(0)).toHaveLength(1);
  });
});

describe("how fast", () => {
  withAdaAndBob({ limits: { events: 1000, workMs: 500 } });

  test("what comes too fast waits, holds up nobody else, and is then served in order", async () => {
    befriend();
    const [sender, other] = [await connect(ada), await connect(bob)];
    onTestFinished(() => void vi.useRealTimers());
    // Without fake timers this only holds Date still, while real timers and sockets go on. No time
    // passes that would give the sender a new share, however long the machine takes.
    vi.setSystemTime(Date.now());
    const answered: number[] = [];
    const order = Array.from({ length: 40 }, (_, index) => index);
    // 39 heavy questions are followed by a light one, which would be the first to slip past the
    // others if the server didn't keep the order of a sender.
    const all = order.map(async (index) => {
      expect(
        await sender.ask("UPDATE_SENT_STATUS", index < 39 ? LARGE.slice(110_000) : ""),
      ).toEqual(OK);
      answered.push(index);
    });
    await sender.testLine();
    // Ada's questions are still waiting at this point, and Bob gets his answer nevertheless.
    expect(await other.ask("chatConfig", toAda("1"))).toMatchObject(OK);
    expect(answered.length).toBeLessThan(35);

    vi.useRealTimers();
    // On a busy machine the rest takes more than one share.
    const passing = setInterval(() => vi.setSystemTime(Date.now() + MINUTE), 50);
    onTestFinished(() => clearInterval(passing));
    await Promise.all(all);
    expect(answered).toEqual(order);
  });

  // Some take longer than a commit may.
  test.each([25, 60])(
    "events of %i ms give way to other people's, and keep their order",
    async (ms) => {
      const [slow, other] = [await connect(ada), await connect(bob)];
      const served: string[] = [];
      // Atomics.wait blocks the whole thread, as a slow store would, so no other event can be
      // served meanwhile. push returns the new length, so Bob's event is sent while the first one
      // is being served.
      vi.spyOn(server.store.inbox, "removeHandedOver").mockImplementation((_, name) => {
        if (served.push(name) === 1) other.tell("DELETE_USER_PRIVACY", { messageId: "other" });
        Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
      });
      const order = [..."0123456"];
      await Promise.all(order.map((messageId) => slow.ask("DELETE_USER_PRIVACY", { messageId })));
      // Seven events of one sender wait when Bob's arrives. It must be among the first six served,
      // hence before the sender is through, and the seven keep their order.
      expect(served.slice(0, 6)).toContain("other");
      expect(served.filter((name) => name !== "other")).toEqual(order);
    },
  );

  test("events of many networks that are known to take long let others pass between them", async () => {
    const crowd = await Promise.all(
      Array.from({ length: 8 }, async (_, index) => {
        const person = await signUpRaw(server);
        const extraHeaders = { "X-Forwarded-For": `192.0.2.${index + 1}` };
        const socket = await openRawSocket(server, person, {}, { extraHeaders });
        onTestFinished(socket.close);
        await socket.settle();
        return socket;
      }),
    );
    const other = await connect(bob);
    const served: string[] = [];
    const long = { messageId: "long" };
    // The first eight calls belong to the round in which nobody knows how long they take. Bob's
    // event is sent during the ninth, when the second round has begun.
    vi.spyOn(server.store.inbox, "removeHandedOver").mockImplementation((_, name) => {
      // From here on they are known for it.
      if (served.push(name) === crowd.length + 1) {
        other.tell("DELETE_USER_PRIVACY", { messageId: "other" });
      }
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 60);
    });
    for (const _ of ["unknown", "known"]) {
      await Promise.all(crowd.map((it) => it.ask("DELETE_USER_PRIVACY", long)));
    }
    // Bob's event can't come before the tenth place, and it has to be among the first twelve, so
    // at most two slow ones go between it and the one during which it was sent.
    expect(served.slice(0, crowd.length + 4)).toContain("other");

    // Whoever sends one after the other doesn't keep those waiting who had to let him pass.
    const [first, ...greedy] = crowd.slice(0, 4);
    const order: string[] = [];
    vi.spyOn(server.store.inbox, "removeHandedOver").mockImplementation((_, name) => {
      // The first event blocks for 400 ms. Everything sent just before that piles up, three people
      // with five events each and one from Bob, and is there when the server is free again. Later
      // events take only 16 ms.
      const isFirst = order.push(name) === 1;
      for (const it of isFirst ? greedy : [])
        for (let count = 0; count < 5; count++) it.tell("DELETE_USER_PRIVACY", long);
      if (isFirst) other.tell("DELETE_USER_PRIVACY", { messageId: "other" });
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, isFirst ? 400 : 16);
    });
    await first?.ask("DELETE_USER_PRIVACY", long);
    // One first event, fifteen of the greedy and Bob's one make 17.
    await eventually(() => order.length).toBe(17);
    expect(order.indexOf("other")).toBeLessThan(8);
  });

  test("whoever connects over and over has to wait, and nobody else does", async () => {
    onTestFinished(() => void vi.useRealTimers());
    vi.setSystemTime(Date.now());
    // Makes the first greeting block for 600 ms, more than the 500 ms of work that are allowed.
    // Only this one is slowed, so the second greeting is held back by what was used up and not by
    // its own length.
    vi.spyOn(server.store.conversations, "listOf").mockImplementationOnce(function* () {
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 600);
      yield* [];
    });
    const first = await open(ada);
    await eventually(() => eventsOf(first)).toContain("INIT");
    const again = await open(ada);
    await connect(bob);
    // Bob was connected in the meantime, so the wait concerns only Ada. With the clock standing
    // still she gets no new share until it is moved on by a minute.
    expect(eventsOf(again)).not.toContain("INIT");
    vi.setSystemTime(Date.now() + MINUTE);
    await eventually(() => eventsOf(again)).toContain("INIT");
  });

  // The first frame is an event with the acknowledgement id 99, the second an acknowledgement
  // without any values. Waiting in line doesn't slow either of them, so only their number can end
  // the flood.
  test.each(['299["LINE_TEST"]', "31[]"])(
    "a flood of %s, which waits for no turn, cuts the line",
    async (frame) => {
      const { socket } = await connect(ada);
      for (let sent = 0; sent < 10_000; sent++) socket.io.engine.write(frame);
      await expect(socket.emitWithAck("UPDATE_SENT_STATUS")).rejects.toThrow("disconnected");
    },
  );

  test("only so much may wait: then the line is cut, and the app sends it again", async () => {
    const sender = await connect(ada);
    // A hundred events of 200,000 characters are 20 million in all. They come from a phone with a
    // valid token, so it is the amount waiting that cuts the line.
    for (let sent = 0; sent < 100; sent++) sender.tell("UPDATE_SENT_STATUS", LARGE);
    await eventually(() => sender.socket.connected).toBe(false);
  });

  test("whoever claims an account without its token uses up nothing of it", async () => {
    onTestFinished(() => void vi.useRealTimers());
    vi.setSystemTime(Date.now());
    // 44 times 25 are 1,100 events, more than the 1,000 allowed, and the clock stands still so
    // that nothing is given back. If they were counted against Ada, her own phone could not settle
    // afterwards.
    for (let count = 0; count < 44; count++) {
      const impostor = await open({ ...ada, token: "guess" });
      await eventually(() => eventsOf(impostor)).toEqual(["INVALID_TOKEN"]);
      for (let sent = 0; sent < 25; sent++) impostor.socket.emit("");
      // Answered on the same line after the 25 events, so the server has read them before the next
      // impostor comes.
      await impostor.testLine();
    }
    expect(await (await connect(ada)).settle()).toEqual(OK);
  });
});
