/*
 * Gives up the stored backup and clears the way for one made from this phone. A missing key is
 * tried for first, then the restore flow decides whether the companion app's export or the
 * account's own backup goes. Even if that resolves with false, the restore state and the pending
 * offer are reset.
 */
import { withDeadline } from "@/core/async/deadline";
import { inBackground, tolerate } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { markAwaitingVemmoRestore } from "../companion/request";
import { discardVemmoExport } from "../companionFolders";
import { resolveEnablePath } from "../keys/service";
import { qlog } from "../log";
import { reEnableIfKeyed } from "../purge/local";
import { purgeBackupForAccount } from "../purge/purge";
import { countLocalMessages } from "../restore/localHistory";
import { getBackupSecretKey } from "../secretKey";
import { restoreFlowFor } from "../settings";
import { RestoreOfferStore } from "../state/offerStore";
import { setRestoreSource, setRestoreState } from "../state/restore";
import { runBackupIfDue } from "./triggers";

/** Somebody waits for the key. One that comes later serves the next set-up. */
const KEY_LIMIT_MS = 3000;

/** The sign-in's line may have been too bad to ask for the key. */
async function openKeyAtLast(account: string): Promise<void> {
  const what = "Opening the backup's key";
  // Which path comes back doesn't matter here, and after three seconds the skip goes on without
  // the key.
  await tolerate(what, withDeadline(resolveEnablePath(account), KEY_LIMIT_MS, what));
}

async function discardVemmoBackup(account: string): Promise<boolean> {
  // Noted before the export is discarded, so the decision stands even if that fails.
  backupPrefs.givenUpAt.of(account).set(getAccurateTime());
  const isGone = await discardVemmoExport(account);
  reEnableIfKeyed(account);
  return isGone;
}

/** The person doesn't want the stored backup, so this phone begins its own. */
export async function discardBackupAfterSkip(account: string): Promise<boolean> {
  if (!account) return false;
  qlog("skip: discarding the stored backup so this device can start its own");
  if (!getBackupSecretKey(account)) await openKeyAtLast(account);
  const isGone =
    restoreFlowFor(account) === "vemmo"
      ? await discardVemmoBackup(account)
      : await purgeBackupForAccount(account, "restore skipped", { keepSettings: true });

  await setRestoreState(account, "");
  await setRestoreSource(account, "cloud");
  markAwaitingVemmoRestore(account, false);
  // Must come before the run below: runBackupIfDue returns false as long as an offer is pending.
  RestoreOfferStore.forget(account);
  if ((await countLocalMessages(account)) > 0) {
    // Not awaited, so the result tells only of the old backup.
    inBackground("The first backup", runBackupIfDue("after restore was skipped"));
  }
  return isGone;
}
