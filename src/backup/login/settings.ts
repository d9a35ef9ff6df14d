/** What a sign-in does with the backup settings that the server holds. */
import { withDeadline } from "@/core/async/deadline";
import { logFailure, tolerate } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { backupAccount } from "../account";
import { parseServerTime } from "../keys/adoptSettings";
import { fetchBackupSettings } from "../keys/serverSettings";
import { resolveEnablePath } from "../keys/service";
import { qlog } from "../log";
import { deviceInfoFromSettings, NO_ORIGIN, setLastDeviceInfo } from "../restore/origin";
import { getBackupSecretKey } from "../secretKey";
import { armBackupScheduler, getBackupDestination, switchBackupOffHere } from "../settings";

// What comes too late is asked for again while the app is in use.
const LOGIN_SETTINGS_MS = 5000;
const LOGIN_KEY_CHECK_MS = 5000;

export interface LoginBackupAnswer {
  serverEnabled: boolean;
  /** Backup is on, and this phone holds its key. */
  enabledHere: boolean;
  reachable: boolean;
}

const UNREACHABLE = { serverEnabled: false, enabledHere: false, reachable: false };
const NO_RECORD = { ...UNREACHABLE, reachable: true };

/** The sign-in waits no longer than this for an answer. */
const inTime = <Answer>(what: string, ms: number, work: Promise<Answer>) =>
  tolerate(what, withDeadline(work, ms, what));

/**
 * "none" when there is nothing to open. The server may not answer: then a phone that has a key goes by it,
 * and the next run asks again.
 */
async function findKey(account: string): Promise<"here" | "locked" | "none"> {
  const path = resolveEnablePath(account);
  const outcome = await inTime("Opening the backup's key", LOGIN_KEY_CHECK_MS, path);
  qlog("login settings: the stored key is", outcome ?? "late");
  if (outcome === "fresh") return "none";
  return outcome === "ready" || getBackupSecretKey(account) ? "here" : "locked";
}

/**
 * Notes when backup was switched on, if no time is known. A change journal that was begun without
 * one goes on.
 */
function noteEnabledAt(account: string, time: number): void {
  const enabledAt = backupPrefs.enabledAt.of(account);
  if (enabledAt.get()) return;
  enabledAt.set(time);
  backupPrefs.pendingGeneration.of(account).set(time);
}

/** Never rejects. */
export async function applyLoginBackupSettings(account?: string): Promise<LoginBackupAnswer> {
  const user = backupAccount(account);
  if (!user) return NO_RECORD;
  // Otherwise the device of an earlier account would stay, should the server not answer.
  setLastDeviceInfo(NO_ORIGIN);
  try {
    const asked = fetchBackupSettings(user);
    const settings = await inTime("Asking for the backup settings", LOGIN_SETTINGS_MS, asked);
    if (!settings) return UNREACHABLE;
    if (settings === "no_record") return NO_RECORD;
    setLastDeviceInfo(deviceInfoFromSettings(settings));

    const { isEnabled, isEnabledDate, vemmoEnabled } = settings;
    const key = isEnabled ? await findKey(user) : "none";
    const enabledHere = key === "here";
    if (enabledHere) {
      backupPrefs.enabled.of(user).set(true);
      // Backup was switched off on this phone, and on again on another.
      if (getBackupDestination(user) === "none") {
        backupPrefs.destination.of(user).set(vemmoEnabled ? "vemmo" : "cloud");
      }
      armBackupScheduler(user);
      noteEnabledAt(user, parseServerTime(isEnabledDate) || getAccurateTime());
    } else if (key === "none") switchBackupOffHere(user);
    return { serverEnabled: isEnabled, enabledHere, reachable: true };
  } catch (error) {
    logFailure("Applying the backup settings", error);
    return UNREACHABLE;
  }
}
