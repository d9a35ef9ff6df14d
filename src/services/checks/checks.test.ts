/*
 * Tests the rules for names, email addresses and the search lockout. The lockout tests move fake
 * time by hand, because the lockout compares stored times with the clock, and real timers come
 * back after each test.
 */
import { withFreshDatabase } from "@testing/database";
import { watchOutputs } from "@testing/outputs";
import { afterEach, expect, test, vi } from "vitest";
import { emailIn, isEmailAddress } from "./emails";
import { yarvoUserNameValidation } from "./names";
import { onWrongSearchAttempt, resetSearchBlockStatus, searchBlockStatus } from "./searchLockout";

withFreshDatabase();
afterEach(() => void vi.useRealTimers());

// Two accepted names near the end contain a refused word only once their blank is dropped, so
// blanks have to count when words are compared. Digits count in any script: eight after a letter
// pass, nine don't.
test.each([
  ["Ada", false],
  ["a12345678", false],
  ["Dr. No", false],
  ["Sushil K. De", false],
  ["J. Co", false],
  [". . .", true],
  ["myYARVOfan", true],
  ["qu\u200Bo\u00A0n", true],
  ["Qu\u00ADon Support", true],
  ["𝗬𝗮𝗿𝘃𝗼 Support", true],
  ["\u0423\u0430rv\u043E Support", true],
  ["Yarvọ", true],
  ["ʏᴀʀᴠᴏ", true],
  ["The Y.a.r.v.o team", true],
  ["ya_rvo", true],
  ["Harry Arvola", false],
  ["Quo Nguyen", false],
  ["Ярво Υαρνος", false],
  ["𝟒𝟖𝟐 𝟗𝟎𝟓 𝟑𝟏𝟕", true],
  ["a123 456 789", true],
  ["12345", true],
  ["a١٢٣٤٥٦٧٨٩", true],
  ["...", true],
  ["see example.com", true],
  ["exam\u200Bple.com", true],
  ["www.example", true],
])("the name %j is refused: %s", (name, isRefused) => {
  expect(yarvoUserNameValidation(name)).toBe(isRefused);
});

test.each([
  ["ada.l-b_1@mail.example.co.uk", true],
  ["ada@example.c", false],
  ["ada..l@example.org", false],
  ["ada+x@example.org", false],
  // Some patterns take years over it.
  ["a".repeat(50), false],
])("%j is an email address: %s", (text, isOne) => {
  expect(isEmailAddress(text)).toBe(isOne);
});

// The Arabic digit becomes 1, the capitals become small, and the invisible characters and the
// blank at the end go.
test("an address is taken without what nobody sees in it", () => {
  expect(emailIn("\u200FAda١@Example.org\uFFFC\u00A0")).toBe("ada1@example.org");
});

const MINUTE = 60_000;

function miss(times: number): void {
  for (let count = 0; count < times; count++) onWrongSearchAttempt();
}

test("five misses in a row block the search, for longer each time", () => {
  vi.useFakeTimers();
  for (const [minutes, data] of [
    [30, "30 Minutes"],
    [60, "1 Hour"],
    [360, "6 Hours"],
    [1440, "24 Hours"],
    [1440, "24 Hours"],
  ] as const) {
    miss(5);
    vi.advanceTimersByTime(minutes * MINUTE);
    // The block's last millisecond still counts, as the comparison is `<=`. The status call after
    // it ends the block, so the next round's misses start from 0 while the number of blocks goes
    // on rising.
    expect(searchBlockStatus()).toEqual({ status: true, data });
    vi.advanceTimersByTime(1);
    expect(searchBlockStatus().status).toBe(false);
  }
});

test("the fourth miss warns; a pause or a find starts the count again", async () => {
  const { alerts } = await watchOutputs();
  const before = alerts().length;
  vi.useFakeTimers();
  miss(4);
  // Eleven minutes exceed the ten that a run may pause, so the next miss counts as 1. Without
  // that, or without the reset below, a fifth miss would block.
  vi.advanceTimersByTime(11 * MINUTE);
  expect(alerts()).toHaveLength(before + 1);
  miss(4);
  resetSearchBlockStatus();
  miss(4);
  expect(searchBlockStatus().status).toBe(false);
});
