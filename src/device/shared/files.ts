import type { FileEntry, Files } from "../types";
import { createListeners } from "./listeners";

const FOLDERS = { documents: "/documents", cache: "/cache", library: "/library" } as const;
const ROOTS: readonly string[] = Object.values(FOLDERS);

/** Each question takes several trips to the browser, and a folder may hold tens of thousands. */
const ASKED_AT_ONCE = 50;
/** A video takes seconds, and other changes of files get their turn in between. */
const OVERWRITTEN_AT_ONCE = 8 * 1024 * 1024;

export type FileFacts = Omit<FileEntry, "name" | "path">;
export const FOLDER_FACTS: FileFacts = { isDirectory: true, size: 0, modified: 0 };

/** Where files are kept. Every path has been through `confine`. */
export interface FileStore {
  stat(path: string): Promise<FileFacts | undefined>;
  /** None for a missing folder. */
  names(folder: string): Promise<string[]>;
  mkdir(folder: string): Promise<void>;
  read(path: string): Promise<Blob>;
  getReady(): void;
  /** Writes a file whole or not at all, into a folder that exists, and never over a folder. */
  write(path: string, content: Blob): Promise<void>;
  /** Moves one file, in place of another or into a folder that exists. Copies nothing. */
  rename(from: string, to: string): Promise<void>;
  /** Writes noise over a stretch of the very bytes, if the file is there. */
  overwrite(path: string, from: number, to: number): Promise<void>;
  remove(path: string): Promise<void>;
  /** Removes only files, and as many as it can. */
  removeFiles(paths: readonly string[]): Promise<void>;
  /** Of a few files. */
  sizeOfFiles(paths: readonly string[]): Promise<number>;
  freeBytes(): Promise<number>;
}

/** The plain form of `path`; throws when it lies outside the app's folders. */
export function confine(path: string): string {
  const bare = path.replace(/^file:\/\//, "");
  const steps: string[] = [];
  let inside = bare.startsWith("/") && !/[\\\0]/.test(bare);
  for (const step of bare.split("/")) {
    if (step === "..") inside &&= steps.pop() !== undefined;
    else if (step !== "" && step !== ".") steps.push(step);
  }
  if (!inside || !ROOTS.includes(`/${steps[0]}`)) {
    throw new Error("The path lies outside the app's folders.");
  }
  return `/${steps.join("/")}`;
}

export const parentOf = (path: string) => path.slice(0, path.lastIndexOf("/"));
export const nameOf = (path: string) => path.slice(path.lastIndexOf("/") + 1);

/** `tell` hears of each file or folder right before it goes from its place. */
function announcing(store: FileStore, tell: (path: string) => void): FileStore {
  return {
    ...store,
    rename(from, to) {
      tell(from);
      return store.rename(from, to);
    },
    remove(path) {
      tell(path);
      return store.remove(path);
    },
    removeFiles(paths) {
      paths.forEach(tell);
      return store.removeFiles(paths);
    },
  };
}

export function createFiles(kept: FileStore): Files {
  const leaving = createListeners<string>();
  const store = announcing(kept, leaving.tell);
  // Changes take turns: two appends side by side would each start from the same old file.
  let lastChange: Promise<unknown> = Promise.resolve();
  function inTurn<T>(change: () => Promise<T>): Promise<T> {
    const done = lastChange.then(change);
    lastChange = Promise.allSettled([done]);
    return done;
  }

  async function stat(given: string): Promise<FileEntry | undefined> {
    const path = confine(given);
    const facts = ROOTS.includes(path) ? FOLDER_FACTS : await store.stat(path);
    return facts && { ...facts, path, name: nameOf(path) };
  }

  async function list(given: string): Promise<FileEntry[]> {
    const folder = confine(given);
    const names = (await store.names(folder)).sort();
    const entries: (FileEntry | undefined)[] = [];
    for (let first = 0; first < names.length; first += ASKED_AT_ONCE) {
      const some = names.slice(first, first + ASKED_AT_ONCE);
      entries.push(...(await Promise.all(some.map((name) => stat(`${folder}/${name}`)))));
    }
    return entries.filter((entry) => entry !== undefined);
  }

  async function put(path: string, content: BlobPart, mode: "replace" | "append"): Promise<void> {
    const [old] = await Promise.all([stat(path), store.mkdir(parentOf(path))]);
    if (old?.isDirectory) throw new Error("A folder can't be written as a file.");
    const kept = old && mode === "append" ? [await store.read(path)] : [];
    await store.write(path, new Blob([...kept, content]));
  }

  async function copyTree(from: string, to: string): Promise<void> {
    if (!(await stat(from))?.isDirectory) return put(to, await store.read(from), "replace");
    await store.mkdir(to);
    for (const name of await store.names(from)) await copyTree(`${from}/${name}`, `${to}/${name}`);
  }

  async function moveTree(from: string, to: string): Promise<void> {
    const isFile = (await stat(from))?.isDirectory === false;
    if (isFile && !(await stat(to))?.isDirectory) {
      await store.mkdir(parentOf(to));
      return store.rename(from, to);
    }
    await copyTree(from, to);
    await store.remove(from);
  }

  const transfer = (carry: typeof copyTree) => (source: string, target: string) =>
    inTurn(async () => {
      const [from, to] = [confine(source), confine(target)];
      if (to.startsWith(`${from}/`)) throw new Error("A folder can't be put inside itself.");
      if (from === to && (await stat(from))) return;
      await carry(from, to);
    });

  const read = async (path: string) => store.read(confine(path));
  const remove = (path: string) => inTurn(() => store.remove(confine(path)));

  return {
    folders: FOLDERS,
    exists: async (path) => (await stat(path)) !== undefined,
    stat,
    list,
    names: async (folder) => store.names(confine(folder)),
    mkdir: (folder) => inTurn(() => store.mkdir(confine(folder))),
    read,
    getReady: store.getReady,
    readText: (path) => inTurn(async () => (await read(path)).text()),
    write: (path, content) => inTurn(() => put(confine(path), content, "replace")),
    append: (path, content) => inTurn(() => put(confine(path), content, "append")),
    copy: transfer(copyTree),
    move: transfer(moveTree),
    async overwrite(given) {
      const path = confine(given);
      const size = await store.sizeOfFiles([path]);
      for (let from = 0; from < size; from += OVERWRITTEN_AT_ONCE) {
        const to = Math.min(from + OVERWRITTEN_AT_ONCE, size);
        await inTurn(() => store.overwrite(path, from, to));
      }
    },
    remove,
    removeFiles: (paths) => inTurn(async () => store.removeFiles(paths.map(confine))),
    onLeaving(given, listener) {
      const path = confine(given);
      return leaving.add((gone) => {
        if (`${path}/`.startsWith(`${gone}/`)) listener();
      });
    },
    async sizeOfFiles(paths) {
      let total = 0;
      for (let first = 0; first < paths.length; first += ASKED_AT_ONCE) {
        const some = paths.slice(first, first + ASKED_AT_ONCE);
        total += await store.sizeOfFiles(some.map(confine));
      }
      return total;
    },
    freeBytes: store.freeBytes,
    async deleteLocalFiles(paths) {
      // One path that is refused must not leave the others on the disk.
      const outcomes = await Promise.allSettled(paths.map(remove));
      for (const outcome of outcomes) if (outcome.status === "rejected") throw outcome.reason;
    },
  };
}
