import { ExpectedError } from "@/wire/expected";
import { withDeadline } from "../async/deadline";
import { inBackground } from "../debugLog";

const LOAD_DEADLINE_MS = 60_000;

/**
 * The place of an engine without which the app still works. Every floor that needs the engine calls
 * it through its slot; the engine's code loads when the first of them does.
 */
export interface EngineSlot<Engine> {
  /** The engine's one call, made at start-up. The type check fails while a member is missing. */
  install(load: () => Promise<Engine>): void;
  isInstalled(): boolean;
  /** Rejects when no engine is installed, or its code can't be fetched; the next call fetches it again. */
  load(): Promise<Engine>;
  /** Resolves with nothing when no engine is installed. Calls reach the engine in the order they were made. */
  ask<Result>(use: (engine: Engine) => Result | Promise<Result>): Promise<Result | undefined>;
  /** `ask`, for what nobody waits for. */
  tell(what: string, use: (engine: Engine) => unknown): void;
  /** For calls that concern only an engine that is at work already. Loads nothing. */
  ifLoaded(): Engine | undefined;
}

export function createEngineSlot<Engine>(
  name: string,
  { hasDeadline = true } = {},
): EngineSlot<Engine> {
  let fetchEngine: (() => Promise<Engine>) | undefined;
  let loading: Promise<Engine> | undefined;
  let loaded: Engine | undefined;

  function load(): Promise<Engine> {
    if (!fetchEngine) return Promise.reject(new ExpectedError(`There is no ${name} engine`));
    const fetchInTime = (fetching: Promise<Engine>) =>
      hasDeadline ? withDeadline(fetching, LOAD_DEADLINE_MS, "Fetching its code") : fetching;
    loading ??= fetchInTime(fetchEngine()).then(
      (engine) => {
        loaded = engine;
        return engine;
      },
      (cause: unknown) => {
        loading = undefined;
        throw new ExpectedError(`The ${name} engine did not load: ${String(cause)}`, { cause });
      },
    );
    return loading;
  }

  const ask: EngineSlot<Engine>["ask"] = async (use) =>
    fetchEngine ? use(await load()) : undefined;

  return {
    install(next) {
      fetchEngine = next;
      loading = loaded = undefined;
    },
    isInstalled: () => fetchEngine !== undefined,
    load,
    ask,
    tell: (what, use) => inBackground(what, ask(use)),
    ifLoaded: () => loaded,
  };
}
