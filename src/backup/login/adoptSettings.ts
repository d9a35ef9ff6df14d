import type { BackupSettingsRecord } from "@/api/endpoints/backup";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { EBackupFrequency, setBackupFrequency } from "../settings";

const FREQUENCIES: Record<EYarvoBackupSchedule, EBackupFrequency> = {
  [EYarvoBackupSchedule.daily]: EBackupFrequency.daily,
  [EYarvoBackupSchedule.weekly]: EBackupFrequency.weekly,
  [EYarvoBackupSchedule.monthly]: EBackupFrequency.monthly,
};

/** The server writes "2024-03-01 10:00:00" and means UTC. 0 when it is no time. */
export const parseServerTime = (text: string): number =>
  Date.parse(`${text.replace(" ", "T")}Z`) || 0;

/** Repeats on this phone what the server holds. Whether backup is on here isn't the server's to say. */
export function applyServerSettingsToPrefs(settings: BackupSettingsRecord, account: string): void {
  const { lastSuccessAt, destination, ...prefs } = backupPrefs;
  setBackupFrequency(FREQUENCIES[settings.schedule], account);
  prefs.includeMedia.of(account).set(settings.includeMedia);
  const isAnyNetwork = settings.network === EYarvoBackupNetwork.wifiCellular;
  prefs.mediaNetwork.of(account).set(isAnyNetwork ? "any" : "wifi");
  prefs.vemmoOnServer.of(account).set(settings.vemmoEnabled);
  if (settings.isEnabled && !destination.of(account).get()) {
    destination.of(account).set(settings.vemmoEnabled ? "vemmo" : "cloud");
  }

  const createdAt = parseServerTime(settings.lastCreated);
  const success = lastSuccessAt.of(account);
  if (createdAt > success.get()) success.set(createdAt);
  const isAnothers = settings.deviceUdid !== "" && settings.deviceUdid !== device.info.uniqueId;
  prefs.othersBackupAt.of(account).set(isAnothers ? createdAt : 0);
}

/** When the person last restored, on this phone, what another had stored, or gave it up. */
export const lastDecisionOn = (account: string): number =>
  Math.max(backupPrefs.restoredAt.of(account).get(), backupPrefs.givenUpAt.of(account).get());

/**
 * Another phone made the stored backup, and the person has neither restored it nor given it up. Until
 * then nothing may take its place.
 */
export const isBackupOfAnotherPhone = (account: string): boolean =>
  backupPrefs.othersBackupAt.of(account).get() > lastDecisionOn(account);
