/*
 * Gives up the stored backup, clears what would lead back to restoring it, and then starts this
 * phone's own. The deletion comes first, but its failure stops nothing: it only shows in the
 * result.
 */
import { inBackground } from "@/core/debugLog";
import { discardVemmoExport } from "../companion/exports";
import { markAwaitingVemmoRestore } from "../companion/request";
import { qlog } from "../log";
import { RestoreOfferStore } from "../login/offerStore";
import { countLocalMessages } from "../restore/localHistory";
import { setRestoreSource, setRestoreState } from "../restore/state";
import { runBackupIfDue } from "../runs/triggers";
import { restoreFlowFor } from "../settings";
import { purgeBackupForAccount } from "./purge";

/** The person doesn't want the stored backup, so this phone begins its own. */
export async function discardBackupAfterSkip(account: string): Promise<boolean> {
  if (!account) return false;
  qlog("skip: discarding the stored backup so this device can start its own");
  const isGone =
    restoreFlowFor(account) === "vemmo"
      ? await discardVemmoExport(account)
      : await purgeBackupForAccount(account, "restore skipped", { keepSettings: true });

  await setRestoreState(account, "");
  await setRestoreSource(account, "cloud");
  markAwaitingVemmoRestore(account, false);
  RestoreOfferStore.forget(account);
  // Without messages there is nothing worth storing yet. The backup runs in the background, so the
  // caller gets its answer without waiting for an upload.
  if ((await countLocalMessages(account)) > 0) {
    inBackground("The first backup", runBackupIfDue("after restore was skipped"));
  }
  return isGone;
}
