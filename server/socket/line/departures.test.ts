import { EventEmitter } from "node:events";
import type { Socket } from "socket.io";
import { expect, test } from "vitest";
import { createDepartures, STRANGERS } from "./departures";

/** A line on which nothing has arrived until `hearAnswer` is called. */
function openDepartures() {
  const wire = Object.assign(new EventEmitter(), {
    sendPacket: (type: string) => wire.emit("packetCreate", { type }),
  });
  return createDepartures(wire as unknown as Socket["conn"]);
}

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
  flood(50);
  while (left.length < 40) departures.hearAnswer();
  flood(20);
  for (let at = 0; at < 300; at++) say(`stranger ${at}`, STRANGERS, 12_000);
  for (const chat of ["neighbour", "friend", "neighbour"]) {
    const before = left.length;
    say(chat, chat === "friend" ? "elsewhere" : "home", 300);
    while (!left.includes(chat, before)) departures.hearAnswer();
    expect(left.indexOf(chat, before) - before).toBeLessThan(3);
    while (left.length < before + 10) departures.hearAnswer();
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
  say("Eve", "pair", 70_000);
  flood();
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
  add("flood");
  add("message");
  add("ended call", () => !isOver);
  add("call", () => true);
  add("declined call", () => false);
  departures.dropPast("declined call");
  expect(departures.waiting).toEqual({ words: 100_000, inCalls: 200_000 });
  isOver = true;
  departures.leaveToGreeting();
  expect(left).toEqual(["flood"]);
  expect(departures.waiting).toEqual({ words: 0, inCalls: 100_000 });
  departures.hearAnswer();
  expect(left).toEqual(["flood", "call"]);
});

test("a line that is left to a greeting is asked, since that waits for its answer", () => {
  const departures = openDepartures();
  departures.leaveToGreeting();
  departures.leaveToGreeting();
  expect([1, 2].map(departures.hearAnswer)).toEqual([true, false]);
});
