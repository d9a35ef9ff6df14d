import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";

const DELAY_MS = 5000;

/** Once the app has had time to open: the engine's code and its work would be in the way. */
export function catchUpBackup(trigger: "app-start" | "app-active"): void {
  const isSameAccount = watchAccount();
  setTimeout(() => {
    // An account that has signed in since has a turn of its own.
    if (!currentUserNumber() || !isSameAccount()) return;
    backupEngine.tell("Catching up with the backup", (backup) => backup.catchUp(trigger));
  }, DELAY_MS);
}

/**
 * Stores what was erased or edited a moment ago, before the account is left: the next phone would show it again. Nothing if
 * the engine isn't at work yet, and so has heard of no change. Never rejects.
 */
export function finishBackup(account = currentUserNumber()): Promise<unknown> | undefined {
  const finished = backupEngine.ifLoaded()?.uploadAsAppIsLeft(account);
  return finished && tolerate("Uploading the backup journal", finished);
}
