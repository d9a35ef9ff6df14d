import { randomUUID } from "node:crypto";
import { z } from "zod";
import { DAY, HOUR } from "../time";
import { type Database, flagColumn } from "./database";
import { forgetOldest } from "./forgetting";

const SHARE_LINK_LIFE = 7 * DAY;
/** How long a link is kept once it has expired. */
const EXPIRED_LINK_MEMORY = 30 * DAY;
/** How long after opening a link its owner may be added. */
const VISIT_LIFE = HOUR;

const linkRow = z.object({
  key: z.string(),
  owner: z.string(),
  kind: z.enum(["share", "qr", "business"]),
  createdAt: z.number(),
  expiresAt: z.number().nullable(),
  isUsed: flagColumn,
});

export type Link = z.infer<typeof linkRow>;

export function linkStore(db: Database) {
  return {
    create(owner: string, kind: Link["kind"]): string {
      const key = randomUUID();
      const createdAt = Date.now();
      const expiresAt = kind === "share" ? createdAt + SHARE_LINK_LIFE : null;
      db.put("links", { key, owner, kind, createdAt, expiresAt });
      return key;
    },

    find: (key: string) => db.get(linkRow, "SELECT * FROM links WHERE key = ?", key),

    /**
     * The newest code, if it lets in everybody. Whom the owner has removed since may stand before him today. The earlier
     * codes, of which some may be printed, go on working for all others.
     */
    currentQrKey: (owner: string) =>
      db.get(
        linkRow,
        `SELECT * FROM links WHERE owner = ?1 AND kind = 'qr' AND expiresAt IS NULL AND NOT EXISTS (
           SELECT 1 FROM contacts WHERE owner = ?1 AND NOT isFriend AND removedAt > createdAt)
         ORDER BY createdAt DESC LIMIT 1`,
        owner,
      )?.key,

    expireQrLink(owner: string): void {
      db.run(
        "UPDATE links SET expiresAt = ? WHERE owner = ? AND kind = 'qr' AND expiresAt IS NULL",
        Date.now(),
        owner,
      );
    },

    markUsed(key: string): void {
      db.run("UPDATE links SET isUsed = 1 WHERE key = ?", key);
    },

    addVisit(visitor: string, key: string): void {
      db.put("linkVisits", { visitor, key, at: Date.now() });
    },

    removeVisit(visitor: string, key: string): void {
      db.run("DELETE FROM linkVisits WHERE visitor = ? AND key = ?", visitor, key);
    },

    visitedLately: (visitor: string, owner: string) =>
      db.all(
        linkRow,
        `SELECT links.* FROM linkVisits JOIN links USING (key)
         WHERE visitor = ? AND owner = ? AND at > ? ORDER BY at DESC`,
        visitor,
        owner,
        Date.now() - VISIT_LIFE,
      ),

    forgetOld(): void {
      forgetOldest(db, "links", "expiresAt", Date.now() - EXPIRED_LINK_MEMORY);
      forgetOldest(db, "linkVisits", "at", Date.now() - VISIT_LIFE);
    },
  };
}
