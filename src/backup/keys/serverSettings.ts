/** The account's backup settings, as the backup server keeps them. */
import { apiService } from "@/api";
import type { BackupSettingsRecord } from "@/api/endpoints/backup";
import type { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { backupAccount } from "../account";
import {
  askBackupServer,
  changeAtServer,
  followBackupServer,
  isLocalKeyMode,
  thisDevice,
} from "./requests";
import { fetchBackupKeys } from "./storedBlobs";

/**
 * A field left undefined isn't part of the change, whereas false is a value to be saved.
 */
export interface BackupSettingsChange {
  isEnabled?: boolean;
  includeMedia?: boolean;
  network?: EYarvoBackupNetwork;
  schedule?: EYarvoBackupSchedule;
  vemmoEnabled?: boolean;
}

/** Leaves the settings that aren't given as they are. Resolves with whether the server has them. */
export async function saveBackupSettings(
  { isEnabled, includeMedia, network, schedule, vemmoEnabled }: BackupSettingsChange,
  account = backupAccount(),
): Promise<boolean> {
  const changes = {
    IsEnabled: isEnabled,
    IncludeMedia: includeMedia,
    Network: network,
    Schedule: schedule,
    VemmoEnabled: vemmoEnabled,
  };
  // So { isEnabled: false } is sent, while {} resolves with true and no request is made. Local
  // mode also counts as saved.
  const isNothing = Object.values(changes).every((value) => value === undefined);
  if (isLocalKeyMode() || isNothing) return true;
  return changeAtServer(account, () => apiService.ybSaveSettings({ ...changes, ...thisDevice() }));
}

/**
 * In local mode there is nobody to tell, so this resolves with true at once.
 */
export async function reportBackupSuccess(account = backupAccount()): Promise<boolean> {
  return (
    isLocalKeyMode() || changeAtServer(account, () => apiService.ybReportSuccess(thisDevice()))
  );
}

/** Nothing when the server can't be asked. */
export async function fetchBackupSettings(
  account = backupAccount(),
): Promise<BackupSettingsRecord | "no_record" | undefined> {
  if (isLocalKeyMode()) return "no_record";
  const answer = await followBackupServer(account);
  // Keeps two cases apart: an answer without a record becomes "no_record", and no answer stays
  // undefined. Callers such as pathOfPhrase treat the second as an error.
  return answer && (answer.data ?? "no_record");
}

export async function fetchBackupStatus(
  account = backupAccount(),
): Promise<{ isEnabled: boolean; hasRecovery: boolean } | undefined> {
  // Asks directly rather than through followBackupServer, so no settings are adopted from this
  // answer.
  if (!isLocalKeyMode()) return (await askBackupServer(account, apiService.ybGetStatus))?.data;
  // Without a server both flags rest on whether wrapped keys are found. A failed look-up counts as
  // none.
  const hasKeys = Boolean(await fetchBackupKeys(account));
  return { isEnabled: hasKeys, hasRecovery: hasKeys };
}
