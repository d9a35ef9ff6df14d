import { DEAD_AFTER_SECONDS, PING_EVERY_SECONDS } from "@/wire/socket/line";

/** Seconds without any word from the server while it owes an acknowledgement. */
const OVERDUE = { tested: 2, dead: 7 };
/** The server's ping is stuck behind a download by then, and the server must still hear from us. */
const SPEAK_AFTER_SECONDS = PING_EVERY_SECONDS + 2;
/** A frame shows only once it is whole, so a large one is given the time it takes at this speed. */
const SLOWEST_BYTES_PER_SECOND = 5000;

interface Line {
  /** The size of the oldest event that isn't acknowledged, if there is one. */
  oldestOwed(): number | undefined;
  test(): void;
  onDead(): void;
}

/** Tells a dead line from a slow one. It counts seconds: an app that stood still has heard nothing. */
export function watchPulse({ oldestOwed, test, onDead }: Line) {
  let silent = 0;
  let overdue = 0;
  let quiet = 0;
  let bytesAhead = 0;

  const clock = setInterval(() => {
    const owed = oldestOwed();
    silent += 1;
    quiet += 1;
    overdue = owed === undefined ? 0 : overdue + 1;
    const grace = Math.floor((bytesAhead + (owed ?? 0)) / SLOWEST_BYTES_PER_SECOND);
    if (silent >= DEAD_AFTER_SECONDS + grace || overdue >= OVERDUE.dead + grace) onDead();
    else if (overdue === OVERDUE.tested || quiet >= SPEAK_AFTER_SECONDS) test();
  }, 1000);

  return {
    heard(): void {
      silent = 0;
      overdue = 0;
      bytesAhead = 0;
    },
    spoke(): void {
      quiet = 0;
    },
    expect(bytes: number): void {
      bytesAhead = bytes;
    },
    stop: () => clearInterval(clock),
  };
}
