import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import { discardCopies } from "@/db/engine/copies";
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

/** After messages were deleted: previews and counts follow, and no copy of the database has them. */
export async function forgetMessages(
  deleted: readonly MessageRecord[],
  account: string,
): Promise<void> {
  if (deleted.length === 0) return;
  for (const chatId of new Set(deleted.map(({ conversationId }) => conversationId))) {
    await dbService.setLastMessageOnMessageDelete(chatId, account);
    await dbService.getConversationsCountbyId(chatId, account);
  }
  await dbService.refreshUnreadBadge(account);
  await discardCopies();
}
