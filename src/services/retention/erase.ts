import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";
import { clearImageCacheAndroid } from "../files/cleanUp";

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

/** Rows, files, previews, drafts, calls and cached copies. Friends, settings and keys stay. */
export async function eraseChatsOf(account: string): Promise<void> {
  await dbService.deleteAllConversationsofRemovedAccounts(account);
  await clearImageCacheAndroid();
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
