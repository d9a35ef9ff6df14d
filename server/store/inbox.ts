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
    put({ account, udid }: Addressee, item: Omit<InboxItem, "position">): void {
      db.run(
        `INSERT INTO inbox (account, udid, created, conversationId, sender, kind, body)
         VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT DO UPDATE SET body = excluded.body`,
        ...[account, udid, item.created, item.conversationId, item.sender, item.kind],
        JSON.stringify(item.body),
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

    /** To be called when everything that waits has been sent to the device. */
    markHandedOver({ account, udid }: Addressee): void {
      db.run(
        "UPDATE inbox SET isHandedOver = 1 WHERE account = ? AND udid = ? AND NOT isHandedOver",
        account,
        udid,
      );
    },

    remove({ account, udid }: Addressee, created: string, conversationId: string): void {
      db.run(
        "DELETE FROM inbox WHERE account = ? AND udid = ? AND created = ? AND conversationId = ?",
        ...[account, udid, created, conversationId],
      );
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
