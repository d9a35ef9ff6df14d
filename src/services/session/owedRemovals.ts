/** Accounts that are to be removed from this device for good, whatever interrupts that. */
import { currentUserNumber } from "@/core/account";
import { createSharedRuns } from "@/core/async/serial";
import { tolerate } from "@/core/debugLog";
import { storedPrefs } from "@/core/prefs/owners";
import { removeAccount } from "./removeAccount";
import { signoutProcess } from "./signOut";

/** Last of all the entry on the list of accounts goes, and with it the note that this is owed. */
export async function removeForGood(account: string): Promise<void> {
  if (currentUserNumber() === account) {
    await signoutProcess({ account, isDeleteData: true, skipServerLogout: true });
  }
  await tolerate("Removing the account", removeAccount(account));
}

const shareRun = createSharedRuns<void>();

/** At every start; of the signed-in account, before anything is shown. Never rejects. */
export function finishOwedRemovals(): Promise<void> {
  return shareRun("removals", async () => {
    for (const { account } of storedPrefs.claimsOf("REMOVAL_OWED")) {
      if (account) await removeForGood(account);
    }
  });
}
