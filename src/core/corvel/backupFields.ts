import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { isOn, isRecord } from "@/wire/json";

const BACKUP_DEFAULTS = {
  yb_isEnabled: false,
  yb_isEnabledDate: "",
  yb_includeMedia: false,
  yb_network: EYarvoBackupNetwork.wifi,
  yb_lastCreated: "",
  yb_dateAdded: "",
  yb_lastModified: "",
  yb_schedule: EYarvoBackupSchedule.daily,
  yb_hasRecovery: false,
  yb_vemmoEnabled: false,
};

export const YARVOBACKUP_USER_FIELDS: readonly string[] = Object.keys(BACKUP_DEFAULTS);

/** Gives a user row its ten backup fields in place, also from columns named in lower case. */
export function normaliseYarvoBackupFields(record: unknown): void {
  if (!isRecord(record)) return;
  for (const [field, fallback] of Object.entries(BACKUP_DEFAULTS)) {
    const raw = record[field] ?? record[field.toLowerCase()];
    delete record[field.toLowerCase()];
    record[field] = typeof fallback === "boolean" ? isOn(raw) : raw || fallback;
  }
}

/** Backup settings never travel to the account server. A record without any is handed back. */
export function stripYarvoBackupFields<Fields extends object>(record: Fields): Partial<Fields> {
  const backupFields = Object.keys(record).filter((field) => field.startsWith("yb_"));
  if (backupFields.length === 0) return record;
  const stripped = { ...record };
  for (const field of backupFields) Reflect.deleteProperty(stripped, field);
  return stripped;
}
