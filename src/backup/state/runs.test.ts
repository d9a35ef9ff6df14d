/*
 * Checks when a backup falls due, how a killed run is told from one at work, and when a shrunken
 * history is held back. The tests write the stored preferences directly, set a fake clock and then
 * ask the real functions, which pins the rules at their exact limits. Each test installs a new
 * memory device, but the run under way is a variable of the runs module and outlives a test, so a
 * test that begins a run has to end it.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { isSnapshotSuspiciouslySmall } from "../runs/plausible";
import { getRunFailures } from "../uncalled";
import { beginRun, endRun, isBackupDue, reconcileInterruptedRun, setRunPhase } from "./runs";

const ADA = "111111111";
const HOUR = 60 * 60_000;
const DAY = 24 * HOUR;
/** When backup was switched on. */
const START = Date.UTC(2026, 0, 1, 3);

beforeEach(() => {
  installDevice(createMemoryDevice());
  vi.useFakeTimers({ toFake: ["Date"] });
  return () => vi.useRealTimers();
});

interface Backup {
  last: number;
  now: number;
  slack?: number;
  start?: number;
  restored?: number;
  /** Since then. */
  cameBack?: boolean;
}

// Times are offsets from START, and no frequency is set: the results hold for a daily one. With an
// hour's slack, a backup at 6 days less a minute counts for the slot of day 6, which begins at 6
// days less an hour.
test.each<[string, Backup, boolean]>([
  ["never backed up", { last: 0, now: 0 }, true],
  ["stamped by a clock that has been set back", { last: 9 * DAY, now: 5 * DAY }, true],
  ["made before today's time", { last: 5 * DAY - 60_000, now: 5 * DAY + 60_000 }, true],
  ["made after today's time", { last: 5 * DAY + 60_000, now: 6 * DAY - 60_000 }, false],
  ["due soon, with some slack", { last: 5 * DAY, now: 6 * DAY - 60_000, slack: HOUR }, true],
  [
    "made soon before the time, with slack",
    { last: 6 * DAY - 60_000, now: 6 * DAY, slack: HOUR },
    false,
  ],
  ["less than a day old, without a start", { last: 1, now: DAY, start: 0 }, false],
  ["a day old, without a start", { last: 1, now: DAY + 1, start: 0 }, true],
  ["restored onto what was here", { last: HOUR, now: 3 * HOUR, restored: 2 * HOUR }, true],
  ["made before the account came back", { last: HOUR, now: 2 * HOUR, cameBack: true }, true],
  ["made since a restore", { last: 2 * HOUR, now: 3 * HOUR, restored: HOUR }, false],
])(
  "a backup that was %s",
  (_, { last, now, slack, start = START, restored = 0, cameBack }, isDue) => {
    backupPrefs.enabled.of(ADA).set(true);
    backupPrefs.enabledAt.of(ADA).set(start);
    // A 0 has to stay 0 here, as it stands for no backup at all and not for one made at START.
    backupPrefs.lastSuccessAt.of(ADA).set(last && START + last);
    backupPrefs.restoredAt.of(ADA).set(restored && START + restored);
    if (!cameBack) backupPrefs.lastState.of(ADA).set(1);
    vi.setSystemTime(START + now);
    expect(isBackupDue(ADA, slack)).toBe(isDue);
  },
);

test("a run that was killed is counted once, and one that is at work isn't", () => {
  // No beginRun comes before this, so the record looks like one that a killed app left behind. The
  // second call names no source and keeps "manual".
  setRunPhase(ADA, "preparing", "manual");
  setRunPhase(ADA, "uploading");
  expect(reconcileInterruptedRun(ADA)).toMatchObject({ phase: "uploading", source: "manual" });
  expect(reconcileInterruptedRun(ADA)).toBeUndefined();

  expect(beginRun(ADA)).toBe(true);
  setRunPhase(ADA, "database");
  expect([reconcileInterruptedRun(ADA), beginRun(ADA), getRunFailures(ADA)]).toEqual([
    undefined,
    false,
    1,
  ]);
  endRun(ADA);
  expect(reconcileInterruptedRun(ADA)).toBeUndefined();
});

test("a history that has all but vanished waits for a day", () => {
  const isHeld = (before: number, rows: number) => {
    backupPrefs.lastRowCount.of(ADA).set(before);
    return isSnapshotSuspiciouslySmall(ADA, rows);
  };
  vi.setSystemTime(START);
  expect([isHeld(150, 2), isHeld(1000, 50), isHeld(0, 3)]).toEqual([false, false, false]);
  // Share alone doesn't decide: 2 rows of 150 pass, while 49 of 1000 are held. An empty snapshot
  // is held even where no rows were known before.
  expect([isHeld(1000, 49), isHeld(150, 0), isHeld(0, 0)]).toEqual([true, true, true]);
  vi.setSystemTime(START + DAY - 1);
  expect(isHeld(1000, 49)).toBe(true);
  vi.setSystemTime(START + DAY);
  expect(isHeld(1000, 49)).toBe(false);
  // Letting one through uses up the wait, so the same count is held again at once.
  expect(isHeld(1000, 49)).toBe(true);
});
