/** What waits for a device lies in its box, which has a number: `inbox`, `groupCopies` and `fileClaims` go by that. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Database } from "./database";

/** The device to which a box belongs. */
interface Owner {
  account: string;
  udid: string;
}

/** The role of a row that isn't a device: it holds a full box that one has lost, until that has been emptied. */
export const EMPTIED = "emptied";
/** What lies in any other device's box is only waiting to be deleted. */
export const IS_AWAITED = "devices.role IN ('primary', 'linked')";
/** Everybody waits while that many are deleted, or copied. */
const MOST_AT_ONCE = 2000;
/** The engine writes over what it deletes, which takes as long as copying it. */
const MOST_BYTES = 8 * 1024 * 1024;

const boxRow = z.object({ inboxId: z.number() });
const sizeRow = z.object({ place: z.number(), bytes: z.number() });

export function deviceBoxes(db: Database) {
  const boxOf = ({ account, udid }: Owner): number | undefined =>
    db.get(boxRow, "SELECT inboxId FROM devices WHERE account = ? AND udid = ?", account, udid)
      ?.inboxId;

  /** Each device gets the other's box, with all that lies there. */
  function swapBoxes(one: Owner, other: Owner): void {
    const [first, second] = [boxOf(one), boxOf(other)];
    if (first === undefined || second === undefined) return;
    const give = ({ account, udid }: Owner, box: number) =>
      db.run("UPDATE devices SET inboxId = ? WHERE account = ? AND udid = ?", box, account, udid);
    db.transaction(() => {
      // Between two of these, what waits belongs to no device. Lasts until the commit.
      db.run("PRAGMA defer_foreign_keys = ON");
      give(one, -first);
      give(other, first);
      give(one, second);
    });
  }

  /** As many of these as can be dealt with while everybody waits, as JSON. */
  function fitting(sql: string, box: number): string {
    let space = MOST_BYTES;
    const fits = db.all(sizeRow, `${sql} LIMIT ${MOST_AT_ONCE}`, box).filter(({ bytes }) => {
      space -= bytes;
      return space >= 0;
    });
    return JSON.stringify(fits.map(({ place }) => place));
  }

  const newestIn = (box: number) =>
    fitting(
      `SELECT position AS place, octet_length(body) AS bytes FROM inbox INDEXED BY inboxInOrder
       WHERE inboxId = ? ORDER BY position DESC`,
      box,
    );

  /** The newest files that one device awaits are kept for the other as well. */
  function shareClaims(from: Owner, to: Owner): void {
    db.run(
      `INSERT OR IGNORE INTO fileClaims (file, inboxId, account, conversationId, sender, created)
       SELECT file, ?, account, conversationId, sender, created FROM fileClaims
       WHERE inboxId = ? AND heldUntil IS NULL ORDER BY created DESC LIMIT ?`,
      ...[boxOf(to) ?? 0, boxOf(from) ?? 0, MOST_AT_ONCE],
    );
  }

  /** What one device has yet to take in waits for the other as well, unless it is meant for that one alone. */
  function shareBox(from: Owner, to: Owner): void {
    const [box = 0, copy = 0] = [boxOf(from), boxOf(to)];
    db.run(
      `INSERT OR IGNORE INTO inbox
       (inboxId, account, created, conversationId, sender, kind, body, isFromStranger)
       SELECT ?, account, created, conversationId, sender, kind, body, isFromStranger FROM inbox
       WHERE position IN (SELECT value FROM json_each(?)) AND body ->> 'isSentOnce' IS NOT TRUE
       ORDER BY position`,
      ...[copy, newestIn(box)],
    );
    db.run(
      `INSERT OR IGNORE INTO groupCopies (inboxId, post, account)
       SELECT ?, post, account FROM groupCopies WHERE inboxId = ? ORDER BY post DESC LIMIT ?`,
      ...[copy, box, MOST_AT_ONCE],
    );
    shareClaims(from, to);
  }

  /** Deletes some of what lies there. True once nothing is left. */
  function emptySome(box: number): boolean {
    const isListed = "IN (SELECT value FROM json_each(?))";
    db.run(`DELETE FROM inbox WHERE position ${isListed}`, newestIn(box));
    // A post's text goes with its last copy.
    const copies = fitting(
      `SELECT post AS place, octet_length(body) AS bytes FROM groupCopies JOIN groupPosts ON id = post
       WHERE inboxId = ?`,
      box,
    );
    db.run(`DELETE FROM groupCopies WHERE inboxId = ? AND post ${isListed}`, box, copies);
    db.run(
      `DELETE FROM fileClaims WHERE inboxId = ?1 AND file IN
       (SELECT file FROM fileClaims WHERE inboxId = ?1 LIMIT ${MOST_AT_ONCE})`,
      box,
    );
    return !["inbox", "groupCopies", "fileClaims"].some((table) =>
      db.has(`SELECT 1 FROM ${table} WHERE inboxId = ?`, box),
    );
  }

  /**
   * Nothing waits for the device any more, nor is a file kept for it. Of a full box, most goes later: hundreds of
   * thousands may lie there.
   */
  function emptyBox(device: Owner): void {
    const box = boxOf(device);
    if (box === undefined || emptySome(box)) return;
    const heir = { account: device.account, udid: randomUUID() };
    db.run(
      "INSERT INTO devices (account, udid, role) VALUES (?, ?, ?)",
      ...Object.values(heir),
      EMPTIED,
    );
    swapBoxes(device, heir);
  }

  /** Goes on with a box that a device has lost. */
  function emptyNext(): void {
    const next = db.get(
      z.object({ account: z.string(), udid: z.string(), inboxId: z.number() }),
      `SELECT account, udid, inboxId FROM devices WHERE role = '${EMPTIED}' LIMIT 1`,
    );
    if (next && emptySome(next.inboxId)) {
      db.run("DELETE FROM devices WHERE account = ? AND udid = ?", next.account, next.udid);
    }
  }

  return { boxOf, swapBoxes, shareBox, shareClaims, emptyBox, emptyNext };
}
