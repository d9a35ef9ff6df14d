import { z } from "zod";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";

const addressRow = z.object({ sealed: z.string() });
const owedRow = z.object({ account: z.string(), udid: z.string(), chatId: z.string() });

/** Where a phone's pushes go. An address goes with its device. */
export function pushAddressStore(db: Database) {
  const find = db.remember(["pushAddresses", "devices"], (account: string, udid: string) =>
    db.get(addressRow, "SELECT * FROM pushAddresses WHERE account = ? AND udid = ?", account, udid),
  );

  return {
    find: ({ account, udid }: DeviceRef) => find(account, udid)?.sealed ?? null,

    /** A phone has one person at a time: whoever was there before gets nothing there any more. */
    set({ account, udid }: DeviceRef, sealed: string): void {
      db.run("DELETE FROM pushAddresses WHERE udid = ?", udid);
      db.run(
        "INSERT INTO pushAddresses (account, udid, sealed) VALUES (?, ?, ?)",
        ...[account, udid, sealed],
      );
    },

    /** The phone is still to hear of this chat after the next start. */
    owe({ account, udid }: DeviceRef, chatId: string): void {
      if (find(account, udid)) db.put("pushesOwed", { account, udid, chatId });
    },

    /** Any of them, which is owed no more. */
    takeOwed(): z.infer<typeof owedRow> | null {
      const owed = db.get(owedRow, "SELECT * FROM pushesOwed LIMIT 1");
      if (owed) {
        db.run(
          "DELETE FROM pushesOwed WHERE account = ? AND udid = ? AND chatId = ?",
          ...[owed.account, owed.udid, owed.chatId],
        );
      }
      return owed;
    },

    /** Naming the address spares a newer one that has come since. */
    remove({ account, udid }: DeviceRef, sealed: string | null = null): void {
      db.run(
        "DELETE FROM pushAddresses WHERE account = ? AND udid = ? AND sealed = coalesce(?, sealed)",
        ...[account, udid, sealed],
      );
    },
  };
}
