export type Unsubscribe = () => void;

export interface Listeners<T> {
  /** Once it is taken off again, the listener hears of nothing more, also while the others are being told. */
  add(listener: (value: T) => void): Unsubscribe;
  tell(value: T): void;
}

export function createListeners<T = void>(): Listeners<T> {
  const listeners = new Set<(value: T) => void>();
  return {
    add(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    tell(value) {
      for (const listener of [...listeners]) {
        try {
          if (listeners.has(listener)) listener(value);
        } catch (error) {
          // Raised on its own, so that one faulty listener can't keep the app from locking.
          queueMicrotask(() => {
            throw error;
          });
        }
      }
    },
  };
}

/** A value whose listeners hear of real changes only. */
export function createWatched<T>(initial: T) {
  const listeners = createListeners<T>();
  let value = initial;
  let changedAt = Date.now();
  return {
    current: () => value,
    since: () => changedAt,
    onChange: listeners.add,
    set(next: T, at = Date.now()): void {
      if (next === value) return;
      value = next;
      changedAt = at;
      listeners.tell(next);
    },
  };
}
