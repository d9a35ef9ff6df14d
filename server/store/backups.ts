import { z } from "zod";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { type Database, jsonColumn } from "./database";
import { type Patch, patched } from "./patch";

const text = (initial = "") => z.string().default(initial);
const off = z.boolean().default(false);

const backupSchema = z.object({
  isEnabled: off,
  isEnabledDate: text(),
  includeMedia: off,
  network: z
    .enum(EYarvoBackupNetwork)
    .catch(EYarvoBackupNetwork.wifi)
    .default(EYarvoBackupNetwork.wifi),
  schedule: z
    .enum(EYarvoBackupSchedule)
    .catch(EYarvoBackupSchedule.daily)
    .default(EYarvoBackupSchedule.daily),
  vemmoEnabled: off,
  /** When the stored snapshot arrived. Empty: there is none to restore. */
  lastCreated: text(),
  lastModified: text(),
  dateAdded: text(),
  /** The device that wrote the stored snapshot. */
  deviceName: text(),
  deviceUdid: text(),
  /** The backup key, wrapped on the phone under the PIN and under the recovery phrase. */
  cloudPassword: text(),
  recoveryPhrase: text(),
});

export type Backup = z.infer<typeof backupSchema>;

/** As phones read it: UTC, with a blank in the middle. A purge and a backup can fall into one second. */
const timeNow = () => new Date().toISOString().slice(0, -1).replace("T", " ");

const backupRow = z.object({ record: jsonColumn(backupSchema) });

export function backupStore(db: Database) {
  const find = (account: string) =>
    db.get(backupRow, "SELECT record FROM backups WHERE account = ?", account)?.record ?? null;

  function save(account: string, patch: Patch<Backup>): Backup {
    const now = timeNow();
    const before = find(account) ?? backupSchema.parse({ dateAdded: now });
    const backup = { ...patched(before, patch), lastModified: now };
    if (backup.isEnabled && !before.isEnabled) backup.isEnabledDate = now;
    db.put("backups", { account, record: backup });
    return backup;
  }

  /** The files that are there by now go with it (`backupObjects.removeGone`). */
  function snapshotGone(account: string): void {
    if (!find(account)) return;
    db.transaction(() => {
      save(account, { lastCreated: "", deviceName: "", deviceUdid: "" });
      db.run(
        `INSERT INTO goneBackups VALUES (?, 1, 1)
         ON CONFLICT DO UPDATE SET count = count + 1, hasFiles = 1`,
        account,
      );
    });
  }

  return {
    find,
    save,

    snapshotStored: (account: string, writer: Pick<Backup, "deviceName" | "deviceUdid">) =>
      save(account, { ...writer, lastCreated: timeNow() }),

    stampSuccess: (account: string) => save(account, { lastCreated: timeNow() }),

    snapshotGone,

    /** What was stored before that moment has nothing left to restore. */
    snapshotWiped(account: string, upTo: number): void {
      if (Date.parse(`${find(account)?.lastCreated}Z`) < upTo) snapshotGone(account);
    },
  };
}
