import { statSync } from "node:fs";
import { z } from "zod";
import { DAY, HOUR } from "../time";
import { openBlobFolder } from "./blobs";
import type { Database } from "./database";
import { storageUse } from "./storageUse";

const fileRow = z.object({
  id: z.string(),
  owner: z.string(),
  kind: z.enum(["media", "profilePicture", "groupPicture", "debugLog"]),
  contentType: z.string(),
});

export type StoredFile = z.infer<typeof fileRow>;

/** One of perhaps several tries to upload the file of the same message. */
export interface Attempt {
  /** Names the message among its author's. */
  message: string;
  /** Higher than those before it. */
  attempt: number;
}

/** For an upload whose message never came. */
const UNCLAIMED_LIFE = 3 * DAY;
const IS_UNCLAIMED = "id NOT IN (SELECT file FROM fileClaims)";
/** For one that its phone has repeated since. A message that names it may still be on its way. */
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

  async function remove(files: StoredFile[]): Promise<void> {
    db.transaction(() => {
      for (const file of files) db.run("DELETE FROM files WHERE id = ?", file.id);
    });
    await blobs.remove(files);
  }

  function hurryEarlier(owner: string, { message, attempt }: Attempt): void {
    db.run(
      `UPDATE files SET createdAt = min(createdAt, ?)
       WHERE owner = ? AND message = ? AND attempt < ? AND ${IS_UNCLAIMED}`,
      ...[Date.now() - UNCLAIMED_LIFE + REPEATED_LIFE, owner, message, attempt],
    );
  }

  const removeMedia = (which: string, ...values: (string | number)[]) =>
    remove(db.all(fileRow, `SELECT * FROM files WHERE kind = 'media' AND ${which}`, ...values));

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
        db.run(
          "INSERT INTO files VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
          ...[id, owner, kind, contentType, Date.now(), size, message ?? null, attempt ?? null],
        );
        if (message && attempt) hurryEarlier(owner, { message, attempt });
        return { id, owner, kind, contentType, size };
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
      await removeMedia(`${listed} AND ${IS_UNCLAIMED}`, JSON.stringify(ids));
    },

    /** A message's file waits `life` milliseconds at most. */
    async removeExpired(life: number): Promise<void> {
      const now = Date.now();
      const isOver = `(createdAt < ? OR createdAt < ? AND ${IS_UNCLAIMED})`;
      await removeMedia(isOver, now - life, now - UNCLAIMED_LIFE);
    },
  };
}
