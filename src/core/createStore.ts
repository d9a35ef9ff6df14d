import { useSyncExternalStore } from "react";
import { createWatched } from "@/device/shared/listeners";

/** What the owner of some state hands to its readers. */
export interface Readable<Value> {
  get(): Value;
  /** Hears of real changes only. The result ends the subscription. */
  subscribe(listener: () => void): () => void;
}

export interface Store<Value> extends Readable<Value> {
  set(next: Value): void;
}

export interface RecordStore<Fields> extends Readable<Readonly<Fields>> {
  /** Leaves the other fields as they are. */
  set(change: Partial<Fields>): void;
}

/** Values are compared by identity: to change one, set a new one. */
export function createStore<Value>(initial: Value): Store<Value> {
  const { current, onChange, set } = createWatched(initial);
  return { get: current, subscribe: onChange, set };
}

export function createRecordStore<Fields extends object>(initial: Fields): RecordStore<Fields> {
  const store = createStore(initial);
  return {
    ...store,
    set(change) {
      const held = store.get();
      const isNews = Object.entries(change).some(([key, next]) => Reflect.get(held, key) !== next);
      if (isNews) store.set({ ...held, ...change });
    },
  };
}

/** Draws again when the value changes, or what is selected of it: a field, never a new object. */
export function useStore<Value>(store: Readable<Value>): Value;
export function useStore<Value, Part>(store: Readable<Value>, select: (value: Value) => Part): Part;
export function useStore<Value>(store: Readable<Value>, select = (value: Value): unknown => value) {
  return useSyncExternalStore(store.subscribe, () => select(store.get()));
}
