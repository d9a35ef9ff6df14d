/** The lock shows ahead of the rest of the start, which has still to say what else is due before the chats. */
let startedUp: Promise<void> = Promise.resolve();
let markStartedUp = () => {};

/** Resolves at once, but for a PIN that is typed while the app still starts. */
export const whenStartedUp = () => startedUp;

export function beginStart(): void {
  markStartedUp();
  startedUp = new Promise((resolve) => {
    markStartedUp = resolve;
  });
}

/** Safe to repeat. */
export const endStart = () => markStartedUp();
