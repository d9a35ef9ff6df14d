/**
 * When an account's chats were last in use here, as the server has heard. This phone's own deadline may be older than
 * that: its data may have been put back to an earlier state.
 */
import { apiService } from "@/api";
import { pendingPurgeOf } from "@/backup/state/pendingPurges";
import { currentUserNumber } from "@/core/account";
import { isCodeOwed } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { chosenSeconds, isSelfDestructDue } from "./deadline";

/** The backup of chats that have destroyed themselves has still to go, which the last use before that decides. */
const isBackupToGo = (account: string) => Boolean(pendingPurgeOf(account)?.dueFrom);

/**
 * For each unlock that puts a self-destruct off. The server hears of no sign-in: only after that is a backup judged which
 * was due before.
 */
export function tellOfUse(): void {
  const account = currentUserNumber();
  if (!chosenSeconds(account) || isCodeOwed() || isBackupToGo(account)) return;
  inBackground("Telling that the chats are in use", apiService.reportUse());
}

/** When the account's chats are due by their last use. Rejects if the server can't be asked. */
export async function dueByServer(account: string): Promise<number> {
  const { data: usedAt } = await apiService.lastUseOf(account);
  return usedAt + (chosenSeconds(account) ?? 0) * 1000;
}

/** Puts off a self-destruct that isn't due by that. */
export async function followLastUse(account: string): Promise<void> {
  const due = await dueByServer(account);
  const deadline = prefs.SELF_DESTRUCTION_TIME.of(account);
  if (isSelfDestructDue(account)) deadline.set(Math.max(due, deadline.get()));
}
