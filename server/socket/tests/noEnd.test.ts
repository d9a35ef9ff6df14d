import { LIMITS } from "@server/limits";
import { openGroupKeys } from "@server/security/groupKeys";
import { readSettings } from "@server/settings";
import { ada, befriend, bob, chatId, connect, server, withAdaAndBob } from "@testing/raw/adaAndBob";
import { type Suggest, samplesOf } from "@testing/samples";
import { expect, test } from "vitest";
import { isRecord } from "@/wire/json";

/** What somebody may have done to others in a day. */
const DAILY = Object.entries(LIMITS).flatMap(([name, limit]) =>
  "within" in limit && ["account", "pair"].includes(limit.per) ? [name] : [],
);
const UNHURRIED = { events: Infinity, workMs: Infinity, storedKbAmongMany: Infinity };
const TIMES = 30;

withAdaAndBob({
  limits: { ...Object.fromEntries(DAILY.map((name) => [name, 1])), ...UNHURRIED },
});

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

test.each(["friend", "stranger"])(
  "whatever is done over and over, a %s hears of it a few times",
  async (who) => {
    if (who === "friend") befriend();
    const { store, dataFolder, socketEvents } = server;
    const keys = openGroupKeys({ ...readSettings({}), dataFolder }, store).create();
    const [doer, listener] = [await connect(ada), await connect(bob)];
    const loud: string[] = [];
    let [time, groups] = [Date.now() - 1_000_000, 0];
    let groupId = "";
    const suggest: Suggest = (name) => [
      ...(/^(chat|conversation)Id$/.test(name) ? [chatId, groupId] : []),
      ...(name === "groupId" ? [groupId] : []),
      ...(/number|friend|^to$|userId|sender|receiver|admin/i.test(name) ? [bob.number] : []),
      ...["1", 1, true, "some.name"],
    ];
    // What takes everything away comes last, and is told once in each group.
    const events = socketEvents.filter(({ name }) => name !== "GROUP_REVERSE_PIN_TRGIGGERED");
    for (const { name, shape } of events) {
      const count = shape ? samplesOf(shape, suggest).length : 0;
      for (let index = 0; index < count; index++) {
        groupId = newGroup(groups++, keys);
        if (!store.conversations.chat(ada.number, chatId)) {
          store.conversations.open(ada.number, bob.number);
        }
        const sample = shape && samplesOf(shape, suggest)[index];
        listener.heard.splice(0);
        for (let done = 0; done < TIMES; done++) doer.tell(name, anew(sample, time++));
        await doer.settle();
        await listener.settle();
        if (listener.heard.length > TIMES / 2) loud.push(`${name} ${JSON.stringify(sample)}`);
      }
    }
    expect(loud).toEqual([]);
  },
);
