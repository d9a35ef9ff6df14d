/** The lock shows ahead of the rest of the start, which has still to say what else is due before the chats. */
let startedUp: Promise<void> = Promise.resolve();
let markStartedUp = () => {};
let listReady: Promise<boolean> = Promise.resolve(false);
let markListReady = (_isAhead: boolean) => {};

/** Resolves at once, but for a PIN that is typed while the app still starts. */
export const whenStartedUp = () => startedUp;

/**
 * True while the app still starts, as soon as the account's PIN may open the chat list: that is there, and nothing else
 * is due. False once the start has got further.
 */
export const whenListReady = () => listReady;

export function beginStart(): void {
  endStart();
  startedUp = new Promise((resolve) => {
    markStartedUp = resolve;
  });
  listReady = new Promise((resolve) => {
    markListReady = resolve;
  });
}

export const letPinOpenList = () => markListReady(true);

/** Safe to repeat. */
export function endStart(): void {
  markStartedUp();
  markListReady(false);
  listReady = Promise.resolve(false);
}
