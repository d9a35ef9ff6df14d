/**
 * Whether a list, or a text that lists words in any punctuation, holds `entry` whole. A part of a
 * listed number doesn't count, and neither does the empty text.
 */
export function isListed(
  list: string | readonly string[] | undefined,
  entry: string | null | undefined,
): boolean {
  if (!list || !entry) return false;
  return (typeof list === "string" ? list.split(/\W+/) : list).includes(entry);
}

/** Exchanges two elements in place. With a position outside the list, nothing changes. */
export function swap<Item>(list: Item[], first: number, second: number): Item[] {
  const [one, other] = [list[first], list[second]];
  if (one !== undefined && other !== undefined) [list[first], list[second]] = [other, one];
  return list;
}

export interface AsyncLoop {
  /** Starts the next step, or ends the loop after the last. */
  next(): void;
  /** The number of the current step, from 0. */
  iteration(): number;
  break(): void;
}

/** A loop whose body says when the next step may start, for steps that end in a callback. */
export function asyncLoop(
  count: number,
  body: (loop: AsyncLoop) => void,
  done?: (outcome: "finish" | "break") => void,
): AsyncLoop {
  let started = 0;
  let hasEnded = false;
  const end = (outcome: "finish" | "break") => {
    if (hasEnded) return;
    hasEnded = true;
    done?.(outcome);
  };
  const loop: AsyncLoop = {
    next() {
      if (hasEnded || started >= count) return end("finish");
      started++;
      body(loop);
    },
    iteration: () => started - 1,
    break: () => end("break"),
  };
  loop.next();
  return loop;
}
