import { z } from "zod";
import { type Database, jsonColumn } from "./database";

const itemRow = z.object({
  position: z.number(),
  created: z.string(),
  conversationId: z.string(),
  sender: z.string(),
  /** How the item reaches the device; the socket side chooses the words. */
  kind: z.string(),
  body: jsonColumn(z.unknown()),
});

export type InboxItem = z.infer<typeof itemRow>;

interface Addressee {
  account: string;
  udid: string;
}

/** What waits for a device, until that device says that it has it. */
export function inboxStore(db: Database) {
  return {
    /** A repeat replaces the stored copy and keeps its place in the line. */
    put(
      { account, udid }: Addressee,
      item: Omit<InboxItem, "position">,
      isHandedOver = false,
    ): void {
      db.run(
        `INSERT INTO inbox (account, udid, created, conversationId, sender, kind, body, isHandedOver)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET body = excluded.body, isHandedOver = excluded.isHandedOver`,
        ...[account, udid, item.created, item.conversationId, item.sender, item.kind],
        JSON.stringify(item.body),
        isHandedOver,
      );
    },

    waitingFor: ({ account, udid }: Addressee) =>
      db.all(
        itemRow,
        "SELECT * FROM inbox WHERE account = ? AND udid = ? ORDER BY position",
        account,
        udid,
      ),

    countFor: ({ account, udid }: Addressee) =>
      db.get(
        z.object({ count: z.number() }),
        "SELECT count(*) AS count FROM inbox WHERE account = ? AND udid = ?",
        account,
        udid,
      )?.count ?? 0,

    countOfKinds: ({ account, udid }: Addressee, kinds: string[]) =>
      db.get(
        z.object({ count: z.number() }),
        `SELECT count(*) AS count FROM inbox
         WHERE account = ? AND udid = ? AND kind IN (SELECT value FROM json_each(?))`,
        ...[account, udid, JSON.stringify(kinds)],
      )?.count ?? 0,

    /** To be called when everything that waits has been sent to the device. */
    markHandedOver({ account, udid }: Addressee): void {
      db.run(
        "UPDATE inbox SET isHandedOver = 1 WHERE account = ? AND udid = ? AND NOT isHandedOver",
        account,
        udid,
      );
    },

    /** A device can only be done with what it was given: a newer item under that name stays. */
    remove({ account, udid }: Addressee, created: string, conversationId: string): void {
      db.run(
        `DELETE FROM inbox
         WHERE account = ? AND udid = ? AND created = ? AND conversationId = ? AND isHandedOver`,
        ...[account, udid, created, conversationId],
      );
    },

    removeAt(position: number): void {
      db.run("DELETE FROM inbox WHERE position = ?", position);
    },

    removeOfChat({ account, udid }: Addressee, conversationId: string, kinds: string[]): void {
      db.run(
        `DELETE FROM inbox WHERE account = ? AND udid = ? AND conversationId = ?
         AND kind IN (SELECT value FROM json_each(?))`,
        ...[account, udid, conversationId, JSON.stringify(kinds)],
      );
    },

    clear({ account, udid }: Addressee): void {
      db.run("DELETE FROM inbox WHERE account = ? AND udid = ?", account, udid);
    },

    /** Two senders can share a millisecond, so a time alone may only name what the device has. */
    removeHandedOver({ account, udid }: Addressee, created: string): void {
      db.run(
        "DELETE FROM inbox WHERE account = ? AND udid = ? AND created = ? AND isHandedOver",
        ...[account, udid, created],
      );
    },
  };
}
