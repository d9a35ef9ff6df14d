import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { isSocketConnected } from "@/core/state/socket";
import { sayNews } from "@/core/store";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { reconnect } from "@/transport";
import { qlog } from "../log";
import { clearFailedRestore, setRestoreActive, setRestoreState } from "../state/restore";
import type { OnRestoreStep } from "../state/steps";
import { untilPurged } from "../state/untilPurged";
import { applyRestoreFromFile } from "./merge";

/** They were given what was here when they were linked, and nothing brings them the rest. */
async function tellOfLinkedDevices(account: string): Promise<void> {
  const areKnown = !prefs.DEVICES_UNKNOWN.of(account).get();
  if (!areKnown || (await dbService.isOnlyDevice(account)) || account !== currentUserNumber())
    return;
  sayNews(translateText("RESTORED_ON_PHONE_ALONE"), { hideIcon: true });
}

/**
 * Restores from a snapshot in a staging file, which is gone afterwards, and keeps the restore's state.
 * The media are the caller's. Resolves with whether the database is restored.
 */
export async function restoreStagedDatabase(
  path: string,
  account: string,
  onStep: OnRestoreStep = () => {},
  purged = untilPurged(account),
): Promise<boolean> {
  setRestoreActive(account);
  onStep({ phase: "database", current: 0, total: 1 });
  try {
    if (!(await applyRestoreFromFile(path, account, purged))) {
      qlog("restore: FAILED — merge did not complete");
      return false;
    }
    // This clock may lag behind the server's, which says when the backup was stored.
    const storedAt = backupPrefs.othersBackupAt.of(account).get();
    backupPrefs.restoredAt.of(account).set(Math.max(storedAt, getAccurateTime()));
    backupPrefs.lastState.of(account).remove();
    await setRestoreState(account, "media");
    // Where the offer came late, friends have changed some of these messages meanwhile, which the server has kept.
    if (isSocketConnected()) inBackground("Fetching later changes", reconnect());
    inBackground("Looking for linked devices", tellOfLinkedDevices(account));
    onStep({ phase: "database", current: 1, total: 1 });
    onStep({ phase: "done", current: 1, total: 1 });
    return true;
  } finally {
    setRestoreActive(null);
    await clearFailedRestore(account);
    await device.files.remove(path);
  }
}
