/*
 * Checks how reactorsOf joins the table's rows with the message's own map.
 */
import { FRIEND, ME, OTHER } from "@testing/database";
import { expect, test } from "vitest";
import { reactorsOf } from "./reactionRows";

test("whoever reacted is listed once, though the table lacks some of them", () => {
  const rows = [
    { sender: FRIEND, emoji: "heart", time: "1" },
    { sender: ME, emoji: null, time: "2" },
  ];
  // ME is left out although the map has ME under like: the row without an emoji wins.
  expect(reactorsOf(rows, { like: [OTHER, ME], heart: [FRIEND] })).toEqual([
    { sender: FRIEND, emoji: "heart", time: "1" },
    { sender: OTHER, emoji: "like", time: null },
  ]);
});
