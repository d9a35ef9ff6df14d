/**
 * For things that are kept here and at the server, and may change while the server is asked: an
 * answer counts only if nothing newer is known of its thing. Otherwise the question is asked again.
 */

import { ExpectedError } from "@/wire/expected";
import { createKeyedQueue } from "@/wire/keyedQueue";

declare const moment: unique symbol;

/** When a question left. Whatever stores its answer wants to know. */
export type Asked = number & { readonly [moment]: true };

let latest = 0;

/** To be called before the question leaves, for an answer about many things. */
export const askingNow = () => ++latest as Asked;

/** For news that comes unasked: nobody knows how long it was under way. */
export const LONG_AGO = 0 as Asked;

/** Something newer is known, so the answer wasn't stored. */
export class OutrunError extends ExpectedError {
  override readonly name = "OutrunError";
  constructor() {
    super("Something has changed since the server was asked");
  }
}

/** Only what changes at every question is given up. */
const MOST_QUESTIONS = 10;

/** Asks again for as long as something newer overtakes the answer. `question` also stores the answer. */
export async function askForNewest<Result>(
  question: (asked: Asked) => Promise<Result>,
): Promise<Result> {
  for (let count = 1; ; count++) {
    try {
      return await question(askingNow());
    } catch (error) {
      if (!(error instanceof OutrunError) || count === MOST_QUESTIONS) throw error;
    }
  }
}

export interface NewestWord {
  /** Call it when the thing changes here, or somebody says that it has. */
  noteChange(thing: string): void;
  isOutrun(thing: string, asked: Asked): boolean;
  /** To be called as an answer is written, with no wait between the two. Throws an `OutrunError`. */
  take(thing: string, asked: Asked): void;
  /**
   * Sends a change and stores its result. Changes of one thing take turns. Questions don't, so that
   * no change waits for a question on a dead line.
   */
  change<Result>(thing: string, work: () => Promise<Result>): Promise<Result>;
}

export function createNewestWord(): NewestWord {
  /** Of each thing, when it was changed or its last answer asked for, whichever is later. */
  const known = new Map<string, number>();
  const inTurn = createKeyedQueue();

  const noteChange = (thing: string) => void known.set(thing, ++latest);
  const isOutrun = (thing: string, asked: Asked) => (known.get(thing) ?? 0) > asked;
  return {
    noteChange,
    isOutrun,
    take(thing, asked) {
      if (isOutrun(thing, asked)) throw new OutrunError();
      known.set(thing, asked);
    },
    change: (thing, work) =>
      // Without an answer, the server may have it all the same.
      inTurn(thing, () => work().finally(() => noteChange(thing))),
  };
}
