/*
 * Floods a line with parcels and checks how much leaves ahead of somebody who says little, and
 * what stays behind once a phone is greeted. Each test has a line of its own on a fake wire:
 * parcels leave at once until 64 KB are on their way, then wait until `hearAnswer` is called in
 * place of a pong. The `leave` callbacks record what went, in order or in bytes, and the waits are
 * measured on that record, not in time. Two tests run random mixes through `playMix` and compare
 * its longest wait with a bound, while the others play fixed scenes.
 */
import { EventEmitter } from "node:events";
import type { Socket } from "socket.io";
import { expect, test } from "vitest";
import { createRandom } from "../../../soak/random";
import { createDepartures } from "./departures";
import { originOf, STRANGERS } from "./takers";

const KB = 1024;

/** A line on which nothing has arrived until `hearAnswer` is called. */
function openDepartures() {
  // A question counts as asked only once `packetCreate` is heard. The emitter passes that on
  // before `sendPacket` returns; without it `hearAnswer` would find nothing to answer, and what
  // waits would never go.
  const wire = Object.assign(new EventEmitter(), {
    sendPacket: (type: string) => wire.emit("packetCreate", { type }),
  });
  return createDepartures(wire as unknown as Socket["conn"]);
}

/**
 * A crowd floods the line in chats of its own: with long messages or short ones, one at a time or many, some always under
 * another name. Meanwhile Bob says something now and then. Gives how much had left by then that came behind his words.
 */
function playMix(seed: number, ownBytes: number) {
  const { below, pick } = createRandom(seed);
  const departures = openDepartures();
  const longest = pick([2, 4, 20, 60, 100]) * KB;
  const crowd = Array.from({ length: 2 + below(12) }, (_, index) => ({
    ...{ name: `${index}`, share: `share ${below(8)}`, waiting: 0 },
    sizes: pick([[longest], [300], [300, 2000, longest]]),
    atOnce: pick([1, 4]),
    isRenamed: below(8) === 0,
  }));
  // He may have a share to himself or sit in that of a flooder, and then has to divide it.
  const bobsShare = pick(["Bob's", ...crowd.map(({ share }) => share)]);
  let [left, names] = [0, 0];
  const say = (chat: string, share: string, bytes: number, onLeave: () => void) =>
    departures.add({
      ...{ chat, bytes, from: () => [share, share, chat] as const },
      leave() {
        // Called before the bytes are added, so a message's own size is no part of its wait.
        onLeave();
        left += bytes;
        return true;
      },
    });
  let longestWait = 0;
  let saidAt = Number.POSITIVE_INFINITY;
  let nextAt = 200 * KB;
  for (let answers = 0; answers < 200; answers++) {
    for (const one of crowd) {
      // While the line has room, a message leaves within `add` and its callback lowers `waiting`
      // again, so this goes on until the line is full and `atOnce` messages really wait.
      while (one.waiting < one.atOnce) {
        one.waiting += 1;
        const name = one.isRenamed ? `${one.name} ${names++}` : one.name;
        say(name, one.share, pick(one.sizes), () => {
          one.waiting -= 1;
        });
      }
    }
    if (left > nextAt) {
      // Both are set before he speaks, since his words may leave within `say`, and what the
      // callback sets then has to last. Infinity keeps him from speaking again while he waits.
      saidAt = left;
      nextAt = Number.POSITIVE_INFINITY;
      say("Bob", bobsShare, ownBytes, () => {
        longestWait = Math.max(longestWait, left - saidAt);
        saidAt = Number.POSITIVE_INFINITY;
        // He says less than his share.
        nextAt = left + 4 * crowd.length * ownBytes;
      });
    }
    departures.hearAnswer();
  }
  // His last words may still wait at the end. If none do, `saidAt` is infinite, and the difference
  // changes nothing.
  longestWait = Math.max(longestWait, left - saidAt);
  // Starts at one for Bob's own chat. Whoever is renamed has a new chat for each message, so as
  // many as he has waiting at once.
  const chatsAmong = (some: typeof crowd) =>
    some.reduce((sum, it) => sum + (it.isRenamed ? it.atOnce : 1), 1);
  const shares = new Set([bobsShare, ...crowd.map(({ share }) => share)]).size;
  const sharers = chatsAmong(crowd.filter(({ share }) => share === bobsShare));
  // With 20 KB of his own, three shares and two chats in his, 20 * 3 * 2 gives 120 KB.
  return { longestWait, longest, chats: chatsAmong(crowd), fairWait: ownBytes * shares * sharers };
}

test("whatever others say, a word waits for two long messages and a short one of each chat at most", () => {
  for (let seed = 0; seed < 60; seed++) {
    const { longestWait, longest, chats } = playMix(seed, 300);
    // With 20 KB as the longest and five chats, 2 * 20 + 5 * 4 gives 60 KB.
    const most = 2 * longest + chats * Math.min(longest, 4 * KB);
    expect.soft(longestWait, `in mix ${seed}`).toBeLessThanOrEqual(most);
  }
});

test("nor does a long message wait for more than its share of the line and the longest of each chat", () => {
  for (let seed = 0; seed < 60; seed++) {
    const { longestWait, longest, chats, fairWait } = playMix(seed, 20 * KB);
    expect.soft(longestWait, `in mix ${seed}`).toBeLessThanOrEqual(fairWait + chats * longest);
  }
});

test("who shares an address with a flood, or comes late, waits neither for that nor for strangers", () => {
  const departures = openDepartures();
  const left: string[] = [];
  const say = (chat: string, share: string, bytes: number) =>
    departures.add({
      ...{ chat, bytes, from: () => [share, `${share} home`, `${share} home ${chat}`] as const },
      leave: () => left.push(chat) > 0,
    });
  const flood = (count: number) => {
    for (let at = 0; at < count; at++) say("flood", "home", 10_000);
  };
  // Seven of these fill the window, as 70,000 bytes exceed 65,536, and the rest wait. The second
  // flood makes sure that some still wait when the neighbour speaks.
  flood(50);
  while (left.length < 40) departures.hearAnswer();
  flood(20);
  for (let at = 0; at < 300; at++) say(`stranger ${at}`, STRANGERS, 12_000);
  for (const chat of ["neighbour", "friend", "neighbour"]) {
    const before = left.length;
    say(chat, chat === "friend" ? "elsewhere" : "home", 300);
    // Searched from `before` on, since the neighbour speaks twice and his first words are already
    // in the list.
    while (!left.includes(chat, before)) departures.hearAnswer();
    expect(left.indexOf(chat, before) - before).toBeLessThan(3);
    while (left.length < before + 10) departures.hearAnswer();
  }
});

const numbered = (count: number, name: string) =>
  Array.from({ length: count }, (_, index) => `${name} ${index}`);

test.each([
  [
    "one person's words in sixty groups hold up nobody whom the receiver has answered",
    { crowd: ["Eve"], groups: numbered(60, "group"), isKnown: true },
  ],
  [
    "a busy group of fifty holds up no quiet one",
    { crowd: numbered(50, "member"), groups: ["busy"], isKnown: false },
  ],
])("%s", (_, { crowd, groups, isKnown }) => {
  const departures = openDepartures();
  const left: string[] = [];
  const say = (account: string, chat: string, isAnswered = false) =>
    departures.add({
      ...{ chat, bytes: 300 },
      from: () =>
        originOf({ network: account, account }, "Ada", { isKnown: isAnswered, isInGroup: true }),
      leave: () => left.push(chat) > 0,
    });
  // Of these, 219 leave at once and 2781 wait, enough to outlast both quiet chats.
  for (let said = 0; said < 3000; said++) {
    say(crowd[said % crowd.length] ?? "", groups[said % groups.length] ?? "");
  }
  for (const quiet of ["quiet", "as quiet"]) {
    const begun = left.length;
    while (left.length < begun + 475) departures.hearAnswer();
    const before = left.length;
    say(`Bob in ${quiet}`, quiet, isKnown);
    while (!left.includes(quiet)) departures.hearAnswer();
    // One answer may let dozens go, so places in the list are compared, not answers.
    expect(left.indexOf(quiet) - before).toBeLessThan(3);
  }
});

test("whoever writes much in one chat holds up no other with a long message there", () => {
  const departures = openDepartures();
  const left: string[] = [];
  const say = (author: string, chat: string, bytes: number) =>
    departures.add({
      ...{ chat, bytes, from: () => [author, author, author] as const },
      leave: () => left.push(`${author} in ${chat}`) > 0,
    });
  const flood = () => {
    for (let count = 0; count < 500; count++) say("Eve", "pair", 300);
  };
  // Larger than the window, so it leaves at once and all that follows has to wait.
  say("Eve", "pair", 70_000);
  flood();
  // Bob's words come behind these in the same chat, which keeps its order, so they can't leave
  // before Eve's long message has.
  say("Eve", "group", 20_000);
  say("Bob", "group", 300);
  for (let answers = 0; answers < 20; answers++) {
    flood();
    departures.hearAnswer();
  }
  expect(left.slice(0, 100)).toContain("Bob in group");
});

test("what is said in a call waits for its turn also as the phone is greeted, unless the call is over", () => {
  const departures = openDepartures();
  const left: string[] = [];
  const add = (chat: string, isCurrent?: () => boolean) =>
    departures.add({
      ...{ chat, bytes: 100_000, from: () => [chat, chat, chat] as const },
      ...(isCurrent && { isCurrent }),
      leave: () => left.push(chat) > 0,
    });
  let isOver = false;
  // The line is empty, so this leaves and fills it. The four after it wait.
  add("flood");
  add("message");
  add("ended call", () => !isOver);
  add("call", () => true);
  add("declined call", () => false);
  departures.dropPast("declined call");
  // Three calls waited with 100,000 bytes each, and the declined one is gone. The ended one still
  // counts, as `dropPast` looks at one chat alone.
  expect(departures.waiting).toEqual({ words: 100_000, inCalls: 200_000 });
  isOver = true;
  departures.leaveToGreeting();
  // The greeting brings the message again, so it is dropped here, and so is the call that has
  // ended meanwhile. The other call stays until the next answer.
  expect(left).toEqual(["flood"]);
  expect(departures.waiting).toEqual({ words: 0, inCalls: 100_000 });
  departures.hearAnswer();
  expect(left).toEqual(["flood", "call"]);
});

test("a line that is left to a greeting is asked, since that waits for its answer", () => {
  const departures = openDepartures();
  departures.leaveToGreeting();
  departures.leaveToGreeting();
  // The second call finds a question open and asks no other, so only one answer is expected.
  expect([1, 2].map(departures.hearAnswer)).toEqual([true, false]);
});
