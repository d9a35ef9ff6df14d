import { expect, test } from "vitest";
import { MOST_BYTES, type Waiting } from "../../store/page";
import { sendChatByChat } from "./chatByChat";
import type { Connection } from "./connections";

const KB = 1024;

test("a crowd of strangers gets ahead of no friend, nor a friend's flood ahead of one stranger", () => {
  const strangers = Array.from({ length: 400 }, (_, index) => `stranger ${index}`);
  const sizes = { ...Object.fromEntries(strangers.map((name) => [name, 6 * KB])) };
  const waiting = Object.entries({ flood: 13 * KB * KB, ...sizes, friend: 100 * KB }).map(
    ([chat, bytes], index): Waiting => ({ chat, bytes, position: index + 1 }),
  );
  const order: string[] = [];
  const steps = sendChatByChat({ pageBytes: MOST_BYTES } as Connection, [
    {
      upTo: waiting.length,
      read: () => waiting,
      isAnswered: (chat) => !strangers.includes(chat),
      *send(positions) {
        order.push(...positions.map((position) => waiting[position - 1]?.chat ?? ""));
        return true;
      },
    },
  ]);
  while (!steps.next().done);
  expect(order.indexOf("friend")).toBeLessThan(3);
  expect(order.indexOf("flood")).toBeGreaterThan(10);
});
