/*
 * Checks when a store tells its listeners of a change, and that values read earlier stay as they
 * were.
 */
import { expect, test, vi } from "vitest";
import { createRecordStore, createStore } from "./createStore";

test("readers hear of real changes only, and what they hold is never changed under them", () => {
  const store = createRecordStore({ done: 0, total: 3 });
  const seen = [store.get()];
  const stop = store.subscribe(() => seen.push(store.get()));

  store.set({ done: 1 });
  // Both fields equal the held ones, so nothing is set and `seen` gets no third entry.
  store.set({ done: 1, total: 3 });
  stop();
  store.set({ done: 2 });

  expect(seen).toEqual([
    { done: 0, total: 3 },
    { done: 1, total: 3 },
  ]);
});

test("a reader that another one takes off hears nothing more, though the news is already on its way", () => {
  const store = createStore("open");
  const left = vi.fn();
  // `stop` is assigned on the next line, in time because listeners first run at `set`.
  store.subscribe(() => stop());
  const stop = store.subscribe(left);
  store.set("locked");
  expect(left).not.toHaveBeenCalled();
});
