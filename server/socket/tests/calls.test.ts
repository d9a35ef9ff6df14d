/*
 * Plays calls between raw sockets and checks which phone hears what. A call is opened with
 * UPDATE_ACTIVE_CALL, which yields its id, rings with REQUEST and is answered through
 * UPDATE_CALL_STATUS; openCall, ring and answer wrap these steps and have to be used in that
 * order. From then on CALL and ONCONFIGCHANGE pass between the two phones, and the end is told as
 * callFinished. Timers are run out by hand instead of being waited for. The last blocks set up
 * limits of their own, and a test that runs into a limit empties server.logged when it is done.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import {
  ada,
  befriend,
  bob,
  connect,
  eventually,
  heardBy,
  link,
  OK,
  server,
  toAda,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { refused, signUpRaw } from "@testing/raw/rawApi";
import type { RawSocket } from "@testing/raw/rawSocket";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { recordFrom } from "@/wire/json";

withAdaAndBob();
beforeEach(befriend);

const OFFER = { type: "offer", sdp: "v=0" };

/**
 * Opens a call without letting it ring. The fields can replace any of the defaults, and a new
 * pushId makes it a new call: with the same one, the same caller gets the same id again.
 */
const openCall = async (caller: RawSocket, fields = {}) => {
  const call = { receiver: bob.number, isAudioCall: true, pushId: "CALL_1", ...fields };
  return String(recordFrom(recordFrom(await caller.ask("UPDATE_ACTIVE_CALL", call)).data).id);
};

async function ring(caller: RawSocket, fields = {}): Promise<string> {
  const id = await openCall(caller, fields);
  // The fields go into opening the call only; the request itself is always addressed to Bob.
  await caller.ask("REQUEST", { id, to: bob.number });
  return id;
}

const answer = (callee: RawSocket, id: string) =>
  callee.ask("UPDATE_CALL_STATUS", { id, status: "accepted" });

describe("who makes whose phone ring", () => {
  // The last column says whether Bob's phone rings. ring() opens an audio call, so turning off
  // video calls alone changes nothing.
  test.each([
    ["a friend", () => {}, true],
    ["a friend, by video only", () => allow({ allowVideoCalls: "DISABLED" }), true],
    ["a friend while calls are off", () => allow({ allowCalls: "DISABLED" }), false],
    ["somebody blocked", () => server.store.contacts.block(bob.number, ada.number), false],
    ["somebody who has blocked", () => server.store.contacts.block(ada.number, bob.number), false],
    ["a stranger", () => server.store.contacts.unfriend(bob.number, ada.number), false],
    [
      "a stranger to whom everybody may call",
      () => strangerTo({ allowCalls: "ALLOW_EVERYONE" }),
      true,
    ],
  ])("%s", async (_, arrange, rings) => {
    // Has to run before the call is opened, as that is what it's meant to influence.
    arrange();
    const [caller, callee] = [await connect(ada), await connect(bob)];
    // The caller can't tell the difference.
    expect(await ring(caller)).toMatch(/^\d{30,}$/);
    expect(await heardBy(callee, "REQUEST")).toHaveLength(rings ? 1 : 0);
  });

  // Being allowed to open a call isn't enough: the block counts again when the phone is to ring.
  // The caller still gets OK and so learns nothing of it.
  test("nobody rings with a call that he opened before he was blocked", async () => {
    const [caller, callee] = [await connect(ada), await connect(bob)];
    const id = await openCall(caller);
    server.store.contacts.block(bob.number, ada.number);
    expect(await caller.ask("REQUEST", { id, to: bob.number })).toEqual(OK);
    expect(await heardBy(callee, "REQUEST")).toEqual([]);
  });

  // Declared below the table that uses it, which works because the table's functions run only
  // after the whole describe block has been read.
  const allow = (settings: Parameters<typeof server.store.accounts.update>[1]) =>
    server.store.accounts.update(bob.number, settings);
  const strangerTo = (settings: Parameters<typeof allow>[0]) => {
    server.store.contacts.unfriend(bob.number, ada.number);
    allow(settings);
  };
});

test("a call is relayed between its two phones alone, in order, under their true names", async () => {
  const eve = await signUpRaw(server, "Eve");
  const [a, b, c] = [await connect(ada), await connect(bob), await connect(eve)];
  // A second device of Bob's, which rings along with the first until one of them answers.
  const tablet = await connect(link(bob));
  const id = await ring(a);
  expect(await heardBy(tablet, "REQUEST")).toMatchObject([
    { from: ada.number, data: { id, isAudioCall: true, caller: { name: "Ada" } } },
  ]);

  // Nothing passes before somebody has answered, and nobody else can answer or end it.
  await a.ask("CALL", { to: bob.number, sdp: OFFER });
  expect(await answer(c, id)).toMatchObject(refused("not_possible"));
  await c.ask("DELETE_CURRENT_CALL_RECORD", { callID: id });
  expect(await answer(b, id)).toEqual(OK);
  // The first device to answer has the call. The other one is refused and told that the call is
  // finished, so that it stops ringing.
  expect(await answer(tablet, id)).toMatchObject(refused("not_possible"));
  expect(await heardBy(tablet, "ONCONFIGCHANGE")).toMatchObject([
    { action: "callFinished", from: ada.number, id },
  ]);

  const candidates = ["1", "2", "3"].map((candidate) => ({ candidate }));
  for (const candidate of candidates) {
    // Eve claims to be Ada, and the tablet speaks for Bob though it isn't the device that
    // answered. Neither may get through.
    await c.ask("CALL", { to: bob.number, from: ada.number, candidate });
    await tablet.ask("CALL", { to: ada.number, candidate });
    // Not awaited, so that the three candidates are under way together and their order is put to
    // the test. The false number has to be replaced by Ada's true one.
    void a.ask("CALL", { to: bob.number, from: "111111111", candidate });
  }
  const heard = candidates.map((candidate) => ({ from: ada.number, id, candidate }));
  // Lists have to be of equal length even with toMatchObject, so this also shows that neither the
  // early offer nor Eve's candidates reached Bob.
  await eventually(() => b.payloadsOf("CALL")).toMatchObject(heard);
  expect(await heardBy(tablet, "CALL")).toEqual([]);
  expect(await heardBy(a, "CALL")).toEqual([]);

  await b.ask("UPDATE_CALL_STATUS", { id, status: "completed" });
  await eventually(() => a.payloadsOf("ONCONFIGCHANGE")).toMatchObject([
    { action: "callFinished", from: bob.number, id },
  ]);
  expect(server.store.calls.latest(bob.number, 5, 0)).toMatchObject([{ id, status: "completed" }]);
});

test("a caller whom nobody has answered can't go on talking to the phone", async () => {
  const [a, b] = [await connect(ada), await connect(bob)];
  // Opened only: the call neither rings nor is it answered.
  await openCall(a);
  const toggle = { action: "micToggle", to: bob.number };
  for (let said = 0; said < 200; said++) await a.ask("ONCONFIGCHANGE", toggle);
  // Of 200 words fewer than half may arrive, so an unanswered call can't serve as a free line to
  // somebody's phone.
  expect((await heardBy(b, "ONCONFIGCHANGE")).length).toBeLessThan(100);
});

test("what one says in a running call has an end, far beyond what phones say", async () => {
  const [a, b] = [await connect(ada), await connect(bob)];
  await answer(b, await ring(a));
  const offer = (length: number) => ({
    to: bob.number,
    sdp: { type: "offer", sdp: "x".repeat(length) },
  });
  // A single description of 17,000 characters is refused, while one of 15,000 passes.
  expect(await a.ask("CALL", offer(17_000))).toMatchObject(refused("invalid_request"));
  for (let said = 0; said < 20; said++) await a.ask("CALL", offer(15_000));
  // Twenty times 15,000 characters are sent and nine arrive, 135,000 in all. The tenth would have
  // made it 150,000.
  expect(await heardBy(b, "CALL")).toHaveLength(9);
  // The word that ends the call still has to get through when nothing else does, or Bob's phone
  // would stay in it.
  await a.ask("ONCONFIGCHANGE", { action: "callFinished", to: bob.number });
  await eventually(() => b.payloadsOf("ONCONFIGCHANGE")).toMatchObject([
    { action: "callFinished" },
  ]);
  // The log tells of the limit.
  server.logged.splice(0);
});

test("a call that was declined stops ringing everywhere, and the caller hears why", async () => {
  const [a, b, tablet] = [await connect(ada), await connect(bob), await connect(link(bob))];
  const id = await ring(a);
  // As an app answers by itself during another call.
  await b.askBare("ONCONFIGCHANGE", { action: "userBusy", to: ada.number, from: bob.number });
  const [busy] = await heardBy(a, "ONCONFIGCHANGE");
  // The phone sent no id with its answer; the server adds that of the call.
  expect(busy).toMatchObject({ action: "userBusy", from: bob.number, id });
  expect(await heardBy(tablet, "ONCONFIGCHANGE")).toMatchObject([{ action: "callFinished", id }]);
  expect(await answer(tablet, id)).toMatchObject(refused("not_possible"));
});

test("a late word about one call leaves the next alone", async () => {
  const [a, b] = [await connect(ada), await connect(bob)];
  const first = await ring(a);
  await a.ask("DELETE_CURRENT_CALL_RECORD", { callID: first });
  // A new pushId, as otherwise the server would hand back the first call's id.
  const second = await ring(a, { pushId: "CALL_2" });
  const late = { action: "userBusy", to: ada.number, id: first };
  await b.ask("ONCONFIGCHANGE", late);
  // The late word still reaches Ada, but under the id of the first call, so her phone can tell
  // that the second isn't meant.
  expect(await heardBy(a, "ONCONFIGCHANGE")).toMatchObject([{ action: "userBusy", id: first }]);
  expect(await answer(b, second)).toEqual(OK);
});

test("whoever was thrown out of a call can ring the other one at once", async () => {
  const [a, b] = [await connect(ada), await connect(bob)];
  const id = await ring(a);
  await answer(b, id);
  const call = { receiver: ada.number, isAudioCall: true, pushId: "CALL_2" };
  // For the server the first call still runs. That Bob opens a new one shows that he has left it,
  // so it is ended and Ada is told.
  await b.ask("UPDATE_ACTIVE_CALL", call);
  expect(await heardBy(a, "ONCONFIGCHANGE")).toMatchObject([{ action: "callFinished", id }]);
  const log = server.store.calls.latest(bob.number, 5, 0);
  // Searched for among several entries, since the log may hold the new call as well.
  expect(log).toContainEqual(expect.objectContaining({ id, status: "completed" }));
});

test("two phones talk on while another one of the account rings", async () => {
  const [a, b, tablet] = [await connect(ada), await connect(bob), await connect(link(bob))];
  const id = await ring(a);
  await answer(b, id);
  // Bob's other device calls Ada while her call with his phone is running.
  await ring(tablet, { receiver: ada.number, pushId: "CALL_2" });
  await a.ask("CALL", { to: bob.number, sdp: OFFER });
  // Ada names no call, and what she says still goes to the device she is talking to.
  expect(await heardBy(b, "CALL")).toMatchObject([{ id, sdp: OFFER }]);
});

test("the end of a call is told also when the server has restarted meanwhile", async () => {
  const id = await ring(await connect(ada));
  await answer(await connect(bob), id);
  await server.restart();
  const [a, b] = [await connect(ada), await connect(bob)];
  // The id alone has to be enough: both lines are new, and the server has to know the call from
  // before its restart.
  await a.ask("UPDATE_CALL_STATUS", { id, status: "completed" });
  expect(await heardBy(b, "ONCONFIGCHANGE")).toMatchObject([{ action: "callFinished", id }]);
  expect(server.store.calls.latest(bob.number, 5, 0)).toMatchObject([{ status: "completed" }]);
});

test("a phone that connects is offered what still rings, until its caller calls anew", async () => {
  const a = await connect(ada);
  const id = await ring(a, { isAudioCall: false });
  const b = await connect(bob);
  // An audio flag of false arrives as the number 0.
  expect(b.payloadsOf("GET_PENDING_CALL")[0]).toMatchObject({
    data: [{ id, from: ada.number, callerName: "Ada", isAudioCall: 0 }],
  });
  // The same pushId gives the same id, so a request repeated by the app doesn't become a second
  // call.
  expect(await ring(a)).toBe(id);
  const next = await ring(a, { pushId: "CALL_2" });
  // The new call replaces the one that rang, and a phone that was already offered the old one is
  // told to drop it.
  expect(await heardBy(b, "ONCONFIGCHANGE")).toMatchObject([{ action: "callFinished", id }]);
  expect((await connect(bob)).payloadsOf("GET_PENDING_CALL")[0]).toMatchObject({
    data: [{ id: next }],
  });
});

test("however many ring, a phone that connects is offered the first few", async () => {
  const ids: string[] = [];
  for (let index = 0; index < 10; index++) {
    // Each call comes from a newly linked device, because a second call from the same one would
    // end its first.
    ids.push(await ring(await connect(link(ada)), { pushId: `CALL_${index}` }));
  }
  const [offered] = (await connect(bob)).payloadsOf("GET_PENDING_CALL");
  const first = ids.slice(0, 3).map((id) => ({ id }));
  expect(offered).toMatchObject({ data: first });
});

test("however many strangers ring, a phone is told first what it rings for, and then who of his people calls", async () => {
  const phone = await connect(bob);
  // Having written to Ada is what puts her ahead of the strangers below, who are in Bob's contacts
  // too.
  await phone.ask("chatConfig", toAda("1"));
  const ids: string[] = [];
  for (let index = 0; index < 5; index++) {
    const stranger = await signUpRaw(server, "Mob");
    // Entered on Bob's side alone, which is enough for the stranger's call to ring.
    server.store.contacts.befriend(bob.number, stranger.number, "Mob");
    ids.push(await ring(await connect(stranger)));
  }
  const id = await ring(await connect(ada));
  // The fifth request, counted from 0, is that of the last stranger, whose call has the id ids[4].
  const { from } = recordFrom(phone.payloadsOf("REQUEST").at(4));
  await phone.ask("ONCONFIGCHANGE", { action: "callUiShowed", id: ids[4], to: from });
  const [offered] = (await connect(bob)).payloadsOf("GET_PENDING_CALL");
  // Three are offered out of six: the one the phone shows, then Ada's, though it came last, and
  // then the oldest of the strangers.
  expect(offered).toMatchObject({ data: [{ id: ids[4] }, { id }, { id: ids[0] }] });
});

test("a phone that was away as another answered, or as its call ended, hears of that when it connects", async () => {
  const [a, b] = [await connect(ada), await connect(bob)];
  const id = await ring(a);
  await answer(b, id);
  const ended = { action: "callFinished", id };
  // The device is linked only after the answer, and still hears that the call was taken elsewhere.
  expect(await heardBy(await connect(link(bob)), "ONCONFIGCHANGE")).toMatchObject([
    { ...ended, from: ada.number, data: { isElsewhere: true } },
  ]);
  a.close();
  // Closing takes a moment to reach the server. Until then it would tell the end of the call to a
  // line that is no longer there.
  await eventually(() => server.store.devices.isConnected(ada.number)).toBe(false);
  await b.ask("UPDATE_CALL_STATUS", { id, status: "completed" });
  expect(await heardBy(await connect(ada), "ONCONFIGCHANGE")).toMatchObject([
    { ...ended, from: bob.number },
  ]);
});

/** Lets the server's timers of this length run out. */
function watchTimers() {
  // The spy only records, and the real timers go on. It has to be set up before the action whose
  // timer is to run out.
  const timers = vi.spyOn(globalThis, "setTimeout");
  onTestFinished(() => timers.mockRestore());
  return (seconds: number) => {
    // Takes the calls out of the record, so each timer is run by hand at most once. Those
    // cancelled meanwhile are in it too, so the server's work has to find out for itself whether
    // it is still due.
    for (const [work, ms] of timers.mock.calls.splice(0)) {
      if (ms === 1000 * seconds && typeof work === "function") work();
    }
  };
}

test("a caller who has vanished stops ringing, and one who is back in time doesn't", async () => {
  const runOut = watchTimers();
  const [a, b] = [await connect(ada), await connect(bob)];
  const id = await ring(a);
  a.close();
  await eventually(() => server.store.devices.isConnected(ada.number)).toBe(false);
  const back = await connect(ada);
  // Runs the timer set when Ada vanished. As she is connected again, the call has to go on
  // ringing.
  runOut(30);
  expect(await heardBy(b, "ONCONFIGCHANGE")).toEqual([]);

  back.close();
  await eventually(() => server.store.devices.isConnected(ada.number)).toBe(false);
  runOut(30);
  await eventually(() => b.payloadsOf("ONCONFIGCHANGE")).toMatchObject([
    { action: "callFinished", id },
  ]);
  // Nobody had answered, so the log has it as missed and not as completed.
  expect(server.store.calls.latest(bob.number, 5, 0)).toMatchObject([{ id, status: "missed" }]);
});

test("two phones that were out of the server's reach for long talk on, and hear of the end", async () => {
  const runOut = watchTimers();
  const phones = [await connect(ada), await connect(bob)] as const;
  const id = await ring(phones[0]);
  await answer(phones[1], id);
  for (const phone of phones) phone.close();
  for (const { number } of [ada, bob]) {
    await eventually(() => server.store.devices.isConnected(number)).toBe(false);
  }
  // The same 30 seconds that end a ringing call leave an answered one alone, since the two phones
  // may be talking without the server.
  runOut(30);
  const [a, b] = [await connect(ada), await connect(bob)];
  for (const phone of [a, b]) expect(await heardBy(phone, "ONCONFIGCHANGE")).toEqual([]);
  await a.ask("UPDATE_CALL_STATUS", { id, status: "completed" });
  expect(await heardBy(b, "ONCONFIGCHANGE")).toMatchObject([{ action: "callFinished", id }]);
});

test("a call that rings for a minute ends, and one that runs doesn't", async () => {
  const runOut = watchTimers();
  const [a, b] = [await connect(ada), await connect(bob)];
  await answer(b, await ring(a));
  runOut(60);
  expect(await heardBy(a, "ONCONFIGCHANGE")).toEqual([]);
  await ring(a, { pushId: "CALL_2" });
  // Opening the second call has ended the first, and Bob was told so. That word is removed here,
  // so that the one awaited below can only come from the timer.
  b.heard.length = 0;
  runOut(60);
  await eventually(() => b.payloadsOf("ONCONFIGCHANGE")).toMatchObject([
    { action: "callFinished" },
  ]);
});

describe("whoever has just flooded a friend", () => {
  // An allowance of 0 stands for one that a flood has used up.
  withAdaAndBob({ limits: { kbAtOnceByAddress: 0 } });
  beforeEach(befriend);

  test("still reaches him by a call: calls have limits of their own", async () => {
    const [a, b] = [await connect(ada), await connect(bob)];
    await ring(a);
    expect(await heardBy(b, "REQUEST")).toHaveLength(1);
  });
});

describe("behind an address from which somebody rings on and on", () => {
  withAdaAndBob({ limits: { callsInARowByAddress: 5 } });
  beforeEach(befriend);

  test("others still get through", async () => {
    const a = await connect(ada);
    const call = { receiver: bob.number, isAudioCall: true };
    const place = (caller: RawSocket, pushId: number) =>
      caller.ask("UPDATE_ACTIVE_CALL", { ...call, pushId: String(pushId) });
    // Five calls, numbered 0 to 4, are let through, and the sixth is refused.
    for (let count = 0; count < 5; count++) expect(await place(a, count)).toMatchObject(OK);
    expect(await place(a, 5)).toMatchObject(refused("too_many_requests"));
    // Eve comes from the same address as Ada, whose calls have used it up, and can still place her
    // first one.
    expect(await place(await connect(await signUpRaw(server, "Eve")), 6)).toMatchObject(OK);
    // The log tells of the limit.
    server.logged.splice(0);
  });
});

describe("however many accounts have opened his public link", () => {
  withAdaAndBob({ limits: { callsUnanswered: 5 } });
  beforeEach(befriend);

  test("his phone rings only a few times in a minute, and for whom he knows", async () => {
    const call = { receiver: bob.number, isAudioCall: true, pushId: "CALL_1" };
    const callee = await connect(bob);
    for (let count = 0; count < 8; count++) {
      const stranger = await signUpRaw(server, `Eve ${count}`);
      // Opening Bob's link puts a stranger into his contacts; here that is written straight into
      // the store.
      server.store.contacts.befriend(bob.number, stranger.number, stranger.number);
      await ring(await connect(stranger));
    }
    // Eight have tried, and the limit of 5 calls without an answer lets five of them ring.
    expect(await heardBy(callee, "REQUEST")).toHaveLength(5);
    const friend = await connect(ada);
    // Even Ada is refused as long as Bob has never written to her: being a contact alone doesn't
    // set her apart from the strangers.
    expect(await friend.ask("UPDATE_ACTIVE_CALL", call)).toMatchObject(
      refused("too_many_requests"),
    );
    // With one message from Bob to her she counts as somebody he knows, and hers becomes the sixth
    // call to ring.
    await callee.ask("chatConfig", toAda("1"));
    await ring(friend);
    expect(await heardBy(callee, "REQUEST")).toHaveLength(6);
    // The log tells of the limit.
    server.logged.splice(0);
  });
});

describe("one call after the other", () => {
  // One caller places 120 calls here without a pause, which the limit mustn't stop.
  withAdaAndBob({ limits: { callsInARow: 1000 } });
  beforeEach(befriend);

  test("leaves nothing long in the memory, though the phone that rings stays for months", async () => {
    setFlagsFromString("--expose-gc");
    // The flag is set while the process runs, and a context created after that has gc among its
    // globals. So the tests needn't be started with a special option.
    const collect: () => void = runInNewContext("gc");
    const { number: account, udid } = bob;
    server.store.pushAddresses.set({ account, udid }, "sealed");
    // Stays connected through all the calls, so that anything kept for as long as its line lives
    // adds up.
    const callee = await connect(bob);
    const caller = await connect(ada);
    async function callOften(times: number): Promise<number> {
      for (let count = 0; count < times; count++) {
        const id = await openCall(caller, { pushId: `CALL_${count}` });
        // Each offer has 32,000 characters and starts with its own number, so no two are the same
        // string.
        await caller.ask("REQUEST", { id, callerOffer: String(count).padEnd(32_000, "v=0 ") });
        // The test's own socket keeps what it hears, and that would be counted as the server's
        // memory.
        callee.heard.length = 0;
      }
      collect();
      return process.memoryUsage().heapUsed;
    }
    // The first twenty calls warm things up, so that what is set up just once doesn't count as
    // growth.
    const before = await callOften(20);
    // Allows 1,600,000 bytes for 100 calls. Keeping every offer would take at least 3,200,000, at
    // one byte per character.
    expect((await callOften(100)) - before).toBeLessThan(100 * 16_000);
  });
});
