/*
 * Checks the order in which `sendChatByChat` lets waiting chats leave. Entries are served from
 * memory, each sent position is translated back to its chat's name, and the tests compare where
 * those names first turn up.
 */
import { expect, test } from "vitest";
import { MOST_BYTES, type Waiting } from "../../store/page";
import { sendChatByChat } from "./chatByChat";
import type { Connection } from "./connections";

const KB = 1024;

/** Gives the chats in the order in which they leave. */
function orderOf(given: Omit<Waiting, "position">[], strangers: readonly string[] = []): string[] {
  // Positions start at 1, so the third entry has position 3 and is found again at index 2.
  const waiting = given.map((it, index) => ({ ...it, position: index + 1 }));
  const order: string[] = [];
  // The receiving account is Ada, which matters where a group entry's author is Ada too.
  const steps = sendChatByChat({ pageBytes: MOST_BYTES, account: "Ada" } as Connection, [
    {
      upTo: waiting.length,
      read: () => waiting,
      isAnswered: (chat) => !strangers.includes(chat),
      *send(positions) {
        // One name for each position, so a chat with several entries may appear repeatedly.
        order.push(...positions.map((position) => waiting[position - 1]?.chat ?? ""));
        return true;
      },
    },
  ]);
  // A generator does nothing until it is asked, so it is run to its end before the order is read.
  while (!steps.next().done);
  return order;
}

test("a crowd of strangers gets ahead of no friend, nor a friend's flood ahead of one stranger", () => {
  const strangers = Array.from({ length: 400 }, (_, index) => `stranger ${index}`);
  const sizes = { ...Object.fromEntries(strangers.map((name) => [name, 6 * KB])) };
  // The flood is 13 MB and stands first, the 400 strangers make 2400 KB together, and the friend
  // comes last, at position 402.
  const waiting = Object.entries({ flood: 13 * KB * KB, ...sizes, friend: 100 * KB });
  const order = orderOf(
    waiting.map(([chat, bytes]) => ({ chat, bytes })),
    strangers,
  );
  expect(order.indexOf("friend")).toBeLessThan(3);
  expect(order.indexOf("flood")).toBeGreaterThan(10);
});

test("whoever floods many groups gets ahead of no friend, also where that one writes in a group with him", () => {
  // Sixty groups of 20 KB, 1200 KB in all, stand ahead of the friend, yet share one author.
  const flood = Array.from({ length: 60 }, (_, at) => {
    return { chat: `group ${at}`, author: "Eve", bytes: 20 * KB };
  });
  const order = orderOf([
    ...flood,
    { chat: "friend", bytes: 50 * KB },
    { chat: "common", author: "Eve", bytes: KB },
    { chat: "common", author: "Bob", bytes: 50 * KB },
  ]);
  expect(order.indexOf("friend")).toBeLessThan(5);
  expect(order.indexOf("common")).toBeLessThan(8);
});

test("whoever talks much in common groups waits no longer with his personal words, nor do the owner's own groups", () => {
  // A personal chat bears the other person's name, so "Bob" below is the same person as the author
  // of these thirty groups.
  const groupsOf = (author: string) =>
    Array.from({ length: 30 }, (_, at) => ({ chat: `${author} ${at}`, author, bytes: 10 * KB }));
  const order = orderOf([
    ...groupsOf("Bob"),
    ...groupsOf("Ada"),
    { chat: "Bob", bytes: 60 * KB },
    { chat: "others", author: "Eve", bytes: 100 * KB },
  ]);
  const others = order.indexOf("others");
  expect(order.indexOf("Bob")).toBeLessThan(others);
  // "Ada 29" is the last listed of the owner's groups.
  expect(order.indexOf("Ada 29")).toBeLessThan(others);
});
