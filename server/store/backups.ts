import { z } from "zod";
import { dateText } from "../time";
import { type Database, jsonColumn } from "./database";
import { type Patch, patched } from "./patch";

const text = (initial = "") => z.string().default(initial);
const off = z.boolean().default(false);

const backupSchema = z.object({
  isEnabled: off,
  isEnabledDate: text(),
  includeMedia: off,
  network: text("wifi"),
  schedule: text("daily"),
  vemmoEnabled: off,
  lastCreated: text(),
  lastModified: text(),
  dateAdded: text(),
  deviceName: text(),
  deviceUdid: text(),
  /** The backup key, wrapped on the phone under the PIN and under the recovery phrase. */
  cloudPassword: text(),
  recoveryPhrase: text(),
});

export type Backup = z.infer<typeof backupSchema>;

const backupRow = z.object({ record: jsonColumn(backupSchema) });

export function backupStore(db: Database) {
  const find = (account: string) =>
    db.get(backupRow, "SELECT record FROM backups WHERE account = ?", account)?.record ?? null;

  return {
    find,

    save(account: string, patch: Patch<Backup>): Backup {
      const now = dateText(Date.now());
      const before = find(account) ?? backupSchema.parse({ dateAdded: now });
      const backup = { ...patched(before, patch), lastModified: now };
      if (backup.isEnabled && !before.isEnabled) backup.isEnabledDate = now;
      db.run("REPLACE INTO backups VALUES (?, ?)", account, JSON.stringify(backup));
      return backup;
    },
  };
}
