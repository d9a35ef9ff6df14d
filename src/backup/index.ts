/** The backup engine, as the rest of the app knows it. */
import { watchAccount } from "@/core/async/lateReplies";
import { inBackground } from "@/core/debugLog";
import type { BackupEngine } from "@/core/engines/backup";
import { globalState } from "@/core/globalState";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { backupAccount } from "./account";
import { discardVemmoCopies } from "./companion/exports";
import { patchMirrorSchedule } from "./companion/mirrorIndex";
import { isAwaitingVemmoRestore } from "./companion/request";
import { completePendingSwitch } from "./destination";
import {
  savePendingChange,
  setFullBackupRequester,
  setPendingChangesUploader,
  uploadAsAppIsLeft,
  uploadPendingChangesNow,
} from "./journal";
import { onPinChanged } from "./keys/service";
import { noteSignIn } from "./login/justSignedIn";
import { settleLogin, stopsForRestore } from "./login/loginFlow";
import { stopBackupMediaQueue } from "./media/queue";
import { forgetOnPhone } from "./purge/onPhone";
import { purgeBackupForAccount } from "./purge/purge";
import { takeAwaitedRestore } from "./restore/importRestore";
import { offerRestoreFrom } from "./restore/link";
import { uploadPendingChangesFile } from "./runs/storing";
import { backUpBeforeMove, forceRun, runBackupIfDue, runScheduledBackup } from "./runs/triggers";
import { frequencyChanges, isBackupEnabled } from "./settings";

/** The address is left for the device services. */
const { yarvobackup } = globalState.apiUrls;
if (yarvobackup) backupPrefs.apiBaseUrl.set(yarvobackup);

setPendingChangesUploader(uploadPendingChangesFile);
setFullBackupRequester(forceRun);
frequencyChanges.add((account) =>
  inBackground("Telling the companion app when backups are due", patchMirrorSchedule(account)),
);
device.backupScheduler.onWake(() =>
  inBackground("A scheduled backup", runScheduledBackup("scheduler")),
);

async function catchUp(trigger: "app-start" | "app-active"): Promise<void> {
  const isSameAccount = watchAccount();
  if (isAwaitingVemmoRestore()) await takeAwaitedRestore();
  await completePendingSwitch();
  if (!isSameAccount()) return;
  await settleLogin();
  if (!isSameAccount()) return;
  await runBackupIfDue(trigger);
}

/**
 * Destroys the backups on the phone, too. A purge leaves those to its caller, who may be moving to
 * the companion app.
 */
const destroyBackups: BackupEngine["purgeBackupForAccount"] = async (account, reason, options) => {
  // A person who has switched backup off doesn't want what he writes from now on to be stored.
  const reEnable = isBackupEnabled(account);
  // The companion app may be about to hand back a copy.
  backupPrefs.vemmoRestoreAsked.of(account).remove();
  const purged = purgeBackupForAccount(account, reason, { ...options, reEnable });
  await Promise.all([discardVemmoCopies(account), purged]);
};

export const engine: BackupEngine = {
  catchUp,
  backUpBeforeMove,
  savePendingChange,
  uploadPendingChangesNow,
  uploadAsAppIsLeft,
  stopBackupMediaQueue,
  purgeBackupForAccount: destroyBackups,
  forgetOnPhone,
  onPinChanged: (formerPin) =>
    inBackground("Renewing the backup's keys", onPinChanged(backupAccount(), formerPin)),
  stopsForRestore() {
    noteSignIn();
    return stopsForRestore();
  },
  offerRestoreFrom,
};
