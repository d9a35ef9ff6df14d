/*
 * Checks when a name entering a list gets the last three digits of its owner's number, and which
 * trailing signs it then loses.
 */
import { expect, test } from "vitest";
import { nameInList } from "./names";

// "Schrnidt" clashes because "rn" is read as "m"; "Hanna" merely contains "Anna", which is no
// clash.
test.each([
  ["Anna", "Anna", "Anna (417)"],
  ["Anna", "Hanna", "Anna"],
  // Two honest names that look alike: each keeps its own.
  ["Kari", "Karl", "Kari (417)"],
  ["Anne-Marie O'Neill", "Anne Marie O’Neill", "Anne-Marie O'Neill (417)"],
  ["علی\u200Cرضا", "علیرضا", "علی\u200Cرضا (417)"],
  ["ΝΙΚΗ", "Νίκη", "ΝΙΚΗ (417)"],
  ["🌸", "🌸", "🌸 (417)"],
  ["H\u043Elz S\u0441hmidt ✓", "Holz Schmidt", "H\u043Elz S\u0441hmidt (417)"],
  ["\u0397oiz Schrnidt", "Holz Schmidt", "\u0397oiz Schrnidt (417)"],
  [`Holz Schmidt${" .\u3164".repeat(20)}`, "Holz Schmidt", "Holz Schmidt (417)"],
])("%j enters a list that has %j as %j", (name, other, expected) => {
  // "Ben" resembles none of the names, so the match must be found beyond the first entry.
  expect(nameInList(name, "300000417", ["Ben", other])).toBe(expected);
});
