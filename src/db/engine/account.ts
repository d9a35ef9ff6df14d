/**
 * An operation takes the signed-in account once, before its first await, and passes it on, so that a
 * switch in between can't mix two people's rows. `currentAccount` gives "", which owns no rows, while
 * nobody is signed in; an operation that stores rows uses `requireAccount`, which throws then.
 */
export {
  currentUserNumber as currentAccount,
  requireCurrentUser as requireAccount,
} from "@/core/account";

/** Owns the settings of the device, and those written while nobody is signed in. */
export const NO_USER = "noUser";

const memories: Map<string, unknown>[] = [];

export interface AccountMemory<State> {
  of(account: string): State;
  forget(account: string): void;
}

/** In-memory state that each account has for itself, made on first use and dropped at sign-out. */
export function createAccountMemory<State>(create: () => State): AccountMemory<State> {
  const states = new Map<string, State>();
  memories.push(states);
  return {
    of(account) {
      const state = states.get(account) ?? create();
      states.set(account, state);
      return state;
    },
    forget: (account) => void states.delete(account),
  };
}

/** Drops everything held in memory for one account. */
export function forgetAccountMemory(account: string): void {
  for (const states of memories) states.delete(account);
}

export function clearVariables(): void {
  for (const states of memories) states.clear();
}
