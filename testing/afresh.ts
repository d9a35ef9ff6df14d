import vm from "node:vm";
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

/** Marks a process that keeps what it has compiled. */
const KEEPS_COMPILED = Symbol.for("keeps compiled modules");

/**
 * Each phone of a test runs the app's modules anew, some 1,300 of them. They are compiled once for a process: what
 * Vitest compiles is a function that is given all it needs of its surroundings, so it can be run for each phone.
 */
function keepCompiled(): void {
  if (Reflect.has(globalThis, KEEPS_COMPILED)) return;
  Reflect.set(globalThis, KEEPS_COMPILED, true);
  const kept = new Map<string, { code: string; compiled: unknown }>();
  const compile = vm.runInThisContext;
  vm.runInThisContext = (code, options) => {
    const name = typeof options === "object" ? options.filename : undefined;
    if (!name) return compile(code, options);
    const known = kept.get(name);
    if (known?.code === code) return known.compiled;
    const compiled: unknown = compile(code, options);
    kept.set(name, { code, compiled });
    return compiled;
  };
}

/**
 * Vitest keeps a list of all stand-ins that were ever made, and with each of them its phone: gigabytes in the end. It
 * gives nobody the list, but goes through it to clear them.
 */
function forgetStandIns(): void {
  const { forEach } = Set.prototype;
  Set.prototype.forEach = function clearInstead() {
    this.clear();
  };
  vi.clearAllMocks();
  Set.prototype.forEach = forEach;
}

/** Takes away what a test file has put in place of the real thing, and the timers that it has begun. */
function putBack(timers: Timers): void {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  forgetStandIns();
  for (const timer of timers) clearTimeout(timer.deref());
  timers.clear();
}

/**
 * One process runs many test files, since to load the server and the libraries takes seconds. Lets each file begin
 * as in a process of its own: with modules of its own, with no stand-ins, and without the timers of the last one,
 * which would go on working and hold its phones in memory.
 */
export function beginAfresh(): void {
  keepCompiled();
  vi.resetModules();
  const timers: Timers = Reflect.get(globalThis, TIMERS) ?? watchTimers();
  // No hook has run for a file that failed while loading, or of which no test was asked for.
  putBack(timers);
  afterAll(async () => {
    putBack(timers);
    // What is still loading would go on with the next file's modules, before that has a device.
    await vi.dynamicImportSettled();
  });
}
