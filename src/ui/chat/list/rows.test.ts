/*
 * Checks what neighbours decide about a row, on small chats that are written oldest first and
 * reversed for rowsOf, which takes the newest first.
 */
import { expect, test } from "vitest";
import { messageFrom } from "@/wire/records/message";
import { rowsOf } from "./rows";

function at(day: number, clock: string, user: string, type = "text") {
  // Without a zone this is local time, as are the days in rowsOf, so midnight falls alike wherever
  // the tests run.
  const time = String(new Date(`2025-03-0${day}T${clock}`).getTime());
  return messageFrom({ created: time, time, user, type });
}

test("midnight, a pause and another sender each end a run", () => {
  const written = [
    at(1, "23:58:00", "ada"),
    at(1, "23:59:30", "ada"),
    at(1, "23:59:50", "ada"),
    at(2, "00:00:10", "ada"),
    at(2, "00:00:20", "ben"),
    at(3, "09:00:00", "ben", "marketing"),
  ];
  const shapes = rowsOf(written.toReversed()).map((row) =>
    [row.opensDay && "day", row.isFirstInRun && "first", row.showArrow && "tail", row.gap]
      .filter((mark) => mark !== false)
      .join(" "),
  );
  // Ninety seconds end the first run without adding a gap, and twenty don't end the second.
  expect(shapes).toEqual([
    "day first tail 16",
    "first 0",
    "tail 0",
    "day first tail 16",
    "first tail 16",
    "first tail 16",
  ]);
});

test("a group names a sender again after a notice and on a new day, with room below the day", () => {
  const written = [
    at(1, "10:00:00", "ada"),
    at(1, "11:00:00", "ada", "sticker"),
    at(1, "12:00:00", "ada", "missedCall"),
    at(1, "13:00:00", "ada"),
    at(2, "10:00:00", "ada"),
    at(2, "10:01:00", "ben", "multiImages"),
    at(2, "10:02:00", "ben"),
  ];
  const rows = rowsOf(written.toReversed(), true);
  expect(rows.map((row) => row.showsSender)).toEqual([true, false, false, true, true, true, false]);
  // Ben's first message: the 16 between two senders becomes Math.round(16 * 0.3) = 5.
  expect(rows.map((row) => row.gap)).toEqual([16, 0, 5, 5, 16, 5, 0]);
});
