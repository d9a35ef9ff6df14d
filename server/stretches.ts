/** Tells whoever listens, as the soak does, which work has kept all others waiting, and for how long. */
import { channel } from "node:diagnostics_channel";

export interface Stretch {
  what: string;
  ms: number;
}

export const stretches = channel("yarvo.stretches");

/** The request that is being answered. It has the processor to itself until this is called. */
let endRequest = () => {};

export function noteStretch(what: string, startedAt: number): void {
  if (stretches.hasSubscribers) stretches.publish({ what, ms: performance.now() - startedAt });
}

/** What this returns is to be called at the commit's end. */
export function beginCommit(): (turns: number) => void {
  endRequest();
  const startedAt = performance.now();
  return (turns) => noteStretch(`a commit of ${turns} turns`, startedAt);
}

/** For a request whose turn has come. `noteTook` hears how long the processor was at it. */
export function beginRequest(what: string, noteTook: (ms: number) => void): void {
  endRequest();
  const startedAt = performance.now();
  endRequest = () => {
    endRequest = () => {};
    clearTimeout(timer);
    noteTook(performance.now() - startedAt);
    noteStretch(what, startedAt);
  };
  // Timers come before whatever has arrived meanwhile.
  const timer = setTimeout(endRequest, 0);
}

/** To be called when an answer is ready. */
export const noteAnswer = () => endRequest();
