/** What waits for a device lies in its box, which has a number: `inbox` and `groupCopies` go by that. */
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
/** Everybody waits while that many are deleted, or copied. */
const MOST_AT_ONCE = 2000;
const MOST_COPIED_BYTES = 8 * 1024 * 1024;

const boxRow = z.object({ inboxId: z.number() });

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

  /** The newest that lies there, as much as can be copied while everybody waits. */
  function newestIn(box: number): string {
    let space = MOST_COPIED_BYTES;
    const sizes = db.all(
      z.object({ position: z.number(), bytes: z.number() }),
      `SELECT position, octet_length(body) AS bytes FROM inbox INDEXED BY inboxInOrder
       WHERE inboxId = ? ORDER BY position DESC LIMIT ?`,
      ...[box, MOST_AT_ONCE],
    );
    const fitting = sizes.filter(({ bytes }) => {
      space -= bytes;
      return space >= 0;
    });
    return JSON.stringify(fitting.map(({ position }) => position));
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
    db.run(
      `INSERT OR IGNORE INTO fileClaims (file, account, udid, conversationId, sender, created)
       SELECT file, account, ?, conversationId, sender, created FROM fileClaims
       WHERE account = ? AND udid = ? AND heldUntil IS NULL
       ORDER BY created DESC LIMIT ?`,
      ...[to.udid, from.account, from.udid, MOST_AT_ONCE],
    );
  }

  /** Deletes some of what lies there. True once nothing is left. */
  function emptySome(box: number): boolean {
    const most = [box, MOST_AT_ONCE];
    const deleted = [
      db.run(
        `DELETE FROM inbox WHERE position IN
         (SELECT position FROM inbox INDEXED BY inboxInOrder WHERE inboxId = ? LIMIT ?)`,
        ...most,
      ),
      db.run(
        `DELETE FROM groupCopies WHERE (inboxId, post) IN
         (SELECT inboxId, post FROM groupCopies WHERE inboxId = ? LIMIT ?)`,
        ...most,
      ),
    ];
    return deleted.every((rows) => rows < MOST_AT_ONCE);
  }

  /**
   * Nothing waits for the device any more, nor is a file kept for it. Of a full box, most goes later: hundreds of
   * thousands may lie there.
   */
  function emptyBox(device: Owner): void {
    db.run("DELETE FROM fileClaims WHERE account = ? AND udid = ?", device.account, device.udid);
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

  return { boxOf, swapBoxes, shareBox, emptyBox, emptyNext };
}
