/*
 * Makes Ada do to Bob what the server's socket events offer, over and over, and checks that
 * neither his phone, nor a slow line, nor a nearly full disk has to bear it without end.
 * `deedsOfAda` builds the deeds from the shapes of the events themselves, so that a new event is
 * covered without a test of its own. A deed has to be begun before it is repeated: `begin` gives
 * it a fresh group and sets the call, and `next` then puts a later time on each repetition.
 * `heardOf` serves the first two groups, while the others drive the deeds themselves.
 */
import { LIMITS } from "@server/limits";
import { openGroupKeys } from "@server/security/groupKeys";
import { readSettings } from "@server/settings";
import { takeFaults } from "@testing/faults";
import {
  ada,
  befriend,
  bob,
  chatId,
  connect,
  eventually,
  link,
  server,
  signUpEve,
  withAdaAndBob,
} from "@testing/raw/adaAndBob";
import { nextTime } from "@testing/raw/rawGroups";
import { type Credentials, type Heard, openRawSocket, rawEnvelope } from "@testing/raw/rawSocket";
import { type Suggest, samplesOf } from "@testing/samples";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { isRecord, recordFrom } from "@/wire/json";

/** What somebody may have done to others in a day. */
const DAILY = Object.entries(LIMITS).flatMap(([name, limit]) =>
  "within" in limit && ["account", "pair"].includes(limit.per) ? [name] : [],
);
/**
 * These would stop the repetitions before the daily limits do. They are spread after the daily
 * ones, so that they win if a name is in both.
 */
const UNHURRIED = { events: Infinity, workMs: Infinity, storedKbAmongMany: Infinity };
const TIMES = 30;

const IS_TIME = /^(created|time|upTo|chosenAt)$/;

/** The same once more, as if it had just been done. */
function anew(value: unknown, time: number): unknown {
  if (Array.isArray(value)) return value.map((item) => anew(item, time));
  if (!isRecord(value)) return value;
  const fields = Object.entries(value).map(([name, field]) => {
    // A time is replaced at whatever depth it stands, and everything else is kept. With 5 as the
    // time, `{ message: { created: "1", type: "text" } }` becomes `{ message: { created: 5, type:
    // "text" } }`.
    return [name, IS_TIME.test(name) ? time : anew(field, time)];
  });
  return Object.fromEntries(fields);
}

/** A group of the two, in which Bob has written. */
function newGroup(index: number, keys: { publicKey: string; sealedKey: string }): string {
  const { groups, groupPosts } = server.store;
  const id = String(1_700_000_000_000 + index);
  groups.create({ id, creator: ada.number, ...keys }, { groupName: "Ours" });
  for (const { number } of [ada, bob]) {
    // Both are admins, so that deeds which only an admin may do get through as well.
    groups.setMember(id, number, { standing: "joined", joinedAt: 1, isAdmin: true });
  }
  const post = { groupId: id, sender: bob.number, created: "1", type: "text", addedTime: "" };
  groupPosts.put({ ...post, file: null, body: {} });
  return id;
}

const wordOf = ({ number }: Credentials, created: string, content = "sealed") =>
  rawEnvelope(number, bob.number, { created, content });

/** All that Ada can do to Bob. Each time she begins, it is in a group of their own. */
function deedsOfAda(words: readonly string[] = []) {
  const { store, dataFolder, socketEvents } = server;
  const keys = openGroupKeys({ ...readSettings({}), dataFolder }, store).create();
  // The times begin 1000 seconds ago and go up by one millisecond with each message. So no two are
  // the same, and none lies in the future before a million have been sent.
  let [time, groups] = [Date.now() - 1_000_000, 0];
  // `begin` changes these two and `suggest` reads them, so samples made after it name the group
  // and the call of that deed.
  let [groupId, callId] = [newGroup(groups++, keys), "1"];
  // Offers values by the name of a field. What fits no pattern gets the plain values of the last
  // line, which all fields are offered.
  const suggest: Suggest = (name) => [
    ...(/^(chat|conversation)Id$/.test(name) ? [chatId, groupId] : []),
    ...(name === "groupId" ? [groupId] : []),
    ...(name === "id" ? [callId] : []),
    ...(name === "sealedFor" ? [store.accounts.get(bob.number).publicKey] : []),
    ...(/number|friend|^to$|userId|sender|receiver|admin/i.test(name) ? [bob.number] : []),
    ...[...words, "1", 1, true, "some.name"],
  ];
  // What takes everything away comes last, and is told once in each group.
  const events = socketEvents.filter(({ name }) => name !== "GROUP_REVERSE_PIN_TRGIGGERED");
  return events.flatMap(({ name, shape }) => {
    const count = shape ? samplesOf(shape, suggest).length : 0;
    // An event without a shape, or one for which no sample can be made, fails here instead of
    // being left out silently.
    expect(count, `something to say in ${name}`).toBeGreaterThan(0);
    return Array.from({ length: count }, (_, index) => ({
      name,
      begin(call = callId) {
        groupId = newGroup(groups++, keys);
        callId = call;
        // An earlier deed may have taken the chat away, and then the next one would find nothing
        // to act on.
        if (!store.conversations.chat(ada.number, chatId)) {
          store.conversations.open(ada.number, bob.number);
        }
        // The samples are made again because the ids have changed since they were counted. The
        // same index gives the same variant only as long as `suggest` offers equally many values.
        const sample = shape && samplesOf(shape, suggest)[index];
        return { sample, next: () => anew(sample, time++) };
      },
    }));
  });
}

/** Has Ada do everything that many times, and gives what Bob hears of at more than half of them. */
async function heardOf(times: number) {
  const [doer, listener] = [await connect(ada), await connect(bob)];
  const loud: { name: string; sample: unknown }[] = [];
  for (const { name, begin } of deedsOfAda()) {
    const { sample, next } = begin();
    listener.heard.splice(0);
    for (let done = 0; done < times; done++) doer.tell(name, next());
    // The order matters: first the server has to be through with all that Ada has said, and only
    // then can Bob's line be complete.
    await doer.settle();
    await listener.settle();
    // With 30 times, 16 are too many and 15 are not. With a single time, hearing of it once is
    // enough to be listed.
    if (listener.heard.length > times / 2) loud.push({ name, sample });
  }
  return loud;
}

describe("whatever is done over and over,", () => {
  withAdaAndBob({
    limits: { ...Object.fromEntries(DAILY.map((name) => [name, 1])), ...UNHURRIED },
  });

  test.each(["friend", "stranger"])("a %s hears of it a few times", async (who) => {
    if (who === "friend") befriend();
    expect(await heardOf(TIMES)).toEqual([]);
  });
});

describe("whoever has just flooded a friend", () => {
  // All limits are off but this one, which allows nothing at all, as if Ada had just used up her
  // share.
  withAdaAndBob({ limitsOff: "all", limits: { kbAtOnceByAddress: 0 } });

  /** Without asking `mayFollow`: a chat's erasure, parting with a group, and its new link, which has a limit of its own. */
  const UNASKED = [
    "convoConfig DELETEFOREVEYONE",
    "REVERSE_PIN_TRIGGERED",
    "REMOVE_USER_FROM_GROUP_USER",
    "getGrouplink",
  ];

  test("reaches him with nothing but what is never put off", async () => {
    befriend();
    const heard = await heardOf(1);
    // The log tells of the limit.
    server.logged.splice(0);
    // A deed is named by its event and the type in its sample, if there is one. Several samples
    // can share a name, hence the sets below.
    const kinds = heard.map(({ name, sample }) =>
      `${name} ${recordFrom(sample).type ?? ""}`.trim(),
    );
    expect(new Set(kinds)).toEqual(new Set(UNASKED));
  });
});

describe("on a slow line", () => {
  withAdaAndBob({ limitsOff: "all" });

  test("whatever somebody does, in ever new chats and calls and from ever new networks, a friend's word comes next", async () => {
    const eve = await signUpEve();
    const [phone, friend] = [await connect(bob), await connect(eve)];
    const homes = await Promise.all(
      [1, 2, 3, 4].map((home) => {
        const extraHeaders = { "X-Forwarded-For": `192.0.2.${home}` };
        return openRawSocket(server, ada, {}, { extraHeaders });
      }),
    );
    const answer = () =>
      server.store.conversations.updateMember(chatId, bob.number, { hasWritten: true });
    const readOn = phone.stopReading();
    // Bob's phone has stopped reading, and this large word goes ahead, so that what follows piles
    // up behind it.
    await friend.ask("chatConfig", wordOf(eve, "1", "x".repeat(90_000)));
    phone.heard.length = 0;
    // On a busy machine all this takes so long that a silent line would be cut.
    const talking = setInterval(() => phone.tell("UPDATE_SENT_STATUS"), 1000);
    onTestFinished(() => clearInterval(talking));
    for (const { name, begin } of deedsOfAda()) {
      for (const home of homes) {
        befriend();
        const call = { receiver: bob.number, isAudioCall: true, pushId: nextTime() };
        // Each round has a new call, whose id goes to `begin`, so that the samples speak of a call
        // that exists.
        const { data } = recordFrom(await home.ask("UPDATE_ACTIVE_CALL", call));
        const { next } = begin(String(recordFrom(data).id));
        answer();
        await home.ask(name, next());
      }
    }
    await friend.ask("chatConfig", wordOf(eve, "2"));
    readOn();
    const isWord = ({ payload }: Heard) => {
      const { from, message } = recordFrom(payload);
      return from === eve.number && recordFrom(message).created === "2";
    };
    await eventually(() => phone.heard.some(isWord)).toBe(true);
    // All that Bob's phone hears before Eve's second word. If that is too much, the message of the
    // failure lists the names of the events.
    const ahead = phone.heard.slice(0, phone.heard.findIndex(isWord)).map(({ event }) => event);
    expect(ahead.length, [...new Set(ahead)].join()).toBeLessThan(5);
    for (const { close } of homes) close();
  });
});

describe("while the disk is nearly full", () => {
  withAdaAndBob({ limitsOff: "all", limits: { lastKbByAddress: 0, lastKbAmongMany: 0 } });

  test("nothing that somebody does over and over takes up more of it", async () => {
    const { db } = server.store;
    // Pages in use: the first number less the second, such as 120 pages of which 20 are free,
    // which makes 100. SQLite fills free pages again before the file grows, so they don't count.
    const pages = () =>
      ["page_count", "freelist_count"]
        .map((name) => Number(Object.values(db.get(z.looseObject({}), `PRAGMA ${name}`) ?? {})[0]))
        .reduce((all, free) => all - free);
    vi.spyOn(server.store, "bytesFree").mockReturnValue(100 * 1024 ** 2);
    befriend();
    // Neither of these linked devices connects in this test, so whatever is meant for them stays
    // in the database.
    for (const person of [ada, bob]) link(person);
    const doer = await connect(ada);
    const greedy: unknown[] = [];
    for (const { name, begin } of deedsOfAda(["x".repeat(20_000), "x".repeat(500)])) {
      const { sample, next } = begin();
      const before = pages();
      for (let done = 0; done < TIMES; done++) doer.tell(name, next());
      await doer.settle();
      // More than one page for each repetition is too much: 30 times may add 30 pages, but not 31.
      if (pages() - before > TIMES)
        greedy.push({ name, type: recordFrom(sample).type, pages: pages() - before });
    }
    takeFaults();
    server.logged.length = 0;
    expect(greedy).toEqual([]);
  });
});
