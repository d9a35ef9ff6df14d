import { alertService } from "@/core/alerts";
import { isConcealing, isEmptyAppOpen, whenChatsMayShow } from "@/core/appLock";
import { translateText } from "@/core/texts";
import { accountSwitchedAway, backupAccount } from "../account";
import { qlog } from "../log";
import { exportFolderNamed, restoreFromVemmoFolder } from "./folderRestore";
import { tellRestored } from "./importRestore";

/**
 * Anybody can write a link that names a folder. The folder has to be the account's own, and the
 * person says whether what the backup holds is to come back.
 */
export async function offerRestoreFrom(named: string): Promise<void> {
  const account = backupAccount();
  const folder = exportFolderNamed(named, account);
  if (!folder) {
    qlog("Dropped a restore link to a folder that isn't the account's");
    return;
  }
  // Whoever has typed a decoy PIN is asked as well, and finds that it fails.
  if (!isEmptyAppOpen()) await whenChatsMayShow();
  const isWanted = await alertService.ask({
    title: translateText("RESTORE_BACKUP"),
    message: translateText("RESTORE_LINK_QUESTION"),
    confirmText: translateText("RESTORE"),
  });
  if (!isWanted || accountSwitchedAway(account)) return;
  tellRestored(!isConcealing() && (await restoreFromVemmoFolder(folder)));
}
