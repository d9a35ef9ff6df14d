import { z } from "zod";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";

const addressRow = z.object({ sealed: z.string() });
const phoneRow = z.object({ account: z.string(), udid: z.string() });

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

    /** Whether the phone is still to hear of something after the next start. */
    setOwed({ account, udid }: DeviceRef, isOwed: boolean): void {
      db.run(
        "UPDATE pushAddresses SET isOwed = ? WHERE account = ? AND udid = ?",
        ...[isOwed, account, udid],
      );
    },

    owed: (): DeviceRef[] => db.all(phoneRow, "SELECT * FROM pushAddresses WHERE isOwed = 1"),

    /** Naming the address spares a newer one that has come since. */
    remove({ account, udid }: DeviceRef, sealed: string | null = null): void {
      db.run(
        "DELETE FROM pushAddresses WHERE account = ? AND udid = ? AND sealed = coalesce(?, sealed)",
        ...[account, udid, sealed],
      );
    },
  };
}
