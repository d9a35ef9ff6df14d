import { statSync } from "node:fs";
import { z } from "zod";
import { DAY, HOUR } from "../time";
import { openBlobFolder } from "./blobs";
import type { Database } from "./database";
import { type AwaitedFile, awaitedFiles } from "./fileClaims";
import { storageUse } from "./storageUse";

const fileRow = z.object({
  id: z.string(),
  owner: z.string(),
  kind: z.enum(["media", "profilePicture", "groupPicture", "debugLog"]),
  contentType: z.string(),
});

const placeRow = z.object({ place: z.number() });

export type StoredFile = z.infer<typeof fileRow>;

/** One of perhaps several tries to upload the file of the same message. */
export interface Attempt {
  /** Names the message among its author's. */
  message: string;
  /** Higher with each new try. */
  attempt: number;
}

/** The page on which the app sends one names these days. */
const DEBUG_LOG_LIFE = 30 * DAY;
/** For an upload whose message never came, or that no group was told of. */
const UNCLAIMED_LIFE = 3 * DAY;
/**
 * Picks a message's file that no device is to fetch, and a group's picture that no group shows. The
 * plus lets the index help.
 */
const IS_UNCLAIMED = `(kind = 'media' AND id NOT IN (SELECT file FROM fileClaims)
  OR kind = 'groupPicture'
  AND NOT EXISTS (SELECT 1 FROM chatGroups WHERE details ->> 'picture' = +files.id))`;
/** Hundreds of thousands of files may be stored, and everybody waits while they are looked through. */
const LOOKED_THROUGH_AT_ONCE = 5000;
const REMOVED_AT_ONCE = 200;
/** For an upload that the phone has repeated since. A message that names the first file may still be on its way. */
const REPEATED_LIFE = HOUR;

export function fileStore(db: Database, folder: string) {
  const blobs = openBlobFolder(db, "files", folder);
  const { pathOf, settled, removeForgotten } = blobs;

  // Earlier releases kept no sizes.
  db.transaction(() => {
    for (const file of db.all(fileRow, "SELECT * FROM files WHERE size IS NULL")) {
      const size = statSync(pathOf(file), { throwIfNoEntry: false })?.size ?? 0;
      db.run("UPDATE files SET size = ? WHERE id = ?", size, file.id);
    }
  });

  function forget(files: StoredFile[]): void {
    db.transaction(() => {
      for (const file of files) db.run("DELETE FROM files WHERE id = ?", file.id);
    });
  }

  async function remove(files: StoredFile[]): Promise<void> {
    forget(files);
    await blobs.remove(files);
  }

  /** What has run out goes from the disk first: on a full one no row does, and nothing would ever make space. */
  async function clearOut(files: StoredFile[]): Promise<void> {
    await blobs.remove(files);
    forget(files);
  }

  function hurryEarlier(owner: string, { message, attempt }: Attempt): void {
    db.run(
      `UPDATE files SET createdAt = min(createdAt, ?)
       WHERE owner = ? AND message = ? AND attempt < ? AND ${IS_UNCLAIMED}`,
      ...[Date.now() - UNCLAIMED_LIFE + REPEATED_LIFE, owner, message, attempt],
    );
  }

  const those = (which: string, ...values: (string | number)[]) =>
    db.all(fileRow, `SELECT * FROM files WHERE ${which}`, ...values);

  /** The row up to which the files have been looked through. After the last it begins anew. */
  let lookedUpTo = 0;

  async function removeForsaken(): Promise<void> {
    const last = db.get(
      placeRow,
      "SELECT rowid AS place FROM files WHERE rowid > ? ORDER BY rowid LIMIT 1 OFFSET ?",
      ...[lookedUpTo, LOOKED_THROUGH_AT_ONCE - 1],
    );
    const stretch = [lookedUpTo, last?.place ?? Number.MAX_SAFE_INTEGER];
    lookedUpTo = last?.place ?? 0;
    const forsaken = those(
      `rowid > ? AND rowid <= ? AND createdAt < ? AND ${IS_UNCLAIMED}`,
      ...[...stretch, Date.now() - UNCLAIMED_LIFE],
    );
    await clearOut(forsaken);
  }

  return {
    pathOf,
    settled,
    removeForgotten,

    /** Leaves nothing behind when `content` or `typeOf` fails. */
    add(
      { owner, kind, message, attempt }: Pick<StoredFile, "owner" | "kind"> & Partial<Attempt>,
      content: AsyncIterable<Uint8Array>,
      typeOf: (start: Buffer) => string,
    ): Promise<StoredFile & { size: number }> {
      return blobs.add(content, ({ id, size, start }) => {
        const contentType = typeOf(start);
        const file = { id, owner, kind, contentType, size };
        const tried = { message: message ?? null, attempt: attempt ?? null };
        db.put("files", { ...file, ...tried, createdAt: Date.now() });
        if (message && attempt) hurryEarlier(owner, { message, attempt });
        return file;
      });
    },

    ...storageUse(db, "files"),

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
      for (let from = 0; from < ids.length; from += REMOVED_AT_ONCE) {
        const next = JSON.stringify(ids.slice(from, from + REMOVED_AT_ONCE));
        await remove(those(`${listed} AND ${IS_UNCLAIMED}`, next));
      }
    },

    /**
     * A message's file waits `life` milliseconds at most, and a debug log has a life of its own. `tell` hears who had
     * yet to fetch one.
     */
    async removeExpired(
      life: number,
      tell: (awaited: AwaitedFile[]) => void = () => {},
    ): Promise<void> {
      const olderThan = (age: number, kind: StoredFile["kind"]) =>
        those("kind = ? AND createdAt < ? LIMIT ?", kind, Date.now() - age, REMOVED_AT_ONCE);
      const next = () => [...olderThan(life, "media"), ...olderThan(DEBUG_LOG_LIFE, "debugLog")];
      // Once files are kept for fewer days than before, most of them may have to go.
      for (let files = next(); files.length > 0; files = next()) {
        const ids = files.map(({ id }) => id);
        const awaited = awaitedFiles(db, ids);
        await clearOut(files);
        tell(awaited);
      }
      await removeForsaken();
    },
  };
}
