import { currentUserNumber } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { prefs } from "@/core/prefs";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { removePrefsOfSignedIn, removeSecretsOfAccount, storedPrefs } from "@/core/prefs/owners";
import { dbService } from "@/db";
import { device } from "@/device";
import { forgetUnsentScreenshotSettings } from "@/messaging/control/locks/unsentSettings";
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
export async function purgeOwnBackupsOf(account: string, reason: string): Promise<void> {
  if (prefs.IS_LINKED_DEVICE.of(account).get()) return;
  await purgeBackupsOf(account, reason, { keepSettings: true, sparesOthers: true });
}

/**
 * Has the next start erase the account's chats, should the app be killed before it has; and with them all
 * whom the account knows, where those are to go.
 */
export async function noteErasureOwed(
  account: string,
  reach: "chats" | "people" = "chats",
): Promise<void> {
  const marks = reach === "people" ? [prefs.PEOPLE_OWED, prefs.ERASURE_OWED] : [prefs.ERASURE_OWED];
  const noted = Promise.all(marks.map((mark) => mark.of(account).save(true)));
  await tolerate("Noting an erasure", noted);
}

/** Never rejects. */
export async function finishOwedErasures(): Promise<void> {
  for (const { account } of storedPrefs.claimsOf("ERASURE_OWED")) {
    if (!account) continue;
    const isSignedIn = account === currentUserNumber();
    // Without them, an account that is still signed in could neither be used nor left.
    if (prefs.SECRETS_OWED.of(account).get() && !isSignedIn) {
      await tolerate("Forgetting an account's secrets", removeSecretsOfAccount(account));
    }
    const erase = prefs.PEOPLE_OWED.of(account).get() ? erasePeopleOf : eraseChatsOf;
    await tolerate("Finishing an erasure", erase(account));
    if (isSignedIn) await tolerate("Reopening an account", dbService.reopenAccount(account));
  }
}

/** Else somebody may have pictures of his in use, or a file on its way from another app. */
const isNobodyElseHere = (account: string): boolean => [account, ""].includes(currentUserNumber());

/** Of the people and groups that an erased account knew. */
async function removePictureCopies(account: string): Promise<void> {
  await forgetSeenPictures();
  if (isNobodyElseHere(account)) await clearImageCacheAndroid();
}

/** What was written before a reverse PIN may still wait on the server. */
async function keepOutAfterReversePin(account: string): Promise<void> {
  const upTo = prefs.REVERSE_PIN_AT.of(account).get();
  if (upTo) await tolerate("Closing the chats", dbService.recordErasureOfAll({ upTo }, account));
}

async function erase(account: string, eraseStored: () => Promise<void>): Promise<void> {
  // A restore that still owed their files would keep the next sign-in from offering them again.
  backupPrefs.restoreState.of(account).remove();
  // First: what waits on the server may be coming in just now, and the files take a while to go.
  await keepOutAfterReversePin(account);
  try {
    // Calls that aren't in the log yet would come back with the next start.
    removeOwnStoredCalls(account);
    await eraseStored();
    await removePictureCopies(account);
    if (!isNobodyElseHere(account)) return;
    removePrefsOfSignedIn();
    await device.links.forgetIntent();
    await tolerate("Clearing the notifications", device.notifications.clearPendingNotifcations());
  } finally {
    // Again, for a full disk, on which only the erasure has made room.
    await keepOutAfterReversePin(account);
    // Also after a failure: by a later start the account may have new chats that nobody gave up.
    for (const owed of [prefs.ERASURE_OWED, prefs.PEOPLE_OWED, prefs.SECRETS_OWED]) {
      owed.of(account).remove();
    }
    await tolerate("Noting the erasure's end", device.settings.flush());
  }
}

/** Rows, files, previews, drafts, calls and cached copies. Friends, settings and keys stay. */
export const eraseChatsOf = (account: string): Promise<void> =>
  erase(account, () => dbService.deleteAllConversationsofRemovedAccounts(account));

/** What lies ready here for the account's backup. The backup itself stays where it is. */
export async function forgetBackupFilesOf(account: string): Promise<void> {
  const forgotten = backupEngine.ask((backup) => backup.forgetOnPhone(account));
  await tolerate("Forgetting the backup's files", forgotten);
}

/** The same, and whatever else names people. Whoever signs in to the account again gets them back. */
export async function erasePeopleOf(account: string): Promise<void> {
  forgetUnsentScreenshotSettings(account);
  await erase(account, () => dbService.deleteMyData(account));
  await forgetBackupFilesOf(account);
}

/** Also what may still come of the chats is kept out. The backups are the caller's. */
export async function eraseForSelfDestruct(account: string): Promise<void> {
  forgetUnsentScreenshotSettings(account);
  await erase(account, () => dbService.deleteDataForSelfDestruct(account));
}
