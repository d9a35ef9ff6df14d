/** Moves an account's backups between the server and the companion app. */
import { currentUserNumber } from "@/core/account";
import { delay } from "@/core/async/deadline";
import { inBackground, tolerate } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { backupAccount } from "./account";
import { backupState } from "./backupState";
import { ensureBackupBucketFolder, waitForBucketSession } from "./bucket/session";
import { askCompanion, isVemmoInstalled } from "./companion/request";
import { discardVemmoExport, vemmoExportRoot } from "./companionFolders";
import { resetBackupDataKeepingSettings } from "./journal/backedUp";
import { saveBackupSettings } from "./keys/serverSettings";
import { qlog } from "./log";
import { stopBackupMediaQueue } from "./media/queue";
import { purgeBackupForAccount } from "./purge/purge";
import {
  armBackupScheduler,
  type BackupDestination,
  disarmBackupScheduler,
  getBackupDestination,
  setBackupEnabled,
  setVemmoQuonWarning,
} from "./settings";
import { cancelPendingPurge } from "./state/pendingPurges";
import { isRestoreInFlight } from "./state/restore";
import { isRunInProgress } from "./state/runs";

/**
 * With the default limit of 6000 ms this makes at most 24 pauses.
 */
const CONFIRMATION_POLL_MS = 250;

export interface DestinationSwitchResult {
  /**
   * Also true when both places are the same and nothing had to move.
   */
  ok: boolean;
  from: BackupDestination;
  to: BackupDestination;
  /** Whose old copy is being removed. */
  purging: "cloud" | "vemmo" | null;
}

export async function canUseLocalDestination(account: string): Promise<boolean> {
  if (!account) return false;
  if (!(await isVemmoInstalled())) {
    qlog("destination: local is unavailable — Vemmo is not installed");
    return false;
  }
  // Making the folder doubles as the test of whether mirrors can be written; a failure counts as
  // unavailable.
  const made = device.files.mkdir(vemmoExportRoot()).then(() => true);
  return tolerate("Making the folder for mirrors", made, false);
}

/**
 * More than a question: on the way it makes the folder for mirrors, or ensures the one in the
 * bucket. It runs before any preference is changed, so a refusal leaves the old destination in
 * force.
 */
async function isReachable(account: string, to: BackupDestination): Promise<boolean> {
  if (to === "vemmo") return canUseLocalDestination(account);
  if (to === "none") return true;
  const hasSession = await waitForBucketSession("destination switch", account);
  return hasSession && (await ensureBackupBucketFolder(account)) !== undefined;
}

function store(account: string, to: BackupDestination): void {
  backupPrefs.destination.of(account).set(to);
  backupPrefs.enabled.of(account).set(to !== "none");
  if (to === "cloud") setVemmoQuonWarning(account, false);
  if (to === "none") {
    disarmBackupScheduler(account);
    return;
  }
  armBackupScheduler(account);
  const vemmoEnabled = to === "vemmo";
  backupPrefs.vemmoOnServer.of(account).set(vemmoEnabled);
  // Nobody waits for the server. If it can't be told, the switch on the phone stands and the
  // failure is only logged.
  const told = saveBackupSettings({ vemmoEnabled }, account).then((isSaved) => {
    if (!isSaved) qlog("destination: server not told about the switch");
  });
  inBackground("Telling the server where backups go", told);
}

/**
 * Returns while the removal is still running, so `purging` names a copy whose removal has begun.
 * For the companion app only the mirror on this phone goes; its own copy is the business of
 * `requestVemmoDelete`.
 */
function removeOldCopy(account: string, from: BackupDestination, to: BackupDestination) {
  if (from === "none") return null;
  const removal =
    from === "cloud"
      ? purgeBackupForAccount(account, `switched to ${to}`, { keepSettings: true, reEnable: false })
      : discardVemmoExport(account);
  inBackground("Removing the old backup", removal);
  return from;
}

/** A refused switch changes nothing. */
export async function switchBackupDestination(
  account: string,
  to: BackupDestination,
): Promise<DestinationSwitchResult> {
  // Read now, as `store` overwrites it and the old copy must still be found afterwards.
  const from = getBackupDestination(account);
  const refused = { ok: false, from, to, purging: null };
  if (!account) return refused;
  if (from === to) {
    // The server's answer to the set-up has named the destination already, and nothing has begun
    // here.
    if (to !== "none" && !backupPrefs.enabled.of(account).get()) setBackupEnabled(true, account);
    return { ...refused, ok: true };
  }
  if (!(await isReachable(account, to))) {
    qlog("destination: REFUSED — there is no way to", to);
    return refused;
  }
  // Checked after the waiting above, during which a run or a restore may have begun.
  if (isRunInProgress() || isRestoreInFlight(account)) return refused;

  await stopBackupMediaQueue(account);
  // Must come before `removeOldCopy`, whose own purge isn't meant to be cancelled.
  if (to !== "none") cancelPendingPurge(account, `arming ${to}`);
  store(account, to);
  // The new place holds nothing yet, so the marks of earlier success have to go for everything to
  // be due again.
  await resetBackupDataKeepingSettings(account);
  return { ok: true, from, to, purging: removeOldCopy(account, from, to) };
}

/** The companion app confirms through a setting, maybe much later. */
export async function requestVemmoDelete(
  account: string,
): Promise<"failed" | "not_installed" | "asked"> {
  if (!account) return "failed";
  // Cleared before asking, or the confirmation of an earlier deletion would pass for this one.
  backupPrefs.vemmoDeleteConfirmed.of(account).remove();
  await discardVemmoExport(account);
  if (!(await isVemmoInstalled())) return "not_installed";
  const request = device.companion.requestVemmoDelete(account);
  if ((await askCompanion("Asking the companion app to delete its copy", request)) !== "ok") {
    return "failed";
  }
  // Noted only once the request is accepted. The switch itself waits for `completePendingSwitch`.
  backupPrefs.pendingSwitchTo.of(account).set("cloud");
  return "asked";
}

export async function waitForVemmoDelete(account: string, limitMs = 6000): Promise<boolean> {
  const confirmed = backupPrefs.vemmoDeleteConfirmed.of(account);
  // Counts pauses, not the clock. A limit of 600 gives three pauses, at 0, 250 and 500, thus about
  // 750 ms; a limit of 0 just reads the setting.
  for (let waited = 0; waited < limitMs && !confirmed.get(); waited += CONFIRMATION_POLL_MS) {
    await delay(CONFIRMATION_POLL_MS);
  }
  return confirmed.get();
}

export function getPendingSwitch(account?: string): "cloud" | "vemmo" | null {
  const to = backupPrefs.pendingSwitchTo.of(backupAccount(account)).get();
  // Any other stored text counts as no pending switch.
  return to === "cloud" || to === "vemmo" ? to : null;
}

/** Makes the switch whose confirmation came after its page had stopped waiting for it. */
export async function completePendingSwitch(): Promise<boolean> {
  const account = currentUserNumber();
  const to = account && getPendingSwitch(account);
  if (!to) return false;
  // The switch may have been made by other means already; then only the pending mark is left to
  // clear.
  const isMade = getBackupDestination(account) === to;
  const confirmed = backupPrefs.vemmoDeleteConfirmed.of(account);
  if (!isMade && !confirmed.get()) return false;
  // Both marks go before the switch starts, so a second call meanwhile finds nothing pending. A
  // refused switch isn't taken up again by the next call either.
  backupPrefs.pendingSwitchTo.of(account).remove();
  if (isMade) return true;
  confirmed.remove();
  if (!(await switchBackupDestination(account, to)).ok) return false;
  backupState.set({ destination: to });
  return true;
}
