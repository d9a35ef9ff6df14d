import type { ChatState } from "./state";

export interface ChatStore {
  get(): ChatState;
  set(change: Partial<ChatState>): void;
  subscribe(listener: () => void): () => void;
}

export function createChatStore(initial: ChatState): ChatStore {
  let state = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => state,
    set(change) {
      // Most reads find nothing new, and every mounted bubble listens.
      if (Object.entries(change).every(([key, value]) => Reflect.get(state, key) === value)) return;
      state = { ...state, ...change };
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/** `next`, unless it says the same as `held`: whoever draws that needn't draw it again. */
export function keepIfSame<Value>(held: Value | undefined, next: Value): Value {
  return held !== undefined && JSON.stringify(held) === JSON.stringify(next) ? held : next;
}
