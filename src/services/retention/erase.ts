import { inBackground } from "@/core/debugLog";
import { prefService } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import type { MessageRecord } from "@/wire/records/message";
import { clearImageCacheAndroid } from "../files/cleanUp";
import { tolerate } from "../session/tolerate";

type BackupPurger = (account: string, reason: string, keepSettings: boolean) => Promise<unknown>;

let backupPurger: BackupPurger | undefined;

/** The backup engine names here how an account's backups are destroyed. */
export function setBackupPurger(purger: BackupPurger): void {
  backupPurger = purger;
}

/** Starts destroying the account's backups, and keeps its backup settings. */
export function purgeBackupsOf(account: string, reason: string): void {
  if (backupPurger) inBackground("Purging the backups", backupPurger(account, reason, true));
}

const OWED_PREFIX = "ERASURE_OWED_";

/** Has the next start erase the account's chats, should the app be killed before it has. */
export function noteErasureOwed(account: string): Promise<void> {
  return tolerate("Noting an erasure", prefService.setSettingAsync(OWED_PREFIX + account, true));
}

/** Never rejects. */
export async function finishOwedErasures(): Promise<void> {
  for (const key of Object.keys(device.settings.getMultipleSettings([]))) {
    if (!key.startsWith(OWED_PREFIX)) continue;
    await tolerate("Finishing an erasure", eraseChatsOf(key.slice(OWED_PREFIX.length)));
  }
}

/** Rows, files, previews, drafts, calls and cached copies. Friends, settings and keys stay. */
export async function eraseChatsOf(account: string): Promise<void> {
  try {
    await dbService.deleteAllConversationsofRemovedAccounts(account);
    await clearImageCacheAndroid();
  } finally {
    // Also after a failure: by a later start the account may have new chats that nobody gave up.
    prefService.removeSetting(OWED_PREFIX + account);
    await tolerate("Noting the erasure's end", device.settings.flush());
  }
}

/** After messages were deleted: the previews and counts of the accounts that had them follow. */
export async function forgetMessages(deleted: readonly MessageRecord[]): Promise<void> {
  for (const account of new Set(deleted.map(({ isMessageFor }) => isMessageFor))) {
    const own = deleted.filter(({ isMessageFor }) => isMessageFor === account);
    for (const chatId of new Set(own.map(({ conversationId }) => conversationId))) {
      await dbService.setLastMessageOnMessageDelete(chatId, account);
      await dbService.getConversationsCountbyId(chatId, account);
    }
    await dbService.refreshUnreadBadge(account);
  }
}
