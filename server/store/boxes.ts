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
/** Everybody waits while that many are deleted. */
const EMPTIED_AT_ONCE = 2000;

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

  /** Deletes some of what lies there. True once nothing is left. */
  function emptySome(box: number): boolean {
    const most = [box, EMPTIED_AT_ONCE];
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
    return deleted.every((rows) => rows < EMPTIED_AT_ONCE);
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

  return { boxOf, swapBoxes, emptyBox, emptyNext };
}
