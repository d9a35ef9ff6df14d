/** The lock shows ahead of the rest of the start, which has still to say what else is due before the chats. */
let startedUp: Promise<void> = Promise.resolve();
let markStartedUp = () => {};
let listReady: Promise<boolean> = Promise.resolve(false);
let markListReady = (_isAhead: boolean) => {};
let startHurried: Promise<void> = Promise.resolve();
let markStartHurried = () => {};

/** Resolves at once, unless the app still starts. */
export const whenStartedUp = () => startedUp;

/**
 * True while the app still starts, as soon as the account's PIN may open the chat list: that is there, and nothing else
 * is due. False once the start has got further.
 */
export const whenListReady = () => listReady;

/** Resolves once somebody at the lock waits for the rest of the start, which then mustn't wait for the chat list. */
export const whenStartHurried = () => startHurried;

/** As `whenStartedUp`, for somebody at the lock. */
export function hurryStart(): Promise<void> {
  markStartHurried();
  return startedUp;
}

export function beginStart(): void {
  endStart();
  startedUp = new Promise((resolve) => {
    markStartedUp = resolve;
  });
  listReady = new Promise((resolve) => {
    markListReady = resolve;
  });
  startHurried = new Promise((resolve) => {
    markStartHurried = resolve;
  });
}

export const letPinOpenList = () => markListReady(true);

/** Safe to repeat. */
export function endStart(): void {
  markStartedUp();
  markListReady(false);
  markStartHurried();
  listReady = Promise.resolve(false);
}
