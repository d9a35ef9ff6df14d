import { randomBytes } from "node:crypto";
import { mkdirSync, readdirSync, rmSync, statSync } from "node:fs";
import { open, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { DAY } from "../time";
import type { Database } from "./database";

const fileRow = z.object({
  id: z.string(),
  owner: z.string(),
  kind: z.enum(["media", "profilePicture", "groupPicture", "debugLog"]),
  contentType: z.string(),
});

export type StoredFile = z.infer<typeof fileRow>;

/** What even an empty file is taken to cost, with its row and its block. */
export const LEAST_SIZE = 8 * 1024;
const START_BYTES = 16;
const UNFINISHED = ".part";
/** For an upload whose message never came. */
const UNCLAIMED_LIFE = 3 * DAY;
const IS_UNCLAIMED = "id NOT IN (SELECT file FROM fileClaims)";

const sumRow = z.object({ bytes: z.number() });
const SUM = `SELECT total(max(size, ${LEAST_SIZE})) AS bytes FROM files`;

/** Files are named by chance: nothing a client sends becomes part of a path. */
export function fileStore(db: Database, folder: string) {
  mkdirSync(folder, { recursive: true });
  const pathOf = (file: { id: string }) => join(folder, file.id);

  // What a killed server left half written.
  for (const name of readdirSync(folder)) if (name.endsWith(UNFINISHED)) rmSync(join(folder, name));

  // Earlier releases kept no sizes.
  db.transaction(() => {
    for (const file of db.all(fileRow, "SELECT * FROM files WHERE size IS NULL")) {
      const size = statSync(pathOf(file), { throwIfNoEntry: false })?.size ?? 0;
      db.run("UPDATE files SET size = ? WHERE id = ?", size, file.id);
    }
  });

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

  async function remove(files: StoredFile[]): Promise<void> {
    db.transaction(() => {
      for (const file of files) db.run("DELETE FROM files WHERE id = ?", file.id);
    });
    await Promise.all(files.map((file) => rm(pathOf(file), { force: true })));
  }

  const removeMedia = (which: string, ...values: (string | number)[]) =>
    remove(db.all(fileRow, `SELECT * FROM files WHERE kind = 'media' AND ${which}`, ...values));

  return {
    pathOf,

    /** Resolves once the bytes are on the disk; leaves nothing behind when `content` or `typeOf` fails. */
    async add(
      { owner, kind }: Pick<StoredFile, "owner" | "kind">,
      content: AsyncIterable<Uint8Array>,
      typeOf: (start: Buffer) => string,
    ): Promise<StoredFile & { size: number }> {
      const id = randomBytes(24).toString("hex");
      const path = pathOf({ id });
      try {
        const { start, size } = await write(path + UNFINISHED, content);
        const contentType = typeOf(start);
        await rename(path + UNFINISHED, path);
        db.run(
          "INSERT INTO files VALUES (?, ?, ?, ?, ?, ?)",
          ...[id, owner, kind, contentType, Date.now(), size],
        );
        return { id, owner, kind, contentType, size };
      } catch (error) {
        await Promise.all([path, path + UNFINISHED].map((left) => rm(left, { force: true })));
        throw error;
      }
    },

    bytesOf: (owner: string) => db.get(sumRow, `${SUM} WHERE owner = ?`, owner)?.bytes ?? 0,
    bytesInAll: () => db.get(sumRow, SUM)?.bytes ?? 0,

    find: (id: string) => db.get(fileRow, "SELECT * FROM files WHERE id = ?", id),

    /** Newest first. */
    ownedBy: (owner: string, kind: StoredFile["kind"]) =>
      db.all(
        fileRow,
        "SELECT * FROM files WHERE owner = ? AND kind = ? ORDER BY rowid DESC",
        owner,
        kind,
      ),

    remove,

    async removeUnclaimed(ids: readonly string[]): Promise<void> {
      const listed = "id IN (SELECT value FROM json_each(?))";
      await removeMedia(`${listed} AND ${IS_UNCLAIMED}`, JSON.stringify(ids));
    },

    /** A message's file waits `life` milliseconds at most, and not for a device that has left. */
    async removeExpired(life: number): Promise<void> {
      db.run(
        "DELETE FROM fileClaims WHERE (account, udid) NOT IN (SELECT account, udid FROM devices)",
      );
      const now = Date.now();
      const isOver = `(createdAt < ? OR createdAt < ? AND ${IS_UNCLAIMED})`;
      await removeMedia(isOver, now - life, now - UNCLAIMED_LIFE);
    },
  };
}
