import { afterAll, vi } from "vitest";

type Timers = Set<WeakRef<NodeJS.Timeout>>;

/** Where a process keeps the timers of its running test file. */
const TIMERS = Symbol.for("timers of the running test file");

/** Done once for a process: libraries go on using the `setTimeout` that they have found while loading. */
function watchTimers(): Timers {
  const begun: Timers = new Set();
  for (const name of ["setTimeout", "setInterval"] as const) {
    const begin = globalThis[name];
    const watched = (...given: [callback: () => void, delay?: number]) => {
      const timer = begin(...given);
      begun.add(new WeakRef(timer));
      return timer;
    };
    // With them comes the form that gives a promise.
    Object.defineProperties(watched, Object.getOwnPropertyDescriptors(begin));
    Reflect.set(globalThis, name, watched);
  }
  Reflect.set(globalThis, TIMERS, begun);
  return begun;
}

/**
 * One process runs many test files, since to load the server and the libraries takes seconds. Lets each file begin
 * as in a process of its own: with modules of its own, with no stand-ins, and without the timers of the last one,
 * which would go on working and hold its phones in memory.
 */
export function beginAfresh(): void {
  vi.resetModules();
  const timers: Timers = Reflect.get(globalThis, TIMERS) ?? watchTimers();
  afterAll(async () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    for (const timer of timers) clearTimeout(timer.deref());
    timers.clear();
    // What is still loading would go on with the next file's modules, before that has a device.
    await vi.dynamicImportSettled();
  });
}
