/** The phone that made the stored backup. */
import type { BackupSettingsRecord } from "@/api/endpoints/backup";
import { backupAccount } from "../account";
import { parseServerTime } from "../keys/adoptSettings";
import { thisDeviceUdid } from "../keys/requests";
import { fetchBackupSettings } from "../keys/serverSettings";

export interface BackupOriginDevice {
  /**
   * Stays "unknown" when the record names no device, even if its name or time is known.
   */
  verdict: "same" | "different" | "unknown";
  deviceName: string;
  lastBackupAt: number;
}

/**
 * Its empty name and zero time make hasDeviceDetail false, so setting it makes the next
 * loadDeviceInfo ask the server again.
 */
export const NO_ORIGIN: BackupOriginDevice = {
  verdict: "unknown",
  deviceName: "",
  lastBackupAt: 0,
};

/**
 * One value for the whole module, not one per account.
 */
let lastDeviceInfo = NO_ORIGIN;

/** As far as it is known. */
export const getLastDeviceInfo = (): BackupOriginDevice => lastDeviceInfo;

export function setLastDeviceInfo(info: BackupOriginDevice): void {
  lastDeviceInfo = info;
}

/** Whether there is something to show. */
export const hasDeviceDetail = ({ deviceName, lastBackupAt }: BackupOriginDevice): boolean =>
  deviceName !== "" || lastBackupAt > 0;

export function deviceInfoFromSettings({
  deviceName,
  deviceUdid,
  lastCreated,
}: BackupSettingsRecord): BackupOriginDevice {
  const lastBackupAt = parseServerTime(lastCreated);
  // Without an id there is nothing to compare, but name and time are kept: a record with only a
  // name still counts as detail that can be shown.
  if (!deviceUdid) return { verdict: "unknown", deviceName, lastBackupAt };
  const verdict = deviceUdid === thisDeviceUdid() ? "same" : "different";
  return { verdict, deviceName, lastBackupAt };
}

/** Asks the server only when nothing is known that could be shown. */
export async function loadDeviceInfo(account?: string): Promise<BackupOriginDevice> {
  if (hasDeviceDetail(lastDeviceInfo)) return lastDeviceInfo;
  const settings = await fetchBackupSettings(backupAccount(account));
  // A failed fetch and "no_record" both leave the earlier value as it was.
  if (settings && settings !== "no_record") lastDeviceInfo = deviceInfoFromSettings(settings);
  return lastDeviceInfo;
}
