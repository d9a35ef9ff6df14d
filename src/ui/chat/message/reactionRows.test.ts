/*
 * Checks how stored reaction rows are merged with the message's own reaction map.
 */
import { FRIEND, ME, OTHER } from "@testing/database";
import { expect, test } from "vitest";
import { reactorsOf } from "./reactionRows";

test("whoever reacted is listed once and as the bubble shows it, though the table is old", () => {
  const rows = [
    { sender: FRIEND, emoji: "heart", time: "1" },
    { sender: ME, emoji: "heart", time: "2" },
    { sender: "taken back", emoji: "like", time: "3" },
  ];
  // ME went from heart to like, so the old row is dropped and ME returns from the map without a
  // time.
  expect(reactorsOf(rows, { like: [OTHER, ME], heart: [FRIEND] })).toEqual([
    { sender: FRIEND, emoji: "heart", time: "1" },
    { sender: OTHER, emoji: "like", time: null },
    { sender: ME, emoji: "like", time: null },
  ]);
});
