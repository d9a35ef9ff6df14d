import { isDiskFull } from "../errors";
import type { Credentials, Settings } from "../types";
import { createListeners } from "./listeners";

/**
 * Stores all the changes or none. `undefined` removes a key. If there is no room for them, what was stored under the
 * `erased` keys goes all the same. Where one of them is assured, all are stored, in the room that is kept for that.
 */
export type SaveChanges = (
  changes: Map<string, string | undefined>,
  erased: readonly string[],
  isAssured: boolean,
) => Promise<void>;

/** Settings that a start doesn't wait for. */
export interface LaterValues {
  includes(name: string): boolean;
  read(): Promise<ReadonlyMap<string, string>>;
}

/** One store holds settings and credentials, so that writes reach the disk in the order they were made. */
export const SETTING = "setting/";
const CREDENTIAL = "credential/";
const SHARED = "shared/";
const INSTALLATION = "installation/";

export interface KeyValues {
  settings: Settings;
  credentials: Credentials;
  /** The device's own notes. No wipe of settings or credentials touches them. */
  installation: Section;
  uniqueId: string;
}

export interface Section {
  get(key: string): string | undefined;
  all(): Record<string, string>;
  keys(): string[];
  set(key: string, value: string | undefined): void;
  /** Removes for good. What has only moved to another key is `set` to undefined, or a full disk would lose it. */
  erase(keys: readonly string[]): void;
  /** Sets, and resolves when the value would survive a kill. */
  keep(key: string, value: string | undefined): Promise<void>;
  /** The same, on a full disk too, as long as that has any of the room that is kept for it. */
  assure(key: string, value: string | undefined): Promise<void>;
  clear(): void;
}

/** Reads and writes go to `values`; `save` follows as soon as the running script has finished. */
export function createKeyValues(
  values: Map<string, string>,
  save: SaveChanges,
  later?: LaterValues,
): KeyValues {
  const failures = createListeners<Error>();
  const unsaved = new Set<string>();
  /** Their former values may still be on disk. */
  const erased = new Set<string>();
  /** Changed since they were last stored, and not to wait for room. */
  const assured = new Set<string>();
  let running: Promise<unknown> = Promise.resolve();
  let waiting: Promise<void> | undefined;

  async function saveUnsaved(): Promise<void> {
    waiting = undefined;
    const changes = new Map([...unsaved].map((key) => [key, values.get(key)]));
    unsaved.clear();
    // Whatever is stored under these keys from here on has been written since.
    const gone = [...changes.keys()].filter((key) => erased.delete(key));
    const vital = [...changes.keys()].filter((key) => assured.delete(key));
    try {
      if (changes.size > 0) await save(changes, gone, vital.length > 0);
    } catch (error) {
      // Failed changes go along with the next write.
      for (const key of changes.keys()) unsaved.add(key);
      for (const key of gone) erased.add(key);
      for (const key of vital) assured.add(key);
      throw error;
    }
  }

  function flush(): Promise<void> {
    if (!waiting) {
      waiting = running.then(saveUnsaved);
      running = waiting.catch(failures.tell);
    }
    return waiting;
  }

  /** That something else has found no room is no failure of this key's. */
  async function haveStored(key: string): Promise<void> {
    try {
      await flush();
    } catch (error) {
      if (unsaved.has(key)) throw error;
    }
  }

  /** To be awaited behind `erase`, for which it doesn't matter that something else has found no room. */
  async function haveGone(): Promise<void> {
    try {
      await flush();
    } catch (error) {
      if (!isDiskFull(error)) throw error;
    }
  }

  let isComplete = !later;
  let completing: Promise<void> | undefined;

  async function complete(): Promise<void> {
    for (const [key, value] of (await later?.read()) ?? []) {
      if (!values.has(key)) values.set(key, value);
    }
    isComplete = true;
  }

  /** What isn't there yet would read as never written, and be written anew without its content. */
  function refuseTooEarly(isLate: boolean): void {
    if (isLate && !isComplete) throw new Error("A setting was used before it was read");
  }

  function section(prefix: string): Section {
    const isLate = (key: string) => !isComplete && Boolean(later?.includes(key));

    function entries() {
      refuseTooEarly(prefix === SETTING);
      return [...values]
        .filter(([key]) => key.startsWith(prefix))
        .map(([key, value]) => [key.slice(prefix.length), value] as const);
    }

    function set(name: string, value: string | undefined): void {
      const key = prefix + name;
      refuseTooEarly(isLate(key));
      if (values.get(key) === value) return;
      if (value === undefined) values.delete(key);
      else values.set(key, value);
      unsaved.add(key);
      void flush();
    }

    function erase(names: readonly string[]): void {
      for (const name of names) {
        set(name, undefined);
        // Also if it was removed before: a full disk may still have it.
        erased.add(prefix + name);
        unsaved.add(prefix + name);
      }
      if (names.length > 0) void flush();
    }

    return {
      get(name) {
        refuseTooEarly(isLate(prefix + name));
        return values.get(prefix + name);
      },
      all: () => Object.fromEntries(entries()),
      keys() {
        refuseTooEarly(prefix === SETTING);
        return [...values.keys()]
          .filter((key) => key.startsWith(prefix))
          .map((key) => key.slice(prefix.length));
      },
      set,
      erase,
      keep(name, value) {
        set(name, value);
        return haveStored(prefix + name);
      },
      assure(name, value) {
        const key = prefix + name;
        // What isn't there takes none of the room that is kept.
        if (value === undefined && !values.has(key) && !unsaved.has(key)) return haveStored(key);
        assured.add(key);
        if (value === undefined) erase([name]);
        else set(name, value);
        return haveStored(key);
      },
      clear: () => erase(entries().map(([name]) => name)),
    };
  }

  const [plain, secret, shared] = [section(SETTING), section(CREDENTIAL), section(SHARED)];
  const installation = section(INSTALLATION);
  const uniqueId = installation.get("uniqueId") ?? crypto.randomUUID();
  installation.set("uniqueId", uniqueId);
  const getSetting = (key: string) => plain.get(key) ?? "";

  return {
    installation,
    uniqueId,
    settings: {
      getSetting,
      setSetting: plain.set,
      setSettingAsync: plain.keep,
      assureSetting: plain.assure,
      removeSetting: (key) => plain.set(key, undefined),
      removeSettings: plain.erase,
      removeAllSettings: plain.clear,
      getMultipleSettings: (keys) =>
        keys.length === 0
          ? plain.all()
          : Object.fromEntries(keys.map((key) => [key, getSetting(key)])),
      getSettingKeys: plain.keys,
      whenComplete() {
        completing ??= complete().catch((error: unknown) => {
          // The next call reads the settings anew.
          completing = undefined;
          throw error;
        });
        return completing;
      },
      flush,
      onWriteFailure: failures.add,
    },
    credentials: {
      getInternetCredentialsForServer: async (name) => secret.get(name),
      getEncryptedTokenSync: secret.get,
      getMultipleInternetCredentials: secret.all,
      setInternetCredentialsForServer: secret.keep,
      deleteInternetCredentialsForServer: (name) => secret.keep(name, undefined),
      eraseInternetCredentials(names) {
        secret.erase(names);
        return haveGone();
      },
      deleteAllInternetCredentials() {
        secret.clear();
        shared.clear();
        return haveGone();
      },
      getItemsInSharedKeyChain: shared.get,
      setItemsInSharedKeyChain(name, value) {
        if (value) return shared.keep(name, value);
        shared.erase([name]);
        return haveGone();
      },
    },
  };
}
