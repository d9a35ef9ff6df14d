/** An account's choices about its backups, as this phone stores them. */
import { inBackground } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { createListeners } from "@/device/shared/listeners";
import { backupAccount, isLeftToPhone } from "./account";
import { clearPendingChanges } from "./journal/file";
import { qlog } from "./log";
import { RestoreOfferStore } from "./state/offerStore";

/** In the order in which they are offered; "test" only when it is shown at all. */
export const EBackupFrequency = {
  test: "test",
  daily: "daily",
  weekly: "weekly",
  monthly: "monthly",
} as const;
export type EBackupFrequency = (typeof EBackupFrequency)[keyof typeof EBackupFrequency];

const DAY_MS = 24 * 60 * 60 * 1000;

export const BACKUP_INTERVALS_MS: Record<EBackupFrequency, number> = {
  test: 60_000,
  daily: DAY_MS,
  weekly: 7 * DAY_MS,
  monthly: 30 * DAY_MS,
};

export const BACKUP_FREQUENCY_LABELS = {
  test: "BACKUP_FREQUENCY_TEST",
  daily: "BACKUP_FREQUENCY_DAILY",
  weekly: "BACKUP_FREQUENCY_WEEKLY",
  monthly: "BACKUP_FREQUENCY_MONTHLY",
} as const satisfies Record<EBackupFrequency, string>;

export const BACKUP_SHOW_TEST_OPTION: boolean = false;

export const EBackupMediaNetwork = { wifi: "wifi", any: "any" } as const;
export type EBackupMediaNetwork = (typeof EBackupMediaNetwork)[keyof typeof EBackupMediaNetwork];

export type BackupDestination = "cloud" | "vemmo" | "none";

const isDestination = (text: string): text is BackupDestination =>
  text === "cloud" || text === "vemmo" || text === "none";
const isFrequency = (text: string): text is EBackupFrequency =>
  Object.hasOwn(BACKUP_INTERVALS_MS, text);

export function isBackupEnabled(account?: string): boolean {
  const user = backupAccount(account);
  if (isLeftToPhone(user)) return false;
  if (backupPrefs.enabled.of(user).get()) return true;
  const destination = backupPrefs.destination.of(user).get();
  return destination === "cloud" || destination === "vemmo";
}

export function getBackupDestination(account?: string): BackupDestination {
  const stored = backupPrefs.destination.of(backupAccount(account)).get();
  if (isDestination(stored)) return stored;
  return isBackupEnabled(account) ? "cloud" : "none";
}

export const isVemmoDestination = (account?: string) => getBackupDestination(account) === "vemmo";

export const isVemmoEnabledOnServer = (account?: string) =>
  backupPrefs.vemmoOnServer.of(backupAccount(account)).get();

/** Where a restore comes from, also before this phone has a destination of its own. */
export function restoreFlowFor(account?: string): "cloud" | "vemmo" {
  const stored = backupPrefs.destination.of(backupAccount(account)).get();
  if (stored === "vemmo" || stored === "cloud") return stored;
  return isVemmoEnabledOnServer(account) ? "vemmo" : "cloud";
}

export function clearBackupDestination(account: string): void {
  backupPrefs.destination.of(account).set("none");
  backupPrefs.vemmoOnServer.of(account).set(false);
}

export function getBackupFrequency(account?: string): EBackupFrequency {
  const stored = backupPrefs.frequency.of(backupAccount(account)).get();
  return isFrequency(stored) ? stored : "daily";
}

export const isBackupMediaIncluded = (account?: string) =>
  backupPrefs.includeMedia.of(backupAccount(account)).get();

export const setBackupMediaIncluded = (include: boolean, account?: string) =>
  backupPrefs.includeMedia.of(backupAccount(account)).set(include);

export const getBackupMediaNetwork = (account?: string): EBackupMediaNetwork =>
  backupPrefs.mediaNetwork.of(backupAccount(account)).get() === "any" ? "any" : "wifi";

/** Tells when media may use another line: files may be waiting for the one that the phone has. */
export const mediaNetworkChanges = createListeners();

export function setBackupMediaNetwork(rule: EBackupMediaNetwork, account?: string): void {
  backupPrefs.mediaNetwork.of(backupAccount(account)).set(rule);
  mediaNetworkChanges.tell();
}

export const isCellularAllowedForMedia = (account?: string) =>
  getBackupMediaNetwork(account) === "any";

export const setCellularAllowedForMedia = (isAllowed: boolean, account?: string) =>
  setBackupMediaNetwork(isAllowed ? "any" : "wifi", account);

/** 0 for never. */
export const getLastBackupAt = (account?: string) =>
  backupPrefs.lastSuccessAt.of(backupAccount(account)).get();

/** Whether the phone has a line that costs nothing. */
export function isLineFree(): boolean {
  const { connected, type, expensive } = device.network.state();
  return connected && !expensive && (type === "wifi" || type === "ethernet");
}

/** The companion app's copy is written on the phone itself, which needs no network. */
export const canTransferMediaNow = async (account?: string): Promise<boolean> =>
  isVemmoDestination(account) || isCellularAllowedForMedia(account) || isLineFree();

/** Tells of a new frequency, which the companion app's copy names, too. */
export const frequencyChanges = createListeners<string>();

export function setBackupFrequency(frequency: EBackupFrequency, account?: string): void {
  const user = backupAccount(account);
  const stored = backupPrefs.frequency.of(user);
  const isNews = stored.get() !== frequency;
  stored.set(frequency);
  if (isNews && isVemmoDestination(user)) frequencyChanges.tell(user);
}

export function hasVemmoQuonWarning(account?: string): boolean {
  const user = backupAccount(account);
  return isVemmoDestination(user) && backupPrefs.vemmoQuonWarning.of(user).get();
}

export function setVemmoQuonWarning(account: string, isOn: boolean): void {
  if (account) backupPrefs.vemmoQuonWarning.of(account).set(isOn);
}

/** What the phone shows while it backs up by itself, in the language that holds now. */
export function syncBackupNotificationText(): void {
  backupPrefs.notifyTitle.set(translateText("BACKUP_NOTIFICATION_TITLE"));
  backupPrefs.notifyText.set(translateText("BACKUP_NOTIFICATION_TEXT"));
}

/** Does no harm when it is repeated. */
export function armBackupScheduler(account?: string): void {
  const user = backupAccount(account);
  if (!user || !isBackupEnabled(user)) return;
  if (RestoreOfferStore.getPending(user)) {
    qlog("scheduler: not arming — the restore offer is still waiting on the user");
    return;
  }
  syncBackupNotificationText();
  device.backupScheduler.startBackupScheduler(user);
  qlog("scheduler: armed");
}

export function disarmBackupScheduler(account?: string): void {
  device.backupScheduler.stopBackupScheduler(backupAccount(account));
  qlog("scheduler: disarmed");
}

/** Backups are due from the moment it is switched on. Switched off, it forgets the change journal. */
export function setBackupEnabled(isOn: boolean, account?: string, keepsJournal = false): void {
  const user = backupAccount(account);
  backupPrefs.enabled.of(user).set(isOn);
  if (isOn) {
    armBackupScheduler(user);
    backupPrefs.enabledAt.of(user).set(getAccurateTime());
    return;
  }
  disarmBackupScheduler(user);
  if (!keepsJournal) inBackground("Clearing the change journal", clearPendingChanges(user));
}

/**
 * Switches backup off on this phone alone, whose journal goes on. A destination that stayed would
 * count as on.
 */
export function switchBackupOffHere(account: string): void {
  setBackupEnabled(false, account, true);
  clearBackupDestination(account);
}
