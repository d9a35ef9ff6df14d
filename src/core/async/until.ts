import type { Readable } from "../createStore";

/** Resolves with true once the store's value fits, and with false when that takes too long. */
export function until<Value>(
  store: Readable<Value>,
  fits: (value: Value) => boolean,
  ms: number,
): Promise<boolean> {
  return new Promise((resolve) => {
    function finish(doesFit: boolean): void {
      stop();
      clearTimeout(timer);
      resolve(doesFit);
    }
    const look = () => fits(store.get()) && finish(true);
    const stop = store.subscribe(look);
    const timer = setTimeout(finish, ms, false);
    look();
  });
}
