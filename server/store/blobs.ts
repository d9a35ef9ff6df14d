import { randomBytes } from "node:crypto";
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { open, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setImmediate as nextRound } from "node:timers/promises";
import { z } from "zod";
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

const idRow = z.object({ rowid: z.number(), id: z.string() });

/**
 * A folder of files that are named by chance: nothing a client sends becomes part of a path. The
 * shelf's table says which of them there are.
 */
export function openBlobFolder(db: Database, shelf: Shelf, folder: string) {
  mkdirSync(folder, { recursive: true });
  const pathOf = ({ id }: { id: string }) => join(folder, id);

  // What a killed server left half written.
  for (const name of readdirSync(folder)) if (name.endsWith(UNFINISHED)) rmSync(join(folder, name));

  /** Before anything new can arrive. */
  const atStart = new Set(readdirSync(folder));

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
    content: AsyncIterable<Uint8Array>,
    register: (blob: Blob) => Row,
  ): Promise<Row> {
    const id = randomBytes(24).toString("hex");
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

  async function remove(blobs: readonly { id: string }[]): Promise<void> {
    await Promise.all(blobs.map((blob) => rm(pathOf(blob), { force: true })));
  }

  const arriving = new Set<Promise<unknown>>();

  return {
    pathOf,

    /** Resolves once the bytes are on the disk and `register` has taken them in; else nothing stays. */
    async add<Row>(
      content: AsyncIterable<Uint8Array>,
      register: (blob: Blob) => Row,
    ): Promise<Row> {
      const taken = take(content, register);
      arriving.add(taken);
      try {
        return await taken;
      } finally {
        arriving.delete(taken);
      }
    },

    /** Before the database closes: what has arrived is taken in, also if its line has broken since. */
    settled: () => Promise.allSettled(arriving),

    remove,

    /** What a server that was killed between the disk and the database has left, and nobody knows. */
    async removeForgotten(): Promise<void> {
      // A little at a time: there may be very many, and others wait for the database.
      const next = `SELECT rowid, id FROM ${shelf} WHERE rowid > ? ORDER BY rowid LIMIT 500`;
      let last: number | undefined = 0;
      while (last !== undefined && atStart.size > 0) {
        const rows: { rowid: number; id: string }[] = db.all(idRow, next, last);
        for (const { id } of rows) atStart.delete(id);
        last = rows.at(-1)?.rowid;
        await nextRound();
      }
      await remove([...atStart].map((id) => ({ id })));
      atStart.clear();
    },
  };
}
