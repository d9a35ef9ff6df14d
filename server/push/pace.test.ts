/*
 * Checks how many pushes reach Bob's phone, when and in what order, by having people write to him
 * on a real test server whose push service is a local one that notes what arrives. The pace runs
 * on a faked clock, which the tests move on by hand. The usual course is to write, to settle, and
 * then to compare counts per author, who is told apart by his chat. The answer of the push service
 * is shared by the tests and set anew before each, as are the list of arrivals and Eve.
 */
import { openPushService, type PushAnswer } from "@testing/network/pushService";
import {
  ada,
  befriend,
  bob,
  connect,
  eventually,
  OK,
  server,
  signUpEve,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { type RawPerson, signUpRaw } from "@testing/raw/rawApi";
import { nextTime } from "@testing/raw/rawGroups";
import { openRawSocket, rawEnvelope } from "@testing/raw/rawSocket";
import { Socket } from "socket.io";
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { recordFrom } from "@/wire/json";
import { HOUR, MINUTE, SECOND } from "../time";
import { createPace } from "./pace";

let answer: () => number | PushAnswer = () => 201;
/**
 * Looks answer up at each push, so a test can turn from refusing to accepting without a new
 * service.
 */
const pushes = await openPushService({ answer: () => answer() });
afterAll(pushes.close);

withAdaAndBob({ pushHosts: [pushes.origin] });

/** Another friend, who writes on and on. */
let eve: RawPerson;

beforeEach(async () => {
  answer = () => 201;
  pushes.arrived.length = 0;
  befriend();
  eve = await signUpEve();
  for (const friend of [ada, eve]) hasAnswered(friend);
  await bob.ask("POST users/updatedevice", { deviceToken: pushes.subscribe("bob") });
  // Comes last, so that signing up and subscribing still run on real timers. The pace reads
  // performance.now and sets timeouts, and both now go by the faked clock, while Date and
  // setImmediate stay real.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
});

function hasAnswered({ number }: RawPerson): void {
  // Bob counts as having written in the chat. Ada and Eve get this and have a share each; the
  // strangers further down go without it and are counted together.
  server.store.conversations.open(number, bob.number);
  const chatId = createChatID(number, bob.number);
  server.store.conversations.updateMember(chatId, bob.number, { hasWritten: true });
}

async function write(author: RawPerson, times = 1, address = "198.51.100.1"): Promise<void> {
  // The forwarded address lets one stranger write from elsewhere than the rest of the crowd.
  const options = { extraHeaders: { "X-Forwarded-For": address } };
  const phone = await openRawSocket(server, author, {}, options);
  for (let time = 0; time < times; time++) {
    const message = rawEnvelope(author.number, bob.number, { created: nextTime() });
    expect(await phone.ask("chatConfig", { ...message, pushData: {} })).toMatchObject(OK);
  }
  phone.close();
}

/** Of how many pushes Bob's phone was told in this chat. */
const toldOf = ({ number }: RawPerson) =>
  pushes.to("bob").filter(({ chatId }) => chatId === createChatID(number, bob.number)).length;

/** Resolves when what was on its way to Bob's phone should have come, unless it has been overtaken. */
async function settle(): Promise<void> {
  const { number: account, udid } = bob;
  // What an earlier settle brought is still in the list, so the wait may end only with what comes
  // after this point.
  const before = pushes.arrived.length;
  server.events.emit("deviceMoved", { account, udid, newUdid: "another", clearData: false });
  await eventually(() => pushes.arrived.slice(before).map(({ data }) => data.type)).toContain(
    "DEVICE_CHANGED",
  );
}

test("a friend who writes without end is told of a few times at once, and then by his newest", async () => {
  // Five of Eve's leave at once and put her share 50 seconds ahead. It may be 40 ahead, so the
  // next is due after 10 seconds. That sixth speaks for all that waited, so another minute brings
  // nothing more. Ada has a share of her own and isn't held up by the forty.
  await write(eve, 40);
  await write(ada);
  await settle();
  await eventually(() => [toldOf(eve), toldOf(ada)]).toEqual([5, 1]);
  vi.advanceTimersByTime(10 * SECOND);
  await eventually(() => toldOf(eve)).toBe(6);
  vi.advanceTimersByTime(MINUTE);
  await settle();
  expect(toldOf(eve)).toBe(6);
});

test("strangers together are told of like one friend, and among them first whoever has had least", async () => {
  const crowd: RawPerson[] = [];
  for (let index = 0; index < 12; index++) crowd.push(await signUpRaw(server));
  const newcomer = await signUpRaw(server);
  for (const stranger of crowd) await write(stranger);
  // Five of the crowd's twelve have left and seven want to wait, but a share has five places. The
  // newcomer, with an address that has had nothing yet, takes one of them, which leaves four for
  // the crowd: 5 + 4 = 9 in the end.
  await write(newcomer, 1, "203.0.113.1");
  await write(ada);
  await settle();
  const toldOfCrowd = () => crowd.reduce((sum, stranger) => sum + toldOf(stranger), 0);
  await eventually(() => [toldOfCrowd(), toldOf(newcomer), toldOf(ada)]).toEqual([5, 0, 1]);
  vi.advanceTimersByTime(10 * SECOND);
  await eventually(() => toldOf(newcomer)).toBe(1);
  // Five minutes have room for thirty more at ten seconds apart, so it is the length of the line
  // that ends this at nine, not the time.
  for (let minutes = 0; minutes < 5; minutes++) {
    vi.advanceTimersByTime(MINUTE);
    await settle();
  }
  // A few speak for the rest, or the phone would go on about this for hours.
  await eventually(toldOfCrowd).toBe(9);
});

const refusal = (status: number, retryAfter: string) => () => ({
  status,
  headers: { "Retry-After": retryAfter },
});

// The number is how many seconds the pause lasts: what the service names, a minute if it names
// nothing, an hour at most. The date is worked out only as the answer is given, and toUTCString
// drops its fraction of a second, hence 121 for 120.
test.each<[string, () => number | PushAnswer, seconds: number]>([
  ["for a while", refusal(429, "120"), 120],
  ["without saying for how long", () => 429, 60],
  ["until a moment", () => refusal(503, new Date(Date.now() + 121_000).toUTCString())(), 120],
  ["for days", refusal(429, "999999"), 3600],
])(
  "a service that refuses more %s is left alone, and then told first of whoever has had least",
  async (_, refuse, seconds) => {
    await write(eve, 40);
    await eventually(() => toldOf(eve)).toBe(5);
    answer = refuse;
    await write(ada);
    await eventually(() => server.logged.splice(0)).toHaveLength(1);
    answer = () => 201;
    // The refused push has to be back in line before that time passes, or it counts as the last who came.
    await settle();
    const before = pushes.arrived.length;
    vi.advanceTimersByTime((seconds - 10) * SECOND);
    for (const friend of [eve, ada]) await write(friend);
    await new Promise(setImmediate);
    expect(pushes.arrived).toHaveLength(before);
    vi.advanceTimersByTime(10 * SECOND);
    // The refused push has cost Ada's share ten seconds, the five that left have cost Eve's fifty,
    // so Ada goes first.
    const chats = [ada, eve].map(({ number }) => createChatID(number, bob.number));
    const later = () => pushes.to("bob").slice(before);
    await eventually(() => later().map(({ chatId }) => chatId)).toEqual(chats);
  },
);

test("once a service takes more again, ever new names don't go ahead of whoever has waited", async () => {
  const pace = createPace();
  const told: string[] = [];
  const tell = (name: string) => pace.turnFor("phone", [name]).then(() => told.push(name));
  await tell("friend");
  vi.advanceTimersByTime(HOUR);
  pace.noteRefusal("phone", MINUTE);
  // What friend spent ran out ten seconds after the first push, an hour ago. So all three rank by
  // when they came, and friend came first. By spending alone the two new names would rank at zero
  // and overtake. Only one leaves now, as the next has to wait a second more after a refusal.
  for (const name of ["friend", "one", "another"]) void tell(name);
  vi.advanceTimersByTime(MINUTE);
  // The timer grants the turn, but told is filled in a then callback, which needs a microtask to
  // run.
  await Promise.resolve();
  expect(told).toEqual(["friend", "friend"]);
});

test("a call rings at once, whatever else waits", async () => {
  answer = () => 429;
  await write(eve, 10);
  await eventually(() => server.logged.splice(0)).toHaveLength(1);
  answer = () => 201;
  const phone = await connect(eve);
  const call = { receiver: bob.number, isAudioCall: false, pushId: "CALL_1" };
  const { id } = recordFrom(recordFrom(await phone.ask("UPDATE_ACTIVE_CALL", call)).data);
  await phone.ask("REQUEST", { id, to: bob.number });
  await phone.ask("DELETE_CURRENT_CALL_RECORD", { callID: id });
  const types = () => pushes.to("bob").map(({ type }) => type);
  // The one Message is the push that was refused, which the service notes all the same.
  await eventually(types).toEqual(["Message", "call", "callOver"]);
});

const hasLeft = () => eventually(() => server.store.devices.isConnected(bob.number)).toBe(false);

test.each([
  ["has fetched it", true, 5],
  ["has lost its line again before it could fetch it", false, 6],
])("of what waited, a phone that %s is told so often", async (_, isFetched, times) => {
  await write(eve, 10);
  await eventually(() => toldOf(eve)).toBe(5);
  const phone = await connect(bob);
  // A message's created time is also its id. Once these are confirmed, nothing is left for the
  // waiting push to speak for. Unconfirmed, they bring one more when the line has gone: 5 + 1 = 6.
  if (isFetched) {
    const conversationId = createChatID(eve.number, bob.number);
    const waiting = server.store.inbox.waitingFor({ account: bob.number, udid: bob.udid });
    const ids = [...waiting].map(({ created: id }) => ({ id, conversationId }));
    await phone.ask("DELETE_MULTIPLE_MESSAGES", JSON.stringify(ids));
  }
  vi.advanceTimersByTime(10 * SECOND);
  expect(toldOf(eve)).toBe(5);
  phone.close();
  await hasLeft();
  vi.advanceTimersByTime(10 * SECOND);
  await settle();
  await eventually(() => toldOf(eve)).toBe(times);
});

test("what waited is told of although the phone's line dies in the commit in which it comes", async () => {
  await write(eve, 10);
  await eventually(() => toldOf(eve)).toBe(5);
  const { on } = Socket.prototype;
  const listening = vi.spyOn(Socket.prototype, "on").mockImplementation(function (
    this: Socket,
    event,
    listener,
  ) {
    // Test and server share a process, so this prototype is the server's too. The line is cut in a
    // microtask right after the server begins to listen for its end, and the real method still
    // registers the listener, so the server hears of it.
    if (event === "disconnect") queueMicrotask(() => this.disconnect(true));
    return on.call(this, event, listener);
  });
  await openRawSocket(server, bob).catch(() => {});
  listening.mockRestore();
  await settle();
  vi.advanceTimersByTime(10 * SECOND);
  await eventually(() => toldOf(eve)).toBe(6);
});

test("what waited is told of although the phone was here for a moment, and the newest is taken back then", async () => {
  await write(eve, 10);
  await eventually(() => toldOf(eve)).toBe(5);
  (await connect(bob)).close();
  await hasLeft();
  const [newest] = [
    ...server.store.inbox.waitingFor({ account: bob.number, udid: bob.udid }),
  ].reverse();
  // Its sender takes back the newest before the pause is over. The others are still unread, so one
  // push remains due.
  const content = JSON.stringify([newest?.created]);
  const erasure = { created: nextTime(), type: "deleteMessages", content };
  const phone = await connect(eve);
  await phone.ask("chatConfig", rawEnvelope(eve.number, bob.number, erasure));
  vi.advanceTimersByTime(10 * SECOND);
  await eventually(() => toldOf(eve)).toBe(6);
});
