import type { BackupSettingsRecord } from "@/api/endpoints/backup";
import { currentUserNumber } from "@/core/account";
import { type Asked, createNewestWord } from "@/core/async/newestWord";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { EYarvoBackupNetwork, EYarvoBackupSchedule } from "@/wire/enums";
import { resetBackupDataKeepingSettings } from "../journal/backedUp";
import { EBackupFrequency, isVemmoDestination, setBackupFrequency } from "../settings";
import { RestoreOfferStore } from "../state/offerStore";
import { isPurgeOwed } from "../state/pendingPurges";

const FREQUENCIES: Record<EYarvoBackupSchedule, EBackupFrequency> = {
  [EYarvoBackupSchedule.daily]: EBackupFrequency.daily,
  [EYarvoBackupSchedule.weekly]: EBackupFrequency.weekly,
  [EYarvoBackupSchedule.monthly]: EBackupFrequency.monthly,
};

/** The server writes "2024-03-01 10:00:00" and means UTC. 0 when it is no time. */
export const parseServerTime = (text: string): number =>
  Date.parse(`${text.replace(" ", "T")}Z`) || 0;

/** Repeats on this phone what the server holds. Whether backup is on here isn't the server's to say. */
function applyServerSettingsToPrefs(settings: BackupSettingsRecord, account: string): void {
  const { lastSuccessAt, destination, ...prefs } = backupPrefs;
  setBackupFrequency(FREQUENCIES[settings.schedule], account);
  prefs.includeMedia.of(account).set(settings.includeMedia);
  const isAnyNetwork = settings.network === EYarvoBackupNetwork.wifiCellular;
  prefs.mediaNetwork.of(account).set(isAnyNetwork ? "any" : "wifi");
  prefs.vemmoOnServer.of(account).set(settings.vemmoEnabled);
  if (settings.isEnabled && !destination.of(account).get()) {
    destination.of(account).set(settings.vemmoEnabled ? "vemmo" : "cloud");
  }

  const createdAt = parseServerTime(settings.lastCreated);
  const success = lastSuccessAt.of(account);
  if (createdAt > success.get()) success.set(createdAt);
  if (createdAt === 0 && !isVemmoDestination(account)) {
    // It was given up on another phone, or emptied by a reverse PIN. An offer of it would hold back all others.
    if (RestoreOfferStore.getPending(account)) RestoreOfferStore.forget(account);
    if (success.get() > 0) {
      inBackground("Forgetting a backup that is gone", resetBackupDataKeepingSettings(account));
    }
  }
  noteWhoseBackup(settings, account, createdAt);
}

/** Since when each account's settings are known. */
export const backupSettings = createNewestWord();

/** The snapshot has arrived, and the server's next word tells when. */
const ARRIVED = 1;

/**
 * Stores a snapshot of this phone. If the answer is lost it may still arrive, so until the next one whatever lies under this
 * phone's name counts as its own.
 */
export async function storeOwnBackup(
  account: string,
  store: () => Promise<string | undefined>,
): Promise<string | undefined> {
  const own = backupPrefs.ownBackupAt.of(account);
  await own.save(0);
  const stored = await store();
  // An erasure of the chats takes the note along, also while they are on their way.
  if (!stored || !own.isStored()) return undefined;
  // An answer that is still on its way may know of no backup, or of the last one.
  backupSettings.noteChange(account);
  own.set(ARRIVED);
  return stored;
}

/**
 * Whether a backup under this phone's name has what isn't here. One that is newer than its last one comes from a later
 * state: its data was put back to an earlier one, or a copy of it runs elsewhere. Where no last one is known, the chats
 * that it was made of are gone. What is still to be purged wasn't lost.
 */
function hasLostBackup(account: string, createdAt: number): boolean {
  const { ownBackupAt, lastRowCount } = backupPrefs;
  const own = ownBackupAt.of(account);
  if (own.isStored()) return own.get() > ARRIVED && createdAt > own.get();
  // Earlier releases noted this alone.
  return !lastRowCount.of(account).isStored() && !isPurgeOwed(account);
}

/** What this phone has lost is as good as another phone's. */
function noteWhoseBackup(
  { deviceUdid, vemmoEnabled }: BackupSettingsRecord,
  account: string,
  createdAt: number,
): void {
  const own = backupPrefs.ownBackupAt.of(account);
  // The companion app's copies have times of their own.
  if (vemmoEnabled) own.set(0);
  const isAnothers =
    deviceUdid !== "" && (deviceUdid !== device.info.uniqueId || hasLostBackup(account, createdAt));
  backupPrefs.othersBackupAt.of(account).set(isAnothers ? createdAt : 0);
  // The server was put back to an earlier copy, so a backup is due.
  if (own.get() > createdAt && own.get() > ARRIVED) backupPrefs.lastState.of(account).remove();
  if (own.get() === ARRIVED && !isAnothers) own.set(createdAt);
}

/**
 * Takes the server's settings over, also into the account's own record while it is signed in.
 * Throws an `OutrunError` if the settings have changed since they were asked for.
 */
export function adoptSettings(settings: BackupSettingsRecord, account: string, asked: Asked): void {
  backupSettings.take(account, asked);
  applyServerSettingsToPrefs(settings, account);
  if (currentUserNumber() !== account) return;
  const fields = Object.entries(settings).map(([name, value]) => [`yb_${name}`, value]);
  inBackground("Storing the backup's settings", corvelService.set(Object.fromEntries(fields)));
}
