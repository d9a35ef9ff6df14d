import { LIMITS } from "@server/limits";
import { openGroupKeys } from "@server/security/groupKeys";
import { readSettings } from "@server/settings";
import { ada, befriend, bob, chatId, connect, server, withAdaAndBob } from "@testing/raw/adaAndBob";
import { type Suggest, samplesOf } from "@testing/samples";
import { describe, expect, test } from "vitest";
import { isRecord, recordFrom } from "@/wire/json";

/** What somebody may have done to others in a day. */
const DAILY = Object.entries(LIMITS).flatMap(([name, limit]) =>
  "within" in limit && ["account", "pair"].includes(limit.per) ? [name] : [],
);
const UNHURRIED = { events: Infinity, workMs: Infinity, storedKbAmongMany: Infinity };
const TIMES = 30;

const IS_TIME = /^(created|time|upTo|chosenAt)$/;

/** The same once more, as if it had just been done. */
function anew(value: unknown, time: number): unknown {
  if (Array.isArray(value)) return value.map((item) => anew(item, time));
  if (!isRecord(value)) return value;
  const fields = Object.entries(value).map(([name, field]) => {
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
    groups.setMember(id, number, { standing: "joined", joinedAt: 1, isAdmin: true });
  }
  const post = { groupId: id, sender: bob.number, created: "1", type: "text", addedTime: "" };
  groupPosts.put({ ...post, file: null, body: {} });
  return id;
}

/** Has Ada do everything that many times, and gives what Bob hears of at more than half of them. */
async function heardOf(times: number) {
  const { store, dataFolder, socketEvents } = server;
  const keys = openGroupKeys({ ...readSettings({}), dataFolder }, store).create();
  const [doer, listener] = [await connect(ada), await connect(bob)];
  const loud: { name: string; sample: unknown }[] = [];
  let [time, groups] = [Date.now() - 1_000_000, 0];
  let groupId = "";
  const suggest: Suggest = (name) => [
    ...(/^(chat|conversation)Id$/.test(name) ? [chatId, groupId] : []),
    ...(name === "groupId" ? [groupId] : []),
    ...(name === "sealedFor" ? [store.accounts.get(bob.number).publicKey] : []),
    ...(/number|friend|^to$|userId|sender|receiver|admin/i.test(name) ? [bob.number] : []),
    ...["1", 1, true, "some.name"],
  ];
  // What takes everything away comes last, and is told once in each group.
  const events = socketEvents.filter(({ name }) => name !== "GROUP_REVERSE_PIN_TRGIGGERED");
  for (const { name, shape } of events) {
    const count = shape ? samplesOf(shape, suggest).length : 0;
    expect(count, `something to say in ${name}`).toBeGreaterThan(0);
    for (let index = 0; index < count; index++) {
      groupId = newGroup(groups++, keys);
      if (!store.conversations.chat(ada.number, chatId)) {
        store.conversations.open(ada.number, bob.number);
      }
      const sample = shape && samplesOf(shape, suggest)[index];
      listener.heard.splice(0);
      for (let done = 0; done < times; done++) doer.tell(name, anew(sample, time++));
      await doer.settle();
      await listener.settle();
      if (listener.heard.length > times / 2) loud.push({ name, sample });
    }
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
    const kinds = heard.map(({ name, sample }) =>
      `${name} ${recordFrom(sample).type ?? ""}`.trim(),
    );
    expect(new Set(kinds)).toEqual(new Set(UNASKED));
  });
});
