import { randomBytes } from "node:crypto";
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { open, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";

export interface Blob {
  id: string;
  size: number;
  /** Its first bytes. */
  start: Buffer;
}

const START_BYTES = 16;
const UNFINISHED = ".part";

/** A folder of files that are named by chance: nothing a client sends becomes part of a path. */
export function openBlobFolder(folder: string) {
  mkdirSync(folder, { recursive: true });
  const pathOf = ({ id }: { id: string }) => join(folder, id);

  // What a killed server left half written.
  for (const name of readdirSync(folder)) if (name.endsWith(UNFINISHED)) rmSync(join(folder, name));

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

  const arriving = new Set<Promise<unknown>>();

  return {
    pathOf,
    ids: () => readdirSync(folder),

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

    async remove(blobs: readonly { id: string }[]): Promise<void> {
      await Promise.all(blobs.map((blob) => rm(pathOf(blob), { force: true })));
    },
  };
}
