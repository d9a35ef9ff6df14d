import { currentUserNumber } from "@/core/account";
import { createKeyedQueue } from "@/core/async/serial";
import { EListners } from "@/core/channels";
import { tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { emitLocalEvent } from "@/core/events";
import { prefs } from "@/core/prefs";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { removePrefsOfSignedIn, removeSecretsOfAccount, storedPrefs } from "@/core/prefs/owners";
import { dbService } from "@/db";
import { device } from "@/device";
import { isDiskFull } from "@/device/errors";
import { forgetUnsentScreenshotSettings } from "@/messaging/control/locks/unsentSettings";
import { ExpectedError } from "@/wire/expected";
import { removeOwnStoredCalls } from "../callLogs/storedCalls";
import { clearImageCacheAndroid, forgetSeenPictures } from "../files/cleanUp";
import { forgetTypedOnceDone } from "./cutShort";

interface PurgeOptions {
  /** Set for an account that stays on the phone. */
  keepSettings: boolean;
  /** Spares a backup that may belong to another phone, which has had the account since. */
  sparesOthers?: boolean;
  /** The backup stays if the server says that this moment is still to come. */
  dueFrom?: number | undefined;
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
  dueFrom?: number,
): Promise<void> {
  if (prefs.IS_LINKED_DEVICE.of(account).get()) return;
  await purgeBackupsOf(account, reason, { keepSettings: true, sparesOthers: true, dueFrom });
}

const OWED = {
  chats: [prefs.ERASURE_OWED],
  people: [prefs.PEOPLE_OWED, prefs.ERASURE_OWED],
  secrets: [prefs.SECRETS_OWED, prefs.PEOPLE_OWED, prefs.ERASURE_OWED],
};

/**
 * Notes that the account's chats are to be erased, and whether all whom it knows go with them, and its secrets.
 * So the next start does it if the app is killed first.
 */
export async function noteErasureOwed(
  account: string,
  reach: keyof typeof OWED = "chats",
): Promise<void> {
  const noted = Promise.all(OWED[reach].map((mark) => mark.of(account).save(true)));
  await tolerate("Noting an erasure", noted);
}

/** One after the other: of two at once, the later to end would take what has come since the first. */
const inTurn = createKeyedQueue();

/** Resolves once none of the account's chats are being erased any more. To be awaited before it opens to its owner. */
export const chatsErased = (account = currentUserNumber()): Promise<void> =>
  inTurn(account, async () => {});

/** Erases what is noted, unless that has been done meanwhile. Never rejects. */
export function eraseOwed(account: string): Promise<void> {
  return inTurn(account, async () => {
    if (!prefs.ERASURE_OWED.of(account).get()) return;
    const isSignedIn = account === currentUserNumber();
    // Without its secrets, an account that is still signed in could neither be used nor left.
    if (prefs.SECRETS_OWED.of(account).get() && !isSignedIn) {
      await tolerate("Forgetting an account's secrets", removeSecretsOfAccount(account));
    }
    const eraseStored = prefs.PEOPLE_OWED.of(account).get() ? erasePeople : eraseChats;
    await tolerate("Finishing an erasure", eraseStored(account));
    await forgetTypedOnceDone(account);
    if (isSignedIn) await tolerate("Reopening an account", dbService.reopenAccount(account));
  });
}

/**
 * To be awaited before the account opens. Rejects where chats that were given up are still here, since there
 * is no space to erase them.
 */
export async function requireErased(account: string): Promise<void> {
  await eraseOwed(account);
  if (prefs.ERASURE_OWED.of(account).get()) throw new ExpectedError("The chats are still to go");
}

/** Erases what earlier runs have left undone. Never rejects. */
export async function finishOwedErasures(): Promise<void> {
  for (const { account } of storedPrefs.claimsOf("ERASURE_OWED")) {
    if (account) await eraseOwed(account);
  }
}

/** If another account is signed in, it may have pictures in use, or a file on its way from another app. */
const isNobodyElseHere = (account: string): boolean => [account, ""].includes(currentUserNumber());

/** Deletes the copies of the pictures of people and groups that an erased account knew. */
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
  // If a restore still owed the files of these chats, the next sign-in couldn't offer them again.
  backupPrefs.restoreState.of(account).remove();
  // First: what waits on the server may be coming in just now, and the files take a while to go.
  await keepOutAfterReversePin(account);
  let isOwedStill = false;
  try {
    // Calls that aren't in the log yet would come back with the next start.
    removeOwnStoredCalls(account);
    await eraseStored();
    await removePictureCopies(account);
    if (!isNobodyElseHere(account)) return;
    removePrefsOfSignedIn();
    await device.links.forgetIntent();
    await tolerate("Clearing the notifications", device.notifications.clearPendingNotifcations());
  } catch (error) {
    // The account stays shut for it (`requireErased`), so no chats come meanwhile that nobody gave up.
    isOwedStill = !prefs.PEOPLE_OWED.of(account).get() && isDiskFull(error);
    throw error;
  } finally {
    // Noted once more: on a full disk, only the erasure has made space for it.
    await keepOutAfterReversePin(account);
    // Else cleared even after a failure: by a later start the account may have new chats that nobody gave up.
    if (!isOwedStill) for (const owed of OWED.secrets) owed.of(account).remove();
    await tolerate("Noting the erasure's end", device.settings.flush());
    // Messages that came meanwhile have waited for this.
    emitLocalEvent(EListners.roomMade);
  }
}

const eraseChats = (account: string): Promise<void> =>
  erase(account, () => dbService.deleteAllConversationsofRemovedAccounts(account));

/** Rows, files, previews, drafts, calls and cached copies. Friends, settings and keys stay. */
export const eraseChatsOf = (account: string): Promise<void> =>
  inTurn(account, () => eraseChats(account));

/** Deletes the files that lie ready here for the account's backup. The backup itself stays where it is. */
export async function forgetBackupFilesOf(account: string): Promise<void> {
  const forgotten = backupEngine.ask((backup) => backup.forgetOnPhone(account));
  await tolerate("Forgetting the backup's files", forgotten);
}

async function erasePeople(account: string): Promise<void> {
  forgetUnsentScreenshotSettings(account);
  await erase(account, () => dbService.deleteMyData(account));
  await forgetBackupFilesOf(account);
}

/** Erases the chats, and whatever else names people. Somebody who signs in to the account again gets them back. */
export const erasePeopleOf = (account: string): Promise<void> =>
  inTurn(account, () => erasePeople(account));

/**
 * Erases for a self-destruct, and keeps out messages of these chats that are still to come. The
 * caller purges the backups.
 */
export function eraseForSelfDestruct(account: string): Promise<void> {
  forgetUnsentScreenshotSettings(account);
  return inTurn(account, () => erase(account, () => dbService.deleteDataForSelfDestruct(account)));
}
