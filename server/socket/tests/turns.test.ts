/*
 * Tests how the server shares its time among those who want something from it. The first tests
 * drive turns, errands and lanes directly, with work that blocks for a known time or notes its
 * name, and read the order from those notes. Later ones start a whole server and reach it through
 * raw sockets or bare TCP connections. Subscribers to `stretches`, which all tests here share,
 * have to be taken off again when their test finishes. The checks rest on order, counts and
 * ratios, as plain durations differ between machines.
 */
import { once } from "node:events";
import { connect, type Socket } from "node:net";
import { startTestServer, type TestServer } from "@testing/network/server";
import { signUpRaw } from "@testing/raw/rawApi";
import { addDevice, openRawSocket, PATIENCE, rawEnvelope } from "@testing/raw/rawSocket";
import { newStore } from "@testing/store";
import { expect, onTestFinished, test, vi } from "vitest";
import { recordFrom } from "@/wire/json";
import { SOCKET_PATH } from "@/wire/socket/auth";
import { openGroupKeys } from "../../security/groupKeys";
import { createLimiter } from "../../security/limiter";
import { GREETING } from "../../security/workLine";
import { readSettings } from "../../settings";
import type { Steps } from "../../steps";
import { stretches } from "../../stretches";
import { SECOND } from "../../time";
import type { Connection } from "../line/connections";
import { createErrands } from "../turns/errands";
import { createLanes } from "../turns/lanes";
import { createTurns } from "../turns/turns";

/**
 * Blocks the thread on purpose, since a timer would let other work in between. With 0 it returns
 * at its first comparison.
 */
function workFor(ms: number): void {
  const until = performance.now() + ms;
  while (performance.now() < until);
}

async function openTurns() {
  const store = await newStore();
  return createTurns(store, (_, error) => {
    throw error;
  });
}

/**
 * Callers share one address unless they name another, so different accounts are neighbours by
 * default.
 */
const asker = (account: string, address = "192.0.2.1") => ({ account, address });

test("after a long turn the others wait for the next commit, in order, and none is forgotten", async () => {
  const turns = await openTurns();
  const heard: string[] = [];
  const turn = (name: string, ms: number) => ({
    what: name,
    work() {
      heard.push(name);
      workFor(ms);
      turns.afterCommit(() => heard.push(`${name} told`));
    },
    onFailure(error: unknown) {
      throw error;
    },
  });
  turns.take(turn("slow", 100));
  turns.take(turn("next", 0));
  await expect.poll(() => heard.length).toBe(4);
  // `slow told` stands before `next`, which shows that a commit came between the two turns. Had
  // they shared one, both names would come before both of the told entries.
  expect(heard).toEqual(["slow", "slow told", "next", "next told"]);
});

test("what is patient lets all others pass, and comes to its end all the same", async () => {
  const turns = await openTurns();
  const served: string[] = [];
  const take = (what: string, isPatient = false) =>
    turns.take({
      ...{ what, isPatient },
      work() {
        served.push(what);
        workFor(30);
      },
      onFailure(error) {
        throw error;
      },
    });
  for (let count = 0; count < 6; count++) take("repeat", true);
  for (let count = 0; count < 4; count++) take("word");
  await expect.poll(() => served.length).toBe(10);
  // If the two kinds alternate, the four words stand at 1, 3, 5 and 7, so the last is just below 8
  // and the repeats left over come at the end.
  expect(served.lastIndexOf("word")).toBeLessThan(8);
  expect(served.slice(0, 3)).toEqual(["repeat", "word", "repeat"]);
});

test("whoever causes errands without end holds up nobody's, and what is asked for again is done once", async () => {
  const errands = createErrands(await openTurns(), (_, error) => {
    throw error;
  });
  const done: string[] = [];
  function* steps(name: string): Steps {
    // Gives way three times before the errand counts as done, so that others can go on between its
    // steps.
    for (let step = 0; step < 3; step++) yield undefined;
    done.push(name);
  }
  for (let index = 0; index < 20; index++) {
    errands.run(asker("eve"), `${index}`, () => steps("eve's"));
    // Twenty different /56 networks, each with an account of its own, that have only their first
    // 48 bits in common.
    const home = `2001:db8:1:${index}00::/56`;
    errands.run(asker(`${index}`, home), "key", () => steps("a network's"));
  }
  for (let times = 0; times < 3; times++) errands.run(asker("ada"), "key", () => steps("ada's"));
  expect(["eve", "ada"].map(errands.hasMany)).toEqual([true, false]);
  // Eve's 20, the 20 from the networks and a single one for Ada make 41, although Ada asked three
  // times.
  await expect.poll(() => done.length).toBe(41);
  expect(done.indexOf("ada's")).toBeLessThan(5);
  expect(errands.hasMany("eve")).toBe(false);
});

test("however often an errand is asked for while it runs, it only runs once more, after that", async () => {
  const errands = createErrands(await openTurns(), (_, error) => {
    throw error;
  });
  const heard: string[] = [];
  function* makeSpace(writes: number): Steps {
    heard.push("begins");
    for (let write = 0; write < writes; write++) {
      // Asks for the very errand that is running. Account and key stay the same through all 40
      // requests and only the address changes, so they come down to one further run, which writes
      // nothing and so asks for no more.
      errands.run(asker("eve", `${write}`), "space", () => makeSpace(0));
      yield undefined;
    }
    heard.push("ends");
  }
  errands.run(asker("eve"), "space", () => makeSpace(40));
  await expect.poll(() => heard.length).toBe(4);
  expect(heard).toEqual(["begins", "ends", "begins", "ends"]);
});

/** Of one network. `take` gives an account an event that takes so long, and `served` has the names of those that are done. */
async function openLanes() {
  const turns = await openTurns();
  const onFailure = (error: unknown) => {
    throw error;
  };
  const errands = createErrands(turns, (_, error) => onFailure(error));
  const lanes = createLanes(createLimiter({ limits: {}, limitsOff: null }), turns, errands);
  const served: string[] = [];
  let commits = 0;
  const count = (stretch: unknown) => {
    // Commits are known by the beginning of their name. If that name changes, this has to follow,
    // or the count stays at 0 and an upper bound on it is met without meaning anything.
    if (String(recordFrom(stretch).what).startsWith("a commit")) commits += 1;
  };
  stretches.subscribe(count);
  onTestFinished(() => void stretches.unsubscribe(count));
  function take(account: string, ms: number, what = "word", name = account): void {
    // Only these fields are filled in, and the cast hides the rest: code that reads another field
    // of the connection finds it undefined here.
    const connection = {
      ...asker(account),
      line: { network: "192.0.2.1", isTrusted: true },
      socket: { connected: true },
    } as Connection;
    function work(): boolean {
      workFor(ms);
      served.push(name);
      return false;
    }
    lanes.take(connection, 0, { what, work, onFailure });
  }
  return { take, served, commits: () => commits };
}

test("a long post is sealed for its readers within its turn, so that a commit doesn't take in dozens", async () => {
  const { server, phone, person } = await openPhone();
  const { store, dataFolder } = server;
  const groupId = "1700000000000";
  const keys = openGroupKeys({ ...readSettings({}), dataFolder }, store).create();
  store.groups.create({ id: groupId, creator: person.number, ...keys }, { groupName: "Crowd" });
  const readers = Array.from({ length: 20 }, (_, index) => {
    store.accounts.create(numberOf(index), "key", { userName: "Somebody" });
    return addDevice(store, numberOf(index), "primary");
  });
  for (const { number } of [person, ...readers]) {
    store.groups.setMember(groupId, number, { standing: "joined", joinedAt: 1 });
  }
  for (const reader of readers) {
    const { socket, close } = await openRawSocket(server, reader);
    socket.offAny();
    onTestFinished(close);
  }
  const took = { turns: 0, commits: 0 };
  const note = (stretch: unknown) => {
    const { what, ms } = recordFrom(stretch);
    if (what === "GROUP_CONFIG") took.turns += Number(ms);
    else if (String(what).startsWith("a commit")) took.commits += Number(ms);
  };
  stretches.subscribe(note);
  onTestFinished(() => void stretches.unsubscribe(note));
  for (let created = 1_700_000_000_001; created <= 1_700_000_000_020; created++) {
    const message = { type: "text", created: String(created), content: "x".repeat(90_000) };
    const post = { type: "CREATE_MESSAGE", groupId, message };
    expect(await phone.ask("GROUP_CONFIG", post)).toMatchObject({ status: "ok" });
  }
  // A ratio depends less on the speed of the machine than a duration would. With 60 ms in turns
  // and 100 ms in commits it is 0.6 and passes; 30 against 100 gives 0.3 and fails, as the commits
  // would then do too much of the work.
  expect(took.turns / took.commits).toBeGreaterThan(0.4);
});

test("where dozens behind one address write again and again, whoever has had little goes first", async () => {
  const { take, served } = await openLanes();
  const crowd = Array.from({ length: 60 }, (_, index) => numberOf(index));
  for (const account of crowd) take(account, 10);
  // The whole crowd must have had its 10 ms before the second round, so that the two who come
  // later have had less than anyone in it.
  await expect.poll(() => served.length).toBe(crowd.length);
  for (const account of crowd) take(account, 10);
  await expect.poll(() => served.length).toBeGreaterThan(crowd.length);
  take("newcomer", 10);
  take("writer", 0);
  const before = served.length;
  await expect.poll(() => served.length).toBe(2 * crowd.length + 2);
  // Places count from the moment the two came in: with 65 served by then, a writer at index 68
  // gives 3.
  const [writer, newcomer] = ["writer", "newcomer"].map((name) => served.indexOf(name) - before);
  expect(writer).toBeLessThan(10);
  expect(newcomer).toBeLessThan(20);
});

test("a phone that comes back with much to say isn't held up by its own words, which keep their order", async () => {
  const { take, served, commits } = await openLanes();
  const neighbours = ["a", "b", "c"];
  for (const neighbour of neighbours) take(neighbour, 19);
  take("phone", 3, GREETING, "greeting");
  const words = Array.from({ length: 40 }, (_, index) => `word ${index}`);
  for (const word of words) take("phone", 0, "word", word);
  await expect.poll(() => served.length).toBe(44);
  const own = served.filter((name) => !neighbours.includes(name));
  expect(own).toEqual(["greeting", ...words]);
  // There are 44 events in all, so this leaves room for about one commit each, but not for
  // several.
  expect(commits()).toBeLessThan(50);
});

async function openPhone() {
  const server = await startTestServer();
  // Vitest runs these hooks in reverse order, so the phone is closed before the server stops.
  onTestFinished(() => server.stop());
  const person = await signUpRaw(server);
  const phone = await openRawSocket(server, person);
  onTestFinished(phone.close);
  return { server, phone, person };
}

async function openLines({ port, url }: TestServer, count: number): Promise<Socket[]> {
  // Nothing is written here, so that a caller can send all its requests in one go once the server
  // knows every line.
  const lines = Array.from({ length: count }, () => connect(port, "127.0.0.1"));
  await Promise.all(lines.map((line) => once(line, "connect")));
  // The server has them all by now, too.
  await (await fetch(url)).text();
  return lines;
}

const numberOf = (index: number) => String(200_000_000 + index);

/**
 * The last item is joined on as a second line break, which makes the blank line that ends the
 * headers. The forwarded address is up to the caller, so one machine can stand for many.
 */
const upgradeFrom = (address: string) =>
  [
    `GET ${SOCKET_PATH}/?EIO=4&transport=websocket HTTP/1.1`,
    "Host: yarvo",
    `X-Forwarded-For: ${address}`,
    "Connection: Upgrade",
    "Upgrade: websocket",
    "Sec-WebSocket-Version: 13",
    "Sec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==",
    "\r\n",
  ].join("\r\n");

/** A text of 126 bytes or more, as a browser frames it. */
const frameOf = (text: string) =>
  Buffer.concat([
    Buffer.from([0x81, 0xfe, text.length >> 8, text.length & 255, 0, 0, 0, 0]),
    Buffer.from(text),
  ]);

/** What each look at the clock takes, in milliseconds. */
const TICK = 0.1;

test("however much phones repeat to a server that was put back, whoever writes waits for little of it", async () => {
  // Accounts are charged by the clock, so a pause of this process would pass for the work of whoever it hits.
  let now = performance.now();
  // Each look moves the clock by 0.1 ms, however long it really took. Ten looks cost 1 ms, so what
  // is charged follows the number of looks and not the speed of the machine.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => {
    now += TICK;
    return now;
  });
  onTestFinished(() => clock.mockRestore());
  const { server } = await openPhone();
  const { store } = server;
  const ada = await signUpRaw(server);
  const writer = await openRawSocket(server, ada);
  const [reader = "", ...others] = Array.from({ length: 101 }, (_, index) => numberOf(index));
  store.accounts.create(reader, "key", {});
  addDevice(store, reader, "primary");
  store.contacts.befriend(reader, ada.number, "Ada");
  const crowd = await Promise.all(
    others.map(async (number) => {
      store.accounts.create(number, "key", {});
      store.contacts.befriend(reader, number, "Friend");
      return { number, phone: await openRawSocket(server, addDevice(store, number, "primary")) };
    }),
  );
  for (const { phone } of crowd) onTestFinished(phone.close);
  // The phones have settled before the spy on `put` is set, so that what came with their
  // connecting isn't counted.
  await Promise.all(crowd.map(({ phone }) => phone.settle()));
  const put = vi.spyOn(store.inbox, "put");
  const repeats = crowd.flatMap(({ number, phone }) =>
    Array.from({ length: 20 }, (_, index) => {
      const envelope = rawEnvelope(number, reader, { created: String(index + 1) });
      return phone.ask("chatConfig", { ...envelope, isPendingMessage: true, pushData: null });
    }),
  );
  const waited: number[] = [];
  while (put.mock.calls.length < repeats.length) {
    // Begins at 1000, above the 1 to 20 of the repeats, so that the search below can't take a
    // repeat for a word of the writer.
    const created = String(1000 + waited.length);
    const word = writer.ask("chatConfig", rawEnvelope(ada.number, reader, { created }));
    await writer.testLine();
    const before = put.mock.calls.length;
    await word;
    // With 300 calls at the look before and the word at index 312, twelve others were put ahead of
    // it.
    const place = put.mock.calls.findIndex(([, item]) => item.created === created);
    waited.push(place - before);
  }
  // The loop ends at 2000 puts, some of which are the writer's own, so a few repeats can still be
  // open here.
  for (const answer of await Promise.all(repeats)) expect(answer).toMatchObject({ status: "ok" });
  // Those who have had as little as the writer are served first if they came first: once or twice each, and not twenty times.
  expect(Math.max(...waited)).toBeLessThan(2 * crowd.length);
  expect(waited.filter((others) => others > 20).length).toBeLessThan(waited.length / 3);
});

test("hundreds who open a socket at once hold up nobody who has one", async () => {
  const { server, phone } = await openPhone();
  const lines = await openLines(server, 400);
  let answered = 0;
  for (const line of lines) {
    line.once("data", () => {
      answered += 1;
    });
    line.write(upgradeFrom("192.0.2.1"));
  }
  await phone.settle();
  // How many of the 400 had their answer by the time the connected phone had settled. Fewer than
  // 200 means that it came through before half of them were done.
  const before = answered;
  await expect.poll(() => answered).toBe(lines.length);
  for (const line of lines) line.destroy();
  expect(before).toBeLessThan(200);
});

test("whoever opens sockets without end keeps nobody out who shares his address", async () => {
  const server = await startTestServer({ limits: { socketOpeningsByAddress: 1 } });
  onTestFinished(server.stop);
  onTestFinished(() => void vi.useRealTimers());
  const phone = await signUpRaw(server);
  // Without fake timers this holds only `Date` still. Timers and sockets go on, but no time passes
  // for whatever reads the date until the test moves it.
  vi.setSystemTime(Date.now());
  const lines = await openLines(server, 4);
  for (const line of lines) line.write(upgradeFrom("192.0.2.1"));
  await Promise.race(lines.map((line) => once(line, "data")));
  // Whoever has hung up takes nobody's turn.
  for (const line of lines) line.destroy();
  const extraHeaders = { "X-Forwarded-For": "192.0.2.1" };
  // Not awaited yet: the one opening that the limit allows is used up, and the clock has to move
  // before this can resolve.
  const neighbour = openRawSocket(server, phone, {}, { extraHeaders });
  await (await fetch(server.url)).text();
  // Makes the next opening due. It has to go to the neighbour and not to one of the three lines
  // that hung up while they waited.
  vi.setSystemTime(Date.now() + SECOND);
  const socket = await neighbour;
  onTestFinished(socket.close);
  await socket.settle();
});

test("those who wait for a socket leave connections for whatever else their neighbours do", async () => {
  const limits = { socketOpeningsByAddress: 1, socketsWantedByAddress: 3 };
  const server = await startTestServer({ limits });
  onTestFinished(server.stop);
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(Date.now());
  const lines = await openLines(server, 6);
  const answers: string[] = [];
  for (const line of lines) {
    // In `HTTP/1.1 400 Bad Request` the status stands at 9 to 11. Other chunks give other text,
    // which the filter below passes over.
    line.on("data", (chunk) => answers.push(String(chunk).slice(9, 12)));
    line.write(upgradeFrom("192.0.2.1"));
  }
  await expect.poll(() => answers.filter((status) => status === "400")).toHaveLength(3);
  for (const line of lines) line.destroy();
  // Three are refused, yet the log has a single entry.
  expect(server.logged).toEqual([expect.stringContaining("SOCKETS_WANTED_BY_ADDRESS")]);
});

test("what a phone says just before it leaves is still served", async () => {
  const { server, phone } = await openPhone();
  const served: unknown[] = [];
  const note = (_: unknown, name: unknown) => void served.push(name);
  // Takes the place of the removal, so nothing is deleted and just the second argument is kept,
  // here the id of the message.
  vi.spyOn(server.store.inbox, "removeHandedOver").mockImplementation(note);
  const words = Array.from({ length: 20 }, (_, index) => `${index}`);
  for (const messageId of words) phone.tell("DELETE_USER_PRIVACY", { messageId });
  // Closes without waiting for any answer, while the 20 words may still be on their way. They have
  // to come out complete and in the order in which they were told.
  phone.close();
  await expect.poll(() => served).toEqual(words);
});

test("nothing remembers an event by a name that its sender has made up", async () => {
  const { phone } = await openPhone();
  const names: unknown[] = [];
  const note = (stretch: unknown) => names.push(recordFrom(stretch).what);
  stretches.subscribe(note);
  onTestFinished(() => void stretches.unsubscribe(note));
  await phone.ask("made up");
  await phone.settle();
  // Shows that the listener heard something, as an empty list would satisfy the next check too.
  expect(names).toContain("UPDATE_SENT_STATUS");
  expect(names).not.toContain("made up");
});

test("whoever asks for a socket that nobody serves is hung up on", async () => {
  const { server } = await openPhone();
  const [line] = await openLines(server, 1);
  // `resume` reads and drops what comes in. A socket whose data stays unread doesn't get to its
  // end, and `closed` would remain false.
  line?.resume().write(upgradeFrom("192.0.2.1").replace(SOCKET_PATH, "/nowhere"));
  await expect.poll(() => line?.closed).toBe(true);
});

test("of hundreds of phones that come back at once, only as many are let in as can be greeted", async () => {
  const { server } = await openPhone();
  const { store } = server;
  const lines = await openLines(server, 300);
  let letIn = 0;
  let greeted = 0;
  let most = 0;
  // Taken before the spy replaces it, or the mock would call itself without end.
  const { listOf } = store.conversations;
  vi.spyOn(store.conversations, "listOf").mockImplementation((account) => {
    workFor(5);
    // Compares first and counts this greeting afterwards: with 12 let in and 4 greeted, 8 are
    // still to be greeted, this phone among them.
    most = Math.max(most, letIn - greeted++);
    return listOf(account);
  });
  for (const [index, line] of lines.entries()) {
    const userNumber = numberOf(index);
    store.accounts.create(userNumber, "key", {});
    const { udid: deviceUdid, token } = addDevice(store, userNumber, "primary");
    line.once("data", () =>
      line.write(frameOf(`40${JSON.stringify({ userNumber, deviceUdid, token })}`)),
    );
    line.on("data", (sent) => {
      // `4` is a message of Engine.IO and `0` the connect packet of Socket.IO. With a `sid` it is
      // the server's word that the phone is in.
      if (sent.includes('40{"sid"')) letIn += 1;
    });
    // Each phone has its own address, so that they don't count as neighbours: index 299 gives
    // 10.0.1.43.
    line.write(upgradeFrom(`10.0.${index >> 8}.${index & 255}`));
  }
  await expect.poll(() => greeted, { timeout: PATIENCE }).toBe(lines.length);
  for (const line of lines) line.destroy();
  expect(most).toBeLessThan(150);
});

test("whoever has no connection yet gets one, however many others want theirs and however much there is to do", async () => {
  const { server, phone } = await openPhone();
  const { store } = server;
  const { transaction } = store;
  let commits = 0;
  vi.spyOn(store, "transaction").mockImplementation((work) => {
    // A transaction inside another has no commit of its own, so only the outermost is counted and
    // takes the 20 ms.
    if (!store.db.isInTransaction()) {
      commits += 1;
      workFor(20);
    }
    return transaction(work);
  });
  let isOver = false;
  async function keepBusy(): Promise<void> {
    while (!isOver) await phone.settle();
  }
  // Two loops, so that one can have work with the server while the other still awaits its answer.
  const work = Promise.all([keepBusy(), keepBusy()]);

  const others = Array.from({ length: 100 }, () => connect(server.port, "127.0.0.1"));
  const newcomer = connect(server.port, "127.0.0.1");
  newcomer.write("GET / HTTP/1.1\r\nHost: yarvo\r\n\r\n");
  await once(newcomer, "data");
  const waited = commits;
  isOver = true;
  // Lets both loops run out before the test ends and the server stops, so that no `settle` is left
  // without an answer.
  await work;
  for (const line of [...others, newcomer]) line.destroy();
  // Were one connection taken in after each commit, the newcomer, who comes after 100 others,
  // would have waited for about 100 commits.
  expect(waited).toBeLessThan(25);
});
