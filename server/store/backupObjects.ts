import { createHash, randomBytes } from "node:crypto";
import { z } from "zod";
import type { ObjectCredentials } from "@/wire/objects";
import { DAY, HOUR } from "../time";
import { openBlobFolder } from "./blobs";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";
import { forgetOldest } from "./forgetting";
import { storageUse } from "./storageUse";

/** After this, the phone asks for a new session. */
const RENEWED_AFTER = HOUR;
/** A download that a bad line breaks goes on with the session that it began with. */
const SESSION_LIFE = DAY;
const SESSIONS_KEPT = 10;
/** Everybody waits while that many are deleted. */
const REMOVED_AT_ONCE = 500;

const objectRow = z.object({ key: z.string(), id: z.string(), size: z.number() });
const holderRow = z.object({ account: z.string(), udid: z.string() });
const ownerRow = holderRow.pick({ account: true });
const countRow = z.object({ count: z.number() });

const HALF_CLOSED = `SELECT number AS account FROM accounts
  WHERE closedAt > 0 AND EXISTS (SELECT 1 FROM backupObjects WHERE account = number)`;

export type BackupObject = z.infer<typeof objectRow>;
type Secrets = Omit<ObjectCredentials, "bucketName">;

const digestOf = ({ accessKey, secretKey, sessionToken }: Secrets) =>
  createHash("sha256").update([accessKey, secretKey, sessionToken].join("\n")).digest("hex");

const randomText = (bytes: number) => randomBytes(bytes).toString("base64url");

/** What phones back up, sealed by them. Each account has a folder of its own, and its keys are paths in it. */
export function backupObjectStore(db: Database, folder: string) {
  const blobs = openBlobFolder(db, "backupObjects", folder);

  const find = (account: string, key: string) =>
    db.get(objectRow, "SELECT * FROM backupObjects WHERE account = ? AND key = ?", account, key);

  /** Objects in the order of their keys, from behind `after` or from the first. */
  const list = (account: string, prefix = "", after = "", most = -1) =>
    db.all(
      objectRow,
      `SELECT * FROM backupObjects WHERE account = ?1 AND key > ?3 AND key >= ?2
       AND key < ?2 || char(0x10FFFF) ORDER BY key LIMIT ?4`,
      ...[account, prefix, after, most],
    );

  function forget(objects: BackupObject[]): void {
    const ids = JSON.stringify(objects.map(({ id }) => id));
    db.run("DELETE FROM backupObjects WHERE id IN (SELECT value FROM json_each(?))", ids);
  }

  async function remove(objects: BackupObject[]): Promise<void> {
    forget(objects);
    await blobs.remove(objects);
  }

  /**
   * Of an account that is closed, so that no more come. Hundreds of thousands may lie there. The files go first, since on a
   * full disk no row does.
   */
  async function removeAll(account: string): Promise<void> {
    const next = () => list(account, "", "", REMOVED_AT_ONCE);
    for (let page = next(); page.length > 0; page = next()) {
      await blobs.remove(page);
      forget(page);
    }
  }

  /** How many backups of the account were deleted or wiped. What arrives belongs to the next one. */
  const countGone = (account: string) =>
    db.get(countRow, "SELECT count FROM goneBackups WHERE account = ?", account)?.count ?? 0;

  /**
   * What is left of backups that are gone: the phone that was to delete it may have been ended for good. The rows go first,
   * since a phone that begins anew sends only what isn't listed.
   */
  async function removeGone(account: string): Promise<void> {
    const next = () =>
      db.all(
        objectRow,
        `SELECT backupObjects.* FROM goneBackups JOIN backupObjects USING (account)
         WHERE account = ? AND hasFiles AND goneBefore < count LIMIT ${REMOVED_AT_ONCE}`,
        account,
      );
    for (let page = next(); page.length > 0; page = next()) await remove(page);
    db.run("UPDATE goneBackups SET hasFiles = 0 WHERE account = ? AND hasFiles", account);
  }

  let isTidy = false;
  /** Also what is left of accounts whose closing was cut short. */
  async function removeForgotten(): Promise<void> {
    await blobs.removeForgotten();
    const gone = db.all(ownerRow, "SELECT account FROM goneBackups WHERE hasFiles = 1");
    for (const { account } of gone) await removeGone(account);
    const closed = isTidy ? [] : db.all(ownerRow, HALF_CLOSED);
    for (const { account } of closed) await removeAll(account);
    isTidy = true;
  }

  return {
    find,
    list,
    remove,
    removeAll,
    countGone,
    removeGone,
    removeForgotten,
    pathOf: blobs.pathOf,
    settled: blobs.settled,

    ...storageUse(db, "backupObjects"),

    /** The key's old object stays whole until the new one has arrived. `arrived` belongs to the same commit. */
    async put(
      account: string,
      key: string,
      content: AsyncIterable<Uint8Array>,
      arrived: () => void,
    ): Promise<void> {
      const previous = await blobs.add(content, ({ id, size }) =>
        db.transaction(() => {
          const replaced = find(account, key);
          db.run(
            `INSERT INTO backupObjects VALUES (?, ?, ?, ?, ?)
             ON CONFLICT DO UPDATE
             SET id = excluded.id, size = excluded.size, goneBefore = excluded.goneBefore`,
            ...[account, key, id, size, countGone(account)],
          );
          arrived();
          return replaced;
        }),
      );
      if (previous) await blobs.remove([previous]);
    },

    /** Good for the account's own folder, while the device holds the account. */
    openSession({ account, udid }: DeviceRef): Secrets & { renewAt: number } {
      const secrets = {
        accessKey: randomText(12),
        secretKey: randomText(24),
        sessionToken: randomText(32),
      };
      const now = Date.now();
      db.transaction(() => {
        db.run(
          "INSERT INTO objectSessions VALUES (?, ?, ?, ?)",
          ...[digestOf(secrets), account, udid, now + SESSION_LIFE],
        );
        db.run(
          `DELETE FROM objectSessions WHERE digest IN (SELECT digest FROM objectSessions
           WHERE account = ? AND udid = ? ORDER BY expiresAt DESC LIMIT -1 OFFSET ?)`,
          ...[account, udid, SESSIONS_KEPT],
        );
      });
      return { ...secrets, renewAt: now + RENEWED_AFTER };
    },

    forgetOld(): void {
      forgetOldest(db, "objectSessions", "expiresAt", Date.now());
    },

    endSessions(account: string): void {
      db.run("DELETE FROM objectSessions WHERE account = ?", account);
    },

    findSession: (secrets: Secrets) =>
      db.get(
        holderRow,
        "SELECT account, udid FROM objectSessions WHERE digest = ? AND expiresAt > ?",
        digestOf(secrets),
        Date.now(),
      ),
  };
}
