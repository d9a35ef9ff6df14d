/** The lock shows ahead of the rest of the start, which has still to say what else is due before the chats. */

/** Something that a start comes to, with what it has to say of that. While none is under way, nobody waits. */
function createStage<Word>(ifOver: Word) {
  const over = async (): Promise<Word> => ifOver;
  let reached = over();
  let reach = (_word: Word) => {};
  return {
    whenReached: () => reached,
    reach: (word: Word) => reach(word),
    begin(): void {
      reached = new Promise((resolve) => {
        reach = resolve;
      });
    },
    end(): void {
      reach(ifOver);
      reached = over();
    },
  };
}

const startedUp = createStage<void>(undefined);
const listReady = createStage(false);
const hurried = createStage<void>(undefined);
const STAGES = [startedUp, listReady, hurried];

/** Resolves at once, unless the app still starts. */
export const whenStartedUp = startedUp.whenReached;

/**
 * True while the app still starts, as soon as the account's PIN may open the chat list: that is there, and nothing else
 * is due. False once the start has got further.
 */
export const whenListReady = listReady.whenReached;

/** Resolves once somebody at the lock waits for the rest of the start, which then mustn't wait for the chat list. */
export const whenStartHurried = hurried.whenReached;

/** As `whenStartedUp`, for somebody at the lock. */
export function hurryStart(): Promise<void> {
  hurried.reach();
  return whenStartedUp();
}

let starts = 0;

/** Tells one start of the run from another, also once it is over. */
export const latestStart = (): number => starts;

export function beginStart(): void {
  endStart();
  starts += 1;
  for (const stage of STAGES) stage.begin();
}

export const letPinOpenList = () => listReady.reach(true);

/** Safe to repeat. */
export function endStart(): void {
  for (const stage of STAGES) stage.end();
}
