import { randomBytes } from "node:crypto";
import { createWriteStream, mkdirSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { z } from "zod";
import type { Database } from "./database";

const fileRow = z.object({
  id: z.string(),
  owner: z.string(),
  kind: z.enum(["media", "profilePicture", "groupPicture", "debugLog"]),
  contentType: z.string(),
});

export type StoredFile = z.infer<typeof fileRow>;

/** Files are named by chance: nothing a client sends becomes part of a path. */
export function fileStore(db: Database, folder: string) {
  mkdirSync(folder, { recursive: true });
  const pathOf = (file: StoredFile) => join(folder, file.id);

  return {
    pathOf,

    /** Resolves once the bytes are on the disk; leaves nothing behind when `content` fails. */
    async add(
      description: Omit<StoredFile, "id">,
      content: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
    ): Promise<StoredFile> {
      const file = { ...description, id: randomBytes(24).toString("hex") };
      try {
        await pipeline(content, createWriteStream(pathOf(file), { flush: true }));
        db.run(
          "INSERT INTO files VALUES (?, ?, ?, ?, ?)",
          ...[file.id, file.owner, file.kind, file.contentType, Date.now()],
        );
        return file;
      } catch (error) {
        await rm(pathOf(file), { force: true });
        throw error;
      }
    },

    find: (id: string) => db.get(fileRow, "SELECT * FROM files WHERE id = ?", id),

    /** Newest first. */
    ownedBy: (owner: string, kind: StoredFile["kind"]) =>
      db.all(
        fileRow,
        "SELECT * FROM files WHERE owner = ? AND kind = ? ORDER BY rowid DESC",
        owner,
        kind,
      ),

    async remove(files: StoredFile[]): Promise<void> {
      for (const file of files) db.run("DELETE FROM files WHERE id = ?", file.id);
      await Promise.all(files.map((file) => rm(pathOf(file), { force: true })));
    },
  };
}
