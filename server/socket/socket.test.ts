/*
 * Runs a real test server and talks to it over raw sockets, checking what a device is answered,
 * what it hears live and what waits for it when it next connects. Before each test two fresh
 * accounts sign up, strangers to each other until `befriend` runs. Tests arrange state through
 * sockets or straight in `server.store`, then settle a socket before reading what it heard.
 * Sockets opened through `open` are closed afterwards and the server's log must be empty, so a
 * test that provokes a logged failure has to take it out itself.
 */
import { openRawDevice, type RawPerson, refused, signUpRaw } from "@testing/rawApi";
import {
  addDevice,
  type Credentials,
  openRawSocket,
  type RawSocket,
  rawEnvelope,
} from "@testing/rawSocket";
import { startTestServer, type TestServer } from "@testing/server";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { transportKey } from "@/wire/digest";
import { recordFrom } from "@/wire/json";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { joinTrailingKey } from "@/wire/socket/codec";
import { FEATURE_FLAG_EVENTS } from "@/wire/socket/featureFlags";
import { createCodec } from "./codec";

let server: TestServer;
let ada: RawPerson;
let bob: RawPerson;
let chatId: string;
let sockets: RawSocket[];

beforeEach(async () => {
  server = await startTestServer();
  [ada, bob] = await Promise.all([signUpRaw(server, "Ada"), signUpRaw(server, "Bob")]);
  chatId = createChatID(ada.number, bob.number);
  sockets = [];
});

afterEach(async () => {
  for (const socket of sockets) socket.close();
  await server.stop();
  // Read after the server has stopped, so a line logged during shutdown fails the test too, even
  // if every expectation in its body held.
  expect(server.logged).toEqual([]);
});

/**
 * For effects that no reply announces. The assertion it returns retries for up to 15 seconds and
 * must be awaited, or the test moves on without it.
 */
const eventually = (read: () => unknown) => expect.poll(read, { timeout: 15_000 });

/**
 * Returns without settling, which suits a connection that the server turns away. The socket is
 * registered here, so the test needn't close it.
 */
async function open(device: Credentials, handshake?: object): Promise<RawSocket> {
  const socket = await openRawSocket(server, device, handshake);
  sockets.push(socket);
  return socket;
}

/**
 * Settles first, so what the server sends on connecting is already in `heard`. Tests rely on that
 * when they take `heard.length` as a baseline.
 */
async function connect(device: Credentials, handshake?: object): Promise<RawSocket> {
  const socket = await open(device, handshake);
  await socket.settle();
  return socket;
}

/** What the device is handed as its batch when it connects now. */
async function waitingFor(device: Credentials): Promise<unknown> {
  const socket = await connect(device);
  socket.close();
  // If no batch came this is undefined, not an empty list, so `toEqual([])` also proves that the
  // device was served.
  return socket.payloadsOf("GET_USER_ALL_MESSAGES")[0];
}

/**
 * Covers the socket's whole life, not just the time since the last call, so an expected list must
 * include what came on connecting.
 */
async function heardBy(socket: RawSocket, event: string): Promise<unknown[]> {
  await socket.settle();
  return socket.payloadsOf(event);
}

/**
 * Both directions are needed: a sender counts as a friend when the receiver has added him, and the
 * tests write both ways.
 */
function befriend(): void {
  server.store.contacts.befriend(ada.number, bob.number, "Bob");
  server.store.contacts.befriend(bob.number, ada.number, "Ada");
}

const link = ({ number }: Credentials) => addDevice(server.store, number, "linked");
/**
 * `created` doubles as the message's identity: sending the same value again is a repeat, and
 * deletions name it as `id`. Extra fields go into the inner message; to change the outer envelope,
 * a test spreads the result and overrides it.
 */
const toBob = (created: string, fields = {}) =>
  rawEnvelope(ada.number, bob.number, { created, ...fields });
const toAda = (created: string, fields = {}) =>
  rawEnvelope(bob.number, ada.number, { created, ...fields });
/**
 * The event takes a list as JSON text, not as an object, and one call can therefore name several
 * messages.
 */
const deletion = (id: string, conversationId = chatId) => JSON.stringify([{ id, conversationId }]);
/**
 * The fields land inside `conversation`. Anything that belongs beside `type`, such as `subType`,
 * has to be spread in by the caller.
 */
const creation = (fields = {}) => ({
  type: "CREATE",
  to: bob.number,
  conversation: { chatId, ...fields },
});
const eventsOf = (socket: RawSocket) => socket.heard.map(({ event }) => event);

const OK = { status: "ok" };
/**
 * The full reply for a receiver who is away. Compare it with `toEqual` where the type matters, and
 * use `OK` where either kind of success will do.
 */
const SAVED = { status: "ok", type: "msg_saved" };

describe("connecting", () => {
  test("an empty account is sent every list that the app waits for", async () => {
    const socket = await connect(ada, { isNewUserLoggedIn: true });
    expect(eventsOf(socket)).toEqual(expect.arrayContaining([...FEATURE_FLAG_EVENTS]));
    // The feature flags may come in any order, but these five close the sequence in a fixed one.
    // Other tests count back from the end on the strength of it.
    expect(socket.heard.slice(-5)).toMatchObject([
      { event: "INIT", payload: { data: { conversations: [], groups: [] } } },
      { event: "USER_SPAM_CONVERSATIONS", payload: [] },
      { event: "GET_USER_ALL_MESSAGES", payload: [] },
      { event: "GET_ALL_GROUP_MESSAGES", payload: { status: "ok", data: [] } },
      { event: "GET_PENDING_CALL", payload: { data: [] } },
    ]);
  });

  // The credentials are built inside functions because the table is evaluated before `beforeEach`
  // has signed anybody up.
  test.each([
    ["an unknown token", () => ({ ...ada, token: "guess" })],
    ["another account's token", () => ({ ...ada, token: bob.token, udid: bob.udid })],
    ["another device's token", () => ({ ...link(ada), token: ada.token })],
  ])("%s gets in, is told so, and is served nothing", async (_, credentials) => {
    const intruder = await open(credentials());
    intruder.tell("chatConfig", toBob("1"));
    await eventually(() => eventsOf(intruder)).toEqual(["INVALID_TOKEN"]);
    // All three cases claim Ada's number, so this message to her is one that the refused socket
    // would hear if it had been registered for her account.
    await (await connect(bob)).ask("chatConfig", toAda("2"));
    expect(await waitingFor(bob)).toEqual([]);
    expect(eventsOf(intruder)).toEqual(["INVALID_TOKEN"]);
  });

  test.each([
    ["INVALID_TOKEN", () => server.expireTokens()],
    ["chatConfig", () => server.store.accounts.setBlocked(ada.number, true)],
  ])("a right that ends during a connection is answered with %s", async (event, end) => {
    const socket = await connect(ada);
    // The right is taken away only after the connection has been served, so a check made at the
    // handshake alone would let the next event through.
    end();
    socket.tell("chatConfig", toBob("1"));
    await eventually(() => eventsOf(socket).at(-1)).toBe(event);
    expect(server.store.inbox.countFor({ account: bob.number, udid: bob.udid })).toBe(0);
  });

  test("nothing is shown or sent until the mailed code has been entered", async () => {
    const device = { account: bob.number, udid: bob.udid };
    await (await connect(ada)).ask("chatConfig", toBob("1"));
    server.store.devices.setSecondStepPending(bob.number, bob.udid, true);
    const socket = await connect(bob);
    // INIT is the last event, so the message that already waits has not been handed over, and the
    // chat it opened is missing from the list.
    expect(socket.heard.at(-1)).toMatchObject({
      event: "INIT",
      payload: { data: { conversations: [] } },
    });
    expect(await socket.ask("chatConfig", toAda("2"))).toMatchObject(
      refused("second_step_required"),
    );
    // With the step passed this event is answered with a page object, as the friend list test
    // shows. A plain string means that no friends were given out.
    expect(await socket.ask("reSyncFriends", { pageNumber: 1 })).toBeTypeOf("string");

    // The flag is cleared before the event goes out. The batch then arrives on the socket that is
    // already open, without a new connection.
    server.store.devices.setSecondStepPending(bob.number, bob.udid, false);
    server.events.emit("secondStepPassed", device);
    expect(await heardBy(socket, "GET_USER_ALL_MESSAGES")).toMatchObject([[{ created: "1" }]]);
  });

  test("a device that lost the account hears of that and of no message", async () => {
    const old = await connect(bob);
    const next = await openRawDevice(server);
    server.store.devices.makePrimary(bob.number, next.udid);
    const move = { account: bob.number, udid: bob.udid, newUdid: next.udid, clearData: false };
    server.events.emit("deviceMoved", move);
    await (await connect(ada)).ask("chatConfig", toBob("1"));
    expect(await heardBy(old, "DEVICE_CHANGED_EVENT")).toMatchObject([{ udid: next.udid }]);
    expect(eventsOf(old).at(-1)).toBe("DEVICE_CHANGED_EVENT");
    // `bob` still holds the old device's credentials, so this is that device coming back later: it
    // is told of the move and gets nothing else.
    expect(eventsOf(await connect(bob))).toEqual(["DEVICE_CHANGED_EVENT"]);
  });

  test("linked devices are signed out by the primary one alone, at once or when they return", async () => {
    const [here, away] = [link(ada), link(ada)];
    const [primary, linked] = [await connect(ada), await connect(here)];
    // The linked device claims to be the primary one, in both fields. The refusal shows that the
    // server goes by the role it has stored.
    const coup = await linked.ask("logoutUser", { deviceUdid: ada.udid, isPrimary: true });
    expect(coup).toMatchObject(refused("not_allowed"));

    await primary.ask("logoutUser", { deviceUdid: ada.udid, isPrimary: true });
    await eventually(() => linked.payloadsOf("LOGOUTUSER")).toContainEqual({
      deviceUdid: here.udid,
    });
    // This device was away when the others were signed out. Its exact transcript is the one
    // sign-out event, with none of the usual lists.
    const returned = await open(away);
    await eventually(() => returned.heard).toEqual([
      { event: "LOGOUTUSER", payload: { deviceUdid: away.udid } },
    ]);
    // The question names Bob's number, yet the list holds Ada's device: the answer is about the
    // asker's own account. That it has one entry also shows that both linked devices are gone.
    expect(await primary.askBare("getUserDevices", { userNumber: bob.number })).toMatchObject([
      { deviceUdid: ada.udid },
    ]);
    expect(primary.payloadsOf("LOGOUTUSER")).not.toContainEqual({ deviceUdid: ada.udid });
  });
});

describe("the inbox", () => {
  beforeEach(befriend);

  test("each device keeps its copy until it deletes it itself", async () => {
    const [adaTablet, bobTablet] = [link(ada), link(bob)];
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    const reply = await sender.ask("chatConfig", { ...toBob("1"), pushData: { title: "Ada" } });
    expect(reply).toEqual({ status: "ok", type: "other_user_online" });
    const [live] = await heardBy(receiver, "chatConfig");
    expect(live).toMatchObject({
      type: "create",
      message: { sender: ada.number, receiver: bob.number },
    });
    expect(live).not.toHaveProperty("pushData");
    // The first message opens the chat, and the receiver must know the conversation before a
    // message that belongs to it arrives.
    expect(eventsOf(receiver).slice(-2)).toEqual(["convoConfig", "chatConfig"]);

    // Ada's deletion reaches her own device's copy alone, so Bob still has one waiting until his
    // device deletes it. His tablet then still holds its own.
    await sender.ask("DELETE_MULTIPLE_MESSAGES", deletion("1"));
    expect(await waitingFor(bob)).toHaveLength(1);
    await receiver.ask("DELETE_MULTIPLE_MESSAGES", deletion("1"));
    expect(await waitingFor(bob)).toEqual([]);
    expect(await waitingFor(bobTablet)).toMatchObject([{ created: "1" }]);
    // The copy for the sender's other devices is addressed to her own number instead of Bob's.
    expect(await waitingFor(adaTablet)).toMatchObject([
      { sender: ada.number, receiver: ada.number },
    ]);
    expect(await waitingFor(ada)).toEqual([]);
  });

  test("a repeat replaces in place, and a resend arrives as a new message would", async () => {
    const sender = await connect(ada);
    expect(await sender.ask("chatConfig", toBob("1"))).toEqual(SAVED);
    await sender.ask("chatConfig", toBob("2"));
    const receiver = await connect(bob);
    await sender.ask("chatConfig", {
      ...toBob("1", { content: "new key" }),
      type: "RESEND_MESSAGE",
    });
    // The resend goes out as an ordinary "create", so a receiver that never saw the first attempt
    // needs no special handling for it.
    expect(await heardBy(receiver, "chatConfig")).toMatchObject([{ type: "create" }]);
    // The new content has taken the old one's place: "1" still comes before "2", although it was
    // stored again after it.
    expect(await waitingFor(bob)).toMatchObject([
      { created: "1", content: "new key" },
      { created: "2" },
    ]);
  });

  test("a server that stops between store and acknowledgement neither loses nor doubles", async () => {
    const sender = await connect(ada);
    const { inbox } = server.store;
    const put = inbox.put;
    // The real `put` runs first, then the server is paused before it can reply. The message is
    // stored but the sender sees a broken connection. `put` is called without its object, which
    // works only while it doesn't use `this`.
    vi.spyOn(inbox, "put").mockImplementationOnce((...item) => {
      put(...item);
      void server.pause();
    });
    await expect(sender.ask("chatConfig", toBob("1"))).rejects.toThrow("disconnected");
    await server.restart();
    expect(await waitingFor(bob)).toHaveLength(1);
    // The sender can't know that the first attempt was stored, so it sends the same `created`
    // again. That must succeed and still leave one copy.
    expect(await (await connect(ada)).ask("chatConfig", toBob("1"))).toMatchObject(OK);
    expect(await waitingFor(bob)).toHaveLength(1);
  });

  test("what a full disk didn't take is neither acknowledged nor relayed", async () => {
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    // SQLite won't set this limit below the file's present size, so it settles there and the
    // database can't grow. The half million characters below then need pages that it can't get.
    server.store.db.has("PRAGMA max_page_count = 1");
    const large = toBob("1", { content: "x".repeat(500_000) });
    await expect(sender.ask("chatConfig", large)).rejects.toThrow("disconnected");
    expect(await heardBy(receiver, "chatConfig")).toEqual([]);
    expect(receiver.payloadsOf("convoConfig")).toEqual([]);
    // `splice(0)` empties the log as it reads it. Without that, the check in `afterEach` would
    // fail on this expected line.
    expect(server.logged.splice(0)).toEqual([expect.stringContaining("disk is full")]);
  });

  test("a note to self goes to the other devices only, a report to oneself nowhere", async () => {
    const tablet = link(ada);
    const phone = await connect(ada);
    await phone.ask("chatConfig", rawEnvelope(ada.number, ada.number, { created: "1" }));
    // A report such as "delivery" is not content, so unlike the note before it there is no copy
    // for the tablet.
    await phone.ask(
      "chatConfig",
      rawEnvelope(ada.number, ada.number, { created: "2", type: "delivery" }),
    );
    expect(await waitingFor(tablet)).toMatchObject([{ created: "1" }]);
    expect(await waitingFor(ada)).toEqual([]);
  });

  test("waiting messages are counted only for accounts of the asking device", async () => {
    const cleo = await signUpRaw(server, "Cleo");
    server.store.devices.setRole(bob.number, cleo.udid, "linked");
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    await sender.ask("chatConfig", toBob("2", { type: "delivery" }));
    const question = { userNumbers: [ada.number, bob.number] };
    const reply = await (await connect(cleo)).ask("GET_REMEMBERED_MESSGES_COUNT", question);
    // Cleo's device is linked to Bob's account but not to Ada's, so Ada's number is left out
    // instead of being shown with a zero. Of the two messages to Bob, the delivery report isn't
    // counted, which leaves 1.
    expect(reply).toEqual({ message: [{ userNumber: bob.number, count: 1 }] });
  });
});

describe("who may write", () => {
  // Returns a function, since the table below is evaluated before `beforeEach` has started a
  // server. Called on its own, it needs a second pair of brackets.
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
    // Bob is connected, and `toEqual` pins the reply's type: a different one would tell the sender
    // that his message was dropped or that Bob is online.
    expect(await (await connect(ada)).ask("chatConfig", toBob("1", { type }))).toEqual(SAVED);
    await receiver.settle();
    expect(receiver.heard).toHaveLength(heardBefore);
    expect(await waitingFor(bob)).toEqual([]);
  });

  test("a stranger gets three messages through until he is answered", async () => {
    const tablet = link(ada);
    const sender = await connect(ada);
    // The limit is 3. After "1", "2" and "3" it is reached, but the second "2" is among the
    // messages already let through and passes again. "4" is not among them and is refused. The
    // tablet's three copies show that neither added one.
    for (const created of ["1", "2", "3", "2"]) {
      expect(await sender.ask("chatConfig", toBob(created))).toEqual(SAVED);
    }
    expect(await sender.ask("chatConfig", toBob("4"))).toMatchObject(refused("not_allowed"));
    expect(await waitingFor(tablet)).toHaveLength(3);
    // One message from Bob lifts the limit altogether, because `limitOf` returns Infinity once the
    // receiver has first messages of his own. The same "4" then goes through.
    await (await connect(bob)).ask("chatConfig", toAda("5"));
    expect(await sender.ask("chatConfig", toBob("4"))).toMatchObject(OK);
  });

  test("a request takes two messages, and only its holder can accept it", async () => {
    setBob({ allowMessages: "ALLOW_CONTACT_REQ" })();
    const sender = await connect(ada);
    // Says that the chat is a request for neither side. Ada sends it twice, once in the creation
    // and once as an acceptance, and neither may have any effect coming from her.
    const accepted = { [ada.number]: false, [bob.number]: false };
    const acceptance = { type: "ALLOW_COMMUNICATION", conversationId: chatId, data: accepted };
    await sender.ask("convoConfig", {
      ...creation({ isSpam: accepted }),
      subType: "ADD_FRIEND_VIA_LINK",
    });
    await sender.ask("chatConfig", { ...acceptance, to: bob.number });
    for (const created of ["1", "2"]) await sender.ask("chatConfig", toBob(created));
    // The chat is still a request on Bob's side, so the limit is 2. Two messages are remembered,
    // "3" is not one of them, and it is refused.
    expect(await sender.ask("chatConfig", toBob("3"))).toMatchObject(refused("not_allowed"));

    const holder = await connect(bob);
    // A request is kept out of the ordinary list and appears among the spam conversations instead.
    expect(holder.payloadsOf("INIT")).toMatchObject([{ data: { conversations: [] } }]);
    expect(holder.payloadsOf("USER_SPAM_CONVERSATIONS")).toMatchObject([
      [{ chatId, creator: ada.number }],
    ]);
    await holder.ask("chatConfig", { ...acceptance, to: ada.number });
    expect(await heardBy(sender, "chatConfig")).toMatchObject([acceptance]);
    // Bob's acceptance ends the request. His setting is not "everyone", so no stranger's limit
    // takes its place, and Ada passes two messages without an answer from him.
    for (const created of ["3", "4"]) {
      expect(await sender.ask("chatConfig", toBob(created))).toMatchObject(OK);
    }
  });

  test("somebody who is blocked can erase nothing on the other side", async () => {
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    server.store.contacts.block(bob.number, ada.number);
    const message = { type: "reversePinTriggered", created: "2" };
    // Four different routes to an erasure follow. Their replies aren't checked, since what counts
    // is what Bob finds when he connects.
    await sender.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
    await sender.ask("REVERSE_PIN_TRIGGERED", { friends: [bob.number], message });
    await sender.ask("chatConfig", toBob("3", { type: "deleteMessages", content: '["1"]' }));
    await sender.ask("UPDATE_USER_REAL_TIMEINFO", { type: "ACCOUNT_DELETED", to: bob.number });
    const receiver = await connect(bob);
    // Each `{}` only holds a place. A stored erasure would stand between the layouts and INIT, and
    // news of a closed account would follow the pending call, so this exact run of six rules out
    // both. Message "1" is still waiting.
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
    // As friends they may write to each other, so a refusal below comes from the event itself and
    // not from the rules for strangers.
    befriend();
    const foreign = createChatID(bob.number, "555555555");
    const [sender, receiver] = [await connect(ada), await connect(bob)];
    const heardBefore = receiver.heard.length;
    // Each entry must get an error reply on the same socket, so none may break the connection for
    // the next. "constructor" is an unknown event whose name every plain object inherits, which a
    // careless lookup in a table of handlers would find.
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
      expect(await sender.ask(event, payload), JSON.stringify([event, payload])).toMatchObject({
        status: "error",
      });
    }
    // `askBare` sends the payload as it stands, so these reach the server without the usual
    // wrapping and must fail at unwrapping, again with a reply.
    for (const garbage of [
      { type: "object", data: "no cipher" },
      { type: "object", data: {} },
      7,
    ]) {
      expect(await sender.askBare("chatConfig", garbage)).toMatchObject({ status: "error" });
    }
    await receiver.settle();
    expect(receiver.heard).toHaveLength(heardBefore);

    // Under a key of its own choosing, appended, and in somebody else's name.
    const impostor = { user: bob.number, sender: bob.number, receiver: "555555555" };
    // The sender picks the key and sends it along, so the wrapping is valid and proves nothing
    // about who wrote it. Every name inside is Bob's or a third number's.
    const { data } = (await createCodec("any")).wrap({ ...toBob("1", impostor), from: bob.number });
    const appended = joinTrailingKey(String(data), await transportKey("any"));
    await sender.askBare("chatConfig", { type: "object", data: appended });
    const stamped = { user: ada.number, sender: ada.number, receiver: bob.number };
    // The event is delivered, but with the names replaced: the sender is the account that owns the
    // connection. It is also the only message Bob has heard in the whole test.
    expect(await heardBy(receiver, "chatConfig")).toMatchObject([
      { from: ada.number, message: stamped },
    ]);
  });
});

describe("conversations", () => {
  beforeEach(befriend);

  test("an offline lock is lifted by nobody but the one who set it", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation({}));
    const conversation = { chatId };
    const lockedBy = (offlineLockedBy: string) => ({ message: { offlineLockedBy } });
    const check = () => a.ask("checkConversationExists", { conversationId: chatId });

    // Bob locks first. If Ada's own lock request took the lock over, her unlock would then lift
    // it, so both of her requests must leave his name in place.
    await b.ask("convoConfig", { type: "OFFLINELOCK", to: ada.number, conversation });
    await a.ask("convoConfig", { type: "OFFLINELOCK", to: bob.number, conversation });
    await a.ask("convoConfig", { type: "OFFLINEUNLOCK", to: bob.number, conversation });
    expect(await check()).toMatchObject(lockedBy(bob.number));

    await b.ask("convoConfig", { type: "OFFLINEUNLOCK", to: ada.number, conversation });
    expect(await check()).toMatchObject(lockedBy(""));
  });

  test("a repeated creation brings a deleted chat back and keeps what it holds", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation({ pushId: "CHAT_first" }));
    const change = { to: ada.number, conversation: { chatId, bubbleMessageTimer: 30 } };
    await b.ask("convoConfig", { ...change, type: "UPDATE_BUBBLE_TIMER" });
    await b.ask("convoConfig", { ...change, type: "OFFLINELOCK" });
    await b.ask("convoConfig", { type: "mute", chatId, muteFor: 480 });
    // Deletes the chat on Bob's side alone, after he has changed its timer, locked it and muted
    // it. The next connection confirms that it is gone from his list.
    await b.ask("convoConfig", { type: "DELETE_FOR_ME", conversation: { chatId } });
    expect((await connect(bob)).payloadsOf("INIT")).toMatchObject([
      { data: { conversations: [] } },
    ]);

    await a.ask("convoConfig", creation({ pushId: "CHAT_second", bubbleMessageTimer: 0 }));
    // The second creation brings another push id and a timer of 0, and both lose to the values
    // that the chat already has.
    const kept = { pushId: "CHAT_first", bubbleMessageTimer: 30, offlineLockedBy: bob.number };
    const conversations = [{ ...kept, mutedDuration: 480 }];
    expect((await connect(bob)).payloadsOf("INIT")).toMatchObject([{ data: { conversations } }]);
    // Ada sees the same shared values but no mute, since the 480 belongs to Bob's side of the
    // chat.
    expect(await a.ask("checkConversationExists", { conversationId: chatId })).toMatchObject({
      message: {
        ...kept,
        isExist: true,
        mutedDuration: null,
        isDeleted: expect.not.stringContaining("true"),
      },
    });
  });

  test("nobody lifts the screenshot lock that he is under", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await a.ask("convoConfig", creation());
    // Builds a request that sets every entry to one value, the other person's included, so the
    // test can see which of them the server accepts from whom.
    const locks = (to: string, isOn: boolean) => ({
      type: "UPDATE_CHAT_LOCK",
      chatId,
      to,
      enableChatLock: JSON.stringify({ [ada.number]: isOn, [bob.number]: isOn }),
      chatLockedFor: JSON.stringify({ [ada.number]: isOn }),
    });
    await b.ask("convoConfig", locks(ada.number, true));
    await a.ask("convoConfig", locks(bob.number, false));
    // Ada asked for everything to be off. Only her own `enableChatLock` entry is; Bob's entry and
    // the lock that he put on her both stand.
    expect(server.store.conversations.find(ada.number, chatId)?.details).toMatchObject({
      enableChatLock: { [ada.number]: false, [bob.number]: true },
      chatLockedFor: { [ada.number]: true },
    });
  });

  test("a missed erasure comes before what was written since, until it is deleted", async () => {
    const sender = await connect(ada);
    await sender.ask("chatConfig", toBob("1"));
    await sender.ask("convoConfig", { type: "DELETEFOREVEYONE", conversation: { chatId } });
    await sender.ask("chatConfig", toBob("2"));
    const receiver = await connect(bob);
    // Five events from INIT to the pending call end the sequence, so the sixth from the end is
    // what came right before INIT. The erasure has to be there, or the app would apply it after
    // loading "2" and lose that too.
    const erasure = receiver.heard.at(-6)?.payload;
    expect(erasure).toMatchObject({ type: "DELETEFOREVEYONE", from: ada.number });
    expect(receiver.payloadsOf("INIT")).toMatchObject([{ data: { conversations: [{ chatId }] } }]);
    expect(receiver.payloadsOf("GET_USER_ALL_MESSAGES")).toMatchObject([[{ created: "2" }]]);

    // A stored erasure has an id and a conversation like a message, and is deleted in the same
    // way. Until then it would come again with each connection.
    const { created, conversationId } = recordFrom(erasure);
    await receiver.ask(
      "DELETE_MULTIPLE_MESSAGES",
      deletion(String(created), String(conversationId)),
    );
    expect((await connect(bob)).payloadsOf("convoConfig")).toEqual([]);
  });
});

describe("friends", () => {
  beforeEach(befriend);

  test("a new privacy record reaches friends and own devices, with no picture of the sender's choosing", async () => {
    const tablet = link(ada);
    const sender = await connect(ada);
    const imageUrl = "https://tracker.example/pixel";
    // The picture address is slipped in among the privacy settings here and sent as profile news
    // below, so both routes are tried.
    await sender.ask("UPDATE_USER_PRIVACY", { allowCalls: "DISABLED", hideDS: 1, imageUrl });
    const data = { imageUrl, created: "1" };
    await sender.ask("UPDATE_USER_REAL_TIMEINFO", { type: "PROFILE_IMAGE", to: bob.number, data });

    const receiver = await connect(bob, { isNewUserLoggedIn: true });
    const content = expect.stringContaining('"allowCalls":"DISABLED"');
    // Bob was away, so the record reaches him twice: as a message in the batch and within his
    // friend list, where the 1 sent for `hideDS` has become true.
    expect(receiver.heard.slice(-5)).toMatchObject([
      { payload: [{ type: "userPrivacy", conversationId: chatId, content }] },
      {},
      {},
      { event: "UPDATE_FRIENDS", payload: { data: [{ allowCalls: "DISABLED", hideDS: true }] } },
      { event: "UPDATE_USER_REAL_TIMEINFO", payload: { from: ada.number } },
    ]);
    // Searches everything Bob heard, so the address may not turn up in any event, whatever its
    // name or shape.
    expect(JSON.stringify(receiver.heard)).not.toContain("tracker");
    // Ada's own tablet gets the same content as a settings event.
    expect((await connect(tablet)).payloadsOf("UPDATE_USER_SETTING")).toMatchObject([
      { message: { content } },
    ]);
  });

  test("a closed account takes leave of its friends, and of no stranger", async () => {
    const cleo = await signUpRaw(server, "Cleo");
    const leaver = await connect(ada);
    server.store.closeAccount(ada.number);
    const message = {
      type: "userAction",
      created: "1",
      content: '{"eventType":"ACCOUNT_DELETED"}',
    };
    // The client supplies the list of friends and puts Cleo, a stranger, on it. The server must
    // check each number against the contacts it has stored.
    await leaver.ask("USER_ACTION_CHANGED", { friends: [bob.number, cleo.number], message });
    // Closing leaves the open socket able to say goodbye, but ordinary messages are refused from
    // then on.
    expect(await leaver.ask("chatConfig", toBob("2"))).toMatchObject(refused("not_allowed"));
    const newsFor = async (it: Credentials) =>
      (await connect(it)).payloadsOf("UPDATE_USER_REAL_TIMEINFO");
    expect(await newsFor(bob)).toMatchObject([
      { type: "ACCOUNT_DELETED", from: ada.number, data: { created: expect.any(String) } },
    ]);
    expect(await newsFor(cleo)).toEqual([]);
  });

  test("the friend list comes in pages, and a device that knows it all hears nothing back", async () => {
    // With Bob this makes 101 friends. A page holds 100, so there are two, and the second has a
    // single entry, the last of these numbers.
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
    expect(await page(2)).toMatchObject({
      items: [{ userNumber: numbers.at(-1) }],
      hasNextPage: false,
    });
    // The device lists the friends it knows. Bob is missing from the first list, so he alone is
    // sent back; the second is complete and gets no event. Hence exactly one payload below.
    await socket.ask("UPDATE_FRIENDS", { friends: numbers.join() });
    await socket.ask("UPDATE_FRIENDS", { friends: [...numbers, bob.number].join() });
    expect(socket.payloadsOf("UPDATE_FRIENDS")).toMatchObject([
      { data: [{ userNumber: bob.number }] },
    ]);
  });

  test("presence and typing are told to a friend, but not when hidden or blocked", async () => {
    const watcher = await connect(ada);
    const status = () => watcher.ask("checkUserStatus", { userId: bob.number });
    expect(await status()).toMatchObject({ online: false, hideLastSeen: false });
    const heardBefore = watcher.heard.length;
    const first = await connect(bob);
    await first.ask("typing", { to: ada.number });
    first.close();
    // Polled because closing a socket gives no reply. The order is exact, and only the offline
    // event carries a payload with the last moment.
    await eventually(() => watcher.heard.slice(heardBefore)).toEqual([
      { event: `user_online_${bob.number}`, payload: undefined },
      { event: "typing", payload: { from: bob.number } },
      {
        event: `user_offline_${bob.number}`,
        payload: { id: bob.number, lastSeen: expect.any(String) },
      },
    ]);

    const second = await connect(bob);
    await second.ask("onHideLastSeen", { hideLastSeen: true });
    expect(await status()).toEqual({ hideLastSeen: true });
    // The block is in place before hiding is switched off. From here on the block alone must keep
    // Ada from learning anything, and `presenceOf` gives her the same answer as before.
    server.store.contacts.block(bob.number, ada.number);
    await second.ask("onHideLastSeen", { hideLastSeen: false });
    await second.ask("typing", { to: ada.number });
    expect(await status()).toEqual({ hideLastSeen: true });
    // The last thing Ada heard is the notice from when Bob hid himself, so neither his return to
    // view nor his typing got through the block.
    expect(eventsOf(watcher).at(-1)).toBe(`hideOnlineStatusChanged_${bob.number}`);
  });
});
