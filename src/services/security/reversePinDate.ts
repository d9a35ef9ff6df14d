/**
 * Without a line, a reverse PIN is dated by the phone's own clock, which may be wrong by days. What waits on the server would
 * come in after all, or friends lose what they have written since. So it is dated anew as soon as the server has told the
 * time, ahead of all that comes in.
 */
import { datePurge } from "@/backup/state/pendingPurges";
import { currentUserNumber } from "@/core/account";
import { EListners } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { clockWasAheadBy, correctedTime, isClockInDoubt } from "@/core/time/serverClock";
import { dbService } from "@/db";
import { numberFrom } from "@/wire/fields";

/** What this phone's own clock showed at a moment that an earlier run has noted. */
export const shownInEarlierRun = (time: number): number =>
  time - globalState.timeOffsetInMiliSeconds - clockWasAheadBy();

/** The same moment, as far as it can be told by now. */
export const dateOfEarlierRun = (time: number): number =>
  isClockInDoubt() ? time : correctedTime(time, shownInEarlierRun(time));

/** To be saved with the reverse PIN, when this phone's own clock has `shown` that. */
export async function noteClock(account: string, upTo: number, shown: number): Promise<void> {
  const noted = prefs.REVERSE_PIN_CLOCK.of(account);
  if (!isClockInDoubt()) return noted.remove();
  await noted.save({ upTo, shown });
}

const datedAnew = new Map<number, number>();

/** The date that holds by now for what was stamped `upTo`. */
export const dateOf = (upTo: number): number => datedAnew.get(upTo) ?? upTo;

function dateAnew(account: string): void {
  const noted = prefs.REVERSE_PIN_CLOCK.of(account);
  const { upTo: stamp, shown } = noted.get();
  const upTo = numberFrom(stamp);
  if (!upTo) return;
  const date = datedAnew.get(upTo) ?? correctedTime(upTo, numberFrom(shown));
  datedAnew.set(upTo, date);
  const enteredAt = prefs.REVERSE_PIN_AT.of(account);
  if (enteredAt.get() === upTo) enteredAt.set(date);
  datePurge(account, date);
  const dating = dbService.dateReversePin(date, account).then(() => noted.remove());
  inBackground("Dating a reverse PIN anew", dating);
}

/** Once, before the first connection. */
export function listenForReversePinDates(): void {
  subscribeTo(EListners.serverTimeTold, () => dateAnew(currentUserNumber()));
}
