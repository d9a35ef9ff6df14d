/*
 * Keeps a stored run of failed searches for each account and blocks searching at the fifth.
 * `onWrongSearchAttempt` extends the run and starts a block, and `searchBlockStatus` reports it.
 * No timer ends a block: it stays stored until a status call finds it expired, or
 * `resetSearchBlockStatus` is called.
 */
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isYarvoSupportTeam } from "@/core/helpers/people";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { numberFrom } from "@/wire/fields";
import { isOn } from "@/wire/json";

/** Searches for numbers that nobody has. Too many in a row look like probing. */
interface Misses {
  count: number;
  /** Of the last miss; while blocked, of the block's start. */
  attemptTime: number;
  blockStatus: boolean;
  blockCount: number;
}

const MINUTE_MS = 60_000;
const RUN_GAP_MS = 10 * MINUTE_MS;
const MISSES_TO_BLOCK = 5;

const FIRST_BLOCK = { minutes: 30, name: "30 Minutes" };
const BLOCKS = [
  FIRST_BLOCK,
  { minutes: 60, name: "1 Hour" },
  { minutes: 360, name: "6 Hours" },
  { minutes: 1440, name: "24 Hours" },
];

const storedMisses = () => prefs.WRONG_SEARCH_ATTEMPT.of(currentUserNumber());

function readMisses(): Misses {
  const stored = storedMisses().get();
  return {
    count: numberFrom(stored.count),
    attemptTime: numberFrom(stored.attemptTime),
    blockStatus: isOn(stored.blockStatus),
    blockCount: numberFrom(stored.blockCount),
  };
}

function storeMisses(misses: Misses): void {
  const stored = { ...misses, attemptTime: String(misses.attemptTime) };
  storedMisses().set(stored);
}

export function onWrongSearchAttempt(): void {
  const before = readMisses();
  // Misses during a block neither count nor prolong it, since `attemptTime` has to stay the
  // block's start.
  if (before.blockStatus) return;
  const now = getAccurateTime();
  // A miss exactly ten minutes after the last still continues the run.
  const count = now - before.attemptTime > RUN_GAP_MS ? 1 : before.count + 1;
  const blockStatus = count >= MISSES_TO_BLOCK;
  const blockCount = before.blockCount + Number(blockStatus);
  storeMisses({ count, attemptTime: now, blockStatus, blockCount });
  if (count === MISSES_TO_BLOCK - 1) {
    alertService.show(translateText("YOU_HAVE_ONE_ATTEMPT_LEFT", 1));
  }
}

/** Ends the run of misses and the block. Earlier blocks still lengthen the next. */
export function resetSearchBlockStatus(): void {
  storeMisses({ ...readMisses(), count: 0, blockStatus: false });
}

/** While searching is blocked, `data` names the block's length. */
export function searchBlockStatus(): { status: boolean; data: string } {
  const { blockStatus, blockCount, attemptTime } = readMisses();
  // For the support team a stored block is never reported.
  if (blockStatus && !isYarvoSupportTeam(currentUserNumber())) {
    // The first block takes index 0, so 30 minutes; the fourth and later ones stay at index 3, 24
    // hours. A count of 0 gives index -1 and falls back to the first.
    const { minutes, name } = BLOCKS[Math.min(blockCount, BLOCKS.length) - 1] ?? FIRST_BLOCK;
    if (getAccurateTime() <= attemptTime + minutes * MINUTE_MS) return { status: true, data: name };
    resetSearchBlockStatus();
  }
  return { status: false, data: "" };
}
