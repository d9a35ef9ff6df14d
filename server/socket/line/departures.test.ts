import { EventEmitter } from "node:events";
import type { Socket } from "socket.io";
import { expect, test } from "vitest";
import { createDepartures } from "./departures";

test("what is said in a call waits for its turn also as the phone is greeted, unless the call is over", () => {
  const wire = Object.assign(new EventEmitter(), {
    sendPacket: (type: string) => wire.emit("packetCreate", { type }),
  });
  const departures = createDepartures(wire as unknown as Socket["conn"]);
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
  isOver = true;
  departures.leaveToGreeting();
  expect(left).toEqual(["flood"]);
  expect(departures.waiting()).toBe(100_000);
  departures.hearAnswer();
  expect(left).toEqual(["flood", "call"]);
});
