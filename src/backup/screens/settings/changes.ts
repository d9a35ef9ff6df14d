import { ensureBackupBucketFolder, waitForBucketSession } from "@/backup/bucket/session";
import { discardVemmoExport } from "@/backup/companionFolders";
import { requestVemmoDelete, waitForVemmoDelete } from "@/backup/destination";
import { getLastBackupKeyError } from "@/backup/keys/requests";
import { type BackupSettingsChange, saveBackupSettings } from "@/backup/keys/serverSettings";
import { prepareBackupKeys } from "@/backup/keys/service";
import { qlog } from "@/backup/log";
import { purgeBackupForAccount } from "@/backup/purge/purge";
import {
  EBackupFrequency,
  getBackupDestination,
  getBackupFrequency,
  isBackupEnabled,
  isBackupMediaIncluded,
  isCellularAllowedForMedia,
  setBackupFrequency,
  switchBackupOffHere,
} from "@/backup/settings";
import { isRestoreInFlight } from "@/backup/state/restore";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { requireSocketConnection } from "@/core/server/connection";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { showBackupApiError } from "../errors";
import { findKeys, switchTo, tellBackup } from "../setUp";

export function scheduleFor(frequency: EBackupFrequency): EYarvoBackupSchedule {
  if (frequency === EBackupFrequency.weekly) return EYarvoBackupSchedule.weekly;
  if (frequency === EBackupFrequency.monthly) return EYarvoBackupSchedule.monthly;
  return EYarvoBackupSchedule.daily;
}

export const networkFor = (isCellularAllowed: boolean) =>
  isCellularAllowed ? EYarvoBackupNetwork.wifiCellular : EYarvoBackupNetwork.wifi;

/** The server has the last word. What it refuses is said, and nothing changes here. */
async function saveOnServer(account: string, change: BackupSettingsChange): Promise<boolean> {
  // Whoever has signed in meanwhile has asked for nothing.
  if (currentUserNumber() !== account) return false;
  if (await saveBackupSettings(change, account)) return true;
  showBackupApiError(getLastBackupKeyError());
  return false;
}

/** From the companion app, whose copy goes first, so that no backup is left behind. */
async function moveFromVemmo(account: string): Promise<void> {
  const question = {
    title: translateText("BACKUP"),
    message: translateText("BACKUP_SWITCH_FROM_LOCAL"),
    confirmText: translateText("CONTINUE"),
    style: "destructive",
  } as const;
  if (!(await alertService.ask(question))) return;
  const answer = await requestVemmoDelete(account);
  if (answer === "failed" || (answer === "asked" && !(await waitForVemmoDelete(account)))) {
    return tellBackup("BACKUP_SWITCH_NEEDS_VEMMO");
  }
  if (!(await saveOnServer(account, { vemmoEnabled: false }))) return;
  if (!(await switchTo(account, "cloud"))) tellBackup("BACKUP_SWITCH_BUSY");
}

async function isBucketReady(): Promise<boolean> {
  if (!(await prepareBackupKeys())) return false;
  return (await waitForBucketSession("enable")) && Boolean(await ensureBackupBucketFolder());
}

export async function enableCloud(account: string): Promise<void> {
  const destination = getBackupDestination(account);
  if (destination === "cloud") return;
  if (destination !== "none" && isBackupEnabled(account)) return moveFromVemmo(account);
  if (!requireSocketConnection() || !(await findKeys(account))) return;
  if (!(await isBucketReady())) {
    qlog("screen: enable FAILED");
    return alertService.show(translateText("BACKUP_KEY_FAILED"));
  }
  const frequency = getBackupFrequency(account);
  const isSaved = await saveOnServer(account, {
    isEnabled: true,
    vemmoEnabled: false,
    includeMedia: isBackupMediaIncluded(account),
    network: networkFor(isCellularAllowedForMedia(account)),
    schedule: scheduleFor(frequency),
  });
  if (!isSaved) return;
  if (!(await switchTo(account, "cloud"))) return tellBackup("BACKUP_SWITCH_BUSY");
  setBackupFrequency(frequency, account);
}

/** Whether what the backup leaves out may go at once. The server has no room for the rest. */
export const wantsRoom = (): Promise<boolean> =>
  alertService.ask({
    title: translateText("BACKUP"),
    message: translateText("BACKUP_MAKE_ROOM"),
    confirmText: translateText("DELETE"),
    style: "destructive",
  });

export async function disableBackup(account: string): Promise<void> {
  // Until a restore has ended, some files are nowhere but in the backup.
  const owed = isRestoreInFlight(account)
    ? `\n\n${translateText("BACKUP_DISABLE_FILES_OWED")}`
    : "";
  const question = {
    title: translateText("BACKUP_DISABLE_TITLE"),
    message: translateText("BACKUP_DISABLE_WARNING") + owed,
    confirmText: translateText("TURN_OFF"),
    style: "destructive",
  } as const;
  if (!(await alertService.ask(question))) return;
  const destination = getBackupDestination(account);
  await withMainSpinner(async () => {
    if (!(await saveOnServer(account, { isEnabled: false, vemmoEnabled: false }))) return;
    // Backup is switched off before the deletion, which may take longer than the app stays open.
    switchBackupOffHere(account);
    try {
      if (destination === "vemmo") await discardVemmoExport(account);
      else {
        // With `reEnable`, a retry hours later would switch backup on again.
        const options = { keepSettings: true, reEnable: false };
        await purgeBackupForAccount(account, "user turned backup off", options);
      }
    } catch (error) {
      // What is left goes with the next attempt; backup is off all the same.
      logFailure("Deleting the backup", error);
    }
  });
}
