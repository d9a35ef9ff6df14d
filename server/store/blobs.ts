import { randomBytes } from "node:crypto";
import { open, opendir, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { closedFolder } from "./closedToOthers";
import type { Database } from "./database";
import type { Shelf } from "./storageUse";

export interface Blob {
  id: string;
  size: number;
  /** Its first bytes. */
  start: Buffer;
}

const START_BYTES = 16;
const UNFINISHED = ".part";
/** Files are checked in lots, since the names of all may not fit into the memory. */
const CHECKED_AT_ONCE = 500;
const REMOVED_AT_ONCE = 100;

const idRow = z.object({ id: z.string() });

/**
 * A folder of files that are named by chance: nothing a client sends becomes part of a path. The
 * shelf's table says which of them there are.
 */
export function openBlobFolder(db: Database, shelf: Shelf, folder: string) {
  closedFolder(folder);
  const pathOf = ({ id }: { id: string }) => join(folder, id);

  /** Files that are arriving, by the id that each is about to have. */
  const arriving = new Map<string, Promise<unknown>>();
  let isTidy = false;

  async function write(path: string, content: AsyncIterable<Uint8Array>) {
    const handle = await open(path, "wx+");
    try {
      await writeFile(handle, content);
      await handle.sync();
      const { buffer: start } = await handle.read(Buffer.alloc(START_BYTES), 0, START_BYTES, 0);
      return { start, size: (await handle.stat()).size };
    } finally {
      await handle.close();
    }
  }

  async function take<Row>(
    id: string,
    content: AsyncIterable<Uint8Array>,
    register: (blob: Blob) => Row,
  ): Promise<Row> {
    const path = pathOf({ id });
    try {
      const written = await write(path + UNFINISHED, content);
      await rename(path + UNFINISHED, path);
      return register({ id, ...written });
    } catch (error) {
      await Promise.all([path, path + UNFINISHED].map((left) => rm(left, { force: true })));
      throw error;
    }
  }

  /** In stretches: a backup's files, all at once, would hold everybody up for seconds. */
  async function remove(blobs: readonly { id: string }[]): Promise<void> {
    for (let from = 0; from < blobs.length; from += REMOVED_AT_ONCE) {
      const next = blobs.slice(from, from + REMOVED_AT_ONCE);
      await Promise.all(next.map((blob) => rm(pathOf(blob), { force: true })));
    }
  }

  async function removeUnknown(names: readonly string[]): Promise<void> {
    const listed = `SELECT id FROM ${shelf} WHERE id IN (SELECT value FROM json_each(?))`;
    const known = new Set(db.all(idRow, listed, JSON.stringify(names)).map(({ id }) => id));
    const isArriving = (name: string) => arriving.has(name.replace(UNFINISHED, ""));
    const unknown = names.filter((name) => !known.has(name) && !isArriving(name));
    await remove(unknown.map((id) => ({ id })));
  }

  return {
    pathOf,

    /** Resolves once the bytes are on the disk and `register` has taken them in; else nothing stays. */
    async add<Row>(
      content: AsyncIterable<Uint8Array>,
      register: (blob: Blob) => Row,
    ): Promise<Row> {
      const id = randomBytes(24).toString("hex");
      const taken = take(id, content, register);
      arriving.set(id, taken);
      try {
        return await taken;
      } finally {
        arriving.delete(id);
      }
    },

    /** Before the database closes: what has arrived is taken in, also if its line has broken since. */
    settled: () => Promise.allSettled(arriving.values()),

    remove,

    /** What a killed server has left half written, or without its row. Looks once in each run. */
    async removeForgotten(): Promise<void> {
      if (isTidy) return;
      let names: string[] = [];
      for await (const { name } of await opendir(folder, { bufferSize: CHECKED_AT_ONCE })) {
        names.push(name);
        if (names.length < CHECKED_AT_ONCE) continue;
        await removeUnknown(names);
        names = [];
      }
      await removeUnknown(names);
      isTidy = true;
    },
  };
}
