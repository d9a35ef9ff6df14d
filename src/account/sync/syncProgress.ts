export type SyncStep = "contacts" | "conversations";

/** In percent: where the crawl rests before and after the contacts, and their own mark. */
const FIRST_CEILING = 45;
const CONTACTS_MARK = 50;
const LAST_CEILING = 95;

const JUMP_MS = 400;
const FINISH = { fillMs: 600, restMs: 300 };
/** When all was done before the bar showed, it still takes long enough to be read. */
const EARLY_FINISH = { fillMs: 2000, restMs: 200 };

const between = (least: number, most: number) =>
  least + Math.floor(Math.random() * (most - least + 1));
const easeOut = (power: number) => (time: number) => 1 - (1 - time) ** power;
const GENTLE = easeOut(1.7);
const BRISK = easeOut(3);

interface SyncWatcher {
  done: Record<SyncStep, boolean>;
  onProgress(percent: number): void;
  onFinished(): void;
}

/** Turns the two steps of the first sync into a bar that never stands still for long. */
export function startSyncProgress({ done, onProgress, onFinished }: SyncWatcher) {
  const seen = { ...done };
  let percent = 0;
  // One thing is under way at a time: a wait or a frame.
  let cancel = () => {};

  function show(value: number): void {
    percent = value;
    onProgress(value);
  }

  function wait(ms: number, then: () => void): void {
    cancel();
    const timer = setTimeout(then, ms);
    cancel = () => clearTimeout(timer);
  }

  function glide(move: { to: number; ms: number; curve: typeof BRISK }, then: () => void): void {
    cancel();
    const from = percent;
    const start = performance.now();
    let frame = requestAnimationFrame(function draw() {
      const time = (performance.now() - start) / move.ms;
      show(time < 1 ? from + (move.to - from) * move.curve(time) : move.to);
      if (time < 1) frame = requestAnimationFrame(draw);
      else then();
    });
    cancel = () => cancelAnimationFrame(frame);
  }

  function crawlTo(limit: number): void {
    if (percent >= limit) return;
    wait(between(400, 1099), () => {
      const to = Math.min(percent + between(1, 4), limit);
      glide({ to, ms: between(150, 349), curve: GENTLE }, () => crawlTo(limit));
    });
  }

  function finish({ fillMs, restMs }: typeof FINISH): void {
    glide({ to: 100, ms: fillMs, curve: BRISK }, () => wait(restMs, onFinished));
  }

  if (seen.contacts && seen.conversations) {
    finish(EARLY_FINISH);
  } else if (seen.contacts) {
    show(CONTACTS_MARK);
    crawlTo(LAST_CEILING);
  } else {
    crawlTo(FIRST_CEILING);
  }

  return {
    complete(step: SyncStep): void {
      if (seen[step]) return;
      seen[step] = true;
      if (seen.contacts && seen.conversations) finish(FINISH);
      else if (step === "contacts") {
        glide({ to: CONTACTS_MARK, ms: JUMP_MS, curve: BRISK }, () => crawlTo(LAST_CEILING));
      }
    },
    stop: () => cancel(),
  };
}
