import { currentUserNumber } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { removeSecretsOfAccount, storedPrefs } from "@/core/prefs/owners";
import { dbService } from "@/db";
import { device } from "@/device";
import { removeOwnStoredCalls } from "../callLogs/storedCalls";
import { clearImageCacheAndroid, forgetSeenPictures } from "../files/cleanUp";

interface PurgeOptions {
  /** For an account that stays on the phone. */
  keepSettings: boolean;
  /** Another phone may have the account since, whose backup isn't to go. */
  sparesOthers?: boolean;
}

type BackupPurger = (account: string, reason: string, options: PurgeOptions) => Promise<unknown>;

let backupPurger: BackupPurger | undefined;

/** The backup engine names here how an account's backups are destroyed. */
export function setBackupPurger(purger: BackupPurger): void {
  backupPurger = purger;
}

/** Begins at once. Resolves when it has been tried, and never rejects. */
export async function purgeBackupsOf(
  account: string,
  reason: string,
  options: PurgeOptions = { keepSettings: true },
): Promise<void> {
  if (backupPurger) await tolerate("Purging the backups", backupPurger(account, reason, options));
}

/** For an account that only this device gives up. On a linked one the backups are the phone's. */
export async function purgeOwnBackupsOf(
  account: string,
  reason: string,
  keepSettings: boolean,
): Promise<void> {
  if (prefs.IS_LINKED_DEVICE.of(account).get()) return;
  await purgeBackupsOf(account, reason, { keepSettings, sparesOthers: true });
}

/** Has the next start erase the account's chats, should the app be killed before it has. */
export function noteErasureOwed(account: string): Promise<void> {
  return tolerate("Noting an erasure", prefs.ERASURE_OWED.of(account).save(true));
}

/** Never rejects. */
export async function finishOwedErasures(): Promise<void> {
  for (const { account } of storedPrefs.claimsOf("ERASURE_OWED")) {
    if (!account) continue;
    // Without them, an account that is still signed in could neither be used nor left.
    if (prefs.SECRETS_OWED.of(account).get() && account !== currentUserNumber()) {
      await tolerate("Forgetting an account's secrets", removeSecretsOfAccount(account));
    }
    await tolerate("Finishing an erasure", eraseChatsOf(account));
  }
}

/** Else somebody may have pictures of his in use, or a file on its way from another app. */
const isNobodyElseHere = (account: string): boolean => [account, ""].includes(currentUserNumber());

/** Of the people and groups that an erased account knew. */
export async function removePictureCopies(account: string): Promise<void> {
  await forgetSeenPictures();
  if (isNobodyElseHere(account)) await clearImageCacheAndroid();
}

/** What was written before a reverse PIN may still wait on the server. */
async function keepOutAfterReversePin(account: string): Promise<void> {
  const upTo = prefs.REVERSE_PIN_AT.of(account).get();
  if (upTo) await tolerate("Closing the chats", dbService.recordErasureOfAll({ upTo }, account));
}

/** Rows, files, previews, drafts, calls and cached copies. Friends, settings and keys stay. */
export async function eraseChatsOf(account: string): Promise<void> {
  // A restore that still owed their files would keep the next sign-in from offering them again.
  backupPrefs.restoreState.of(account).remove();
  // First: what waits on the server may be coming in just now, and the files take a while to go.
  await keepOutAfterReversePin(account);
  try {
    // Calls that aren't in the log yet would come back with the next start.
    removeOwnStoredCalls(account);
    await dbService.deleteAllConversationsofRemovedAccounts(account);
    await removePictureCopies(account);
    if (!isNobodyElseHere(account)) return;
    prefs.PENDING_CALL_DATA.remove();
    await device.links.forgetIntent();
  } finally {
    // Again, for a full disk, on which only the erasure has made room.
    await keepOutAfterReversePin(account);
    // Also after a failure: by a later start the account may have new chats that nobody gave up.
    prefs.ERASURE_OWED.of(account).remove();
    prefs.SECRETS_OWED.of(account).remove();
    await tolerate("Noting the erasure's end", device.settings.flush());
  }
}
