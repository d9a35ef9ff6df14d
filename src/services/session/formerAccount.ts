/**
 * An account that has made way for another stays its owner's until the other one is in. Whoever has lost the line on the
 * way opens it with its PIN, as at any start.
 */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { isConcealing, mayShowChats, subscribeToLock } from "@/core/appLock";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { setCurrentUser } from "@/db/settings/currentUser";
import { device } from "@/device";
import { inSignInTurn } from "./signInTurn";

const former = prefs.MADE_WAY;

/** Somebody waits for his account. */
const ANSWER_WAIT_MS = 3000;

subscribeToLock(() => {
  const account = currentUserNumber();
  if (former.get() && account !== "" && account !== former.get() && mayShowChats()) former.remove();
});

/**
 * For each sign-out. Any other than to make way ends this for good, be it for wrong PINs or by order. So does a server
 * that no longer takes what is stored here.
 */
export async function noteFormer(account: string, makesWay: boolean): Promise<void> {
  if (makesWay && !isConcealing()) await tolerate("Noting the way back", former.save(account));
  else if (former.get() === account) former.remove();
}

/**
 * Gives false for an account that has to sign in. With a line each has to: its PIN may have been changed elsewhere since,
 * or its owner have had this phone erase it.
 */
export async function reopenFormer(account: string): Promise<boolean> {
  if (former.get() !== account || (await apiService.isServerThere(ANSWER_WAIT_MS))) return false;
  const record = await dbService.getUserByYarvoNumber(account);
  if (!record?.digitPin?.length) return false;
  return inSignInTurn(async () => {
    if (currentUserNumber() !== "") return false;
    // Only the next page starts with it. On this one, another account's late work would go on in its name.
    await setCurrentUser(account);
    prefs.BUNDLE_RESTARTED.set(true);
    await device.screen.restart();
    return true;
  });
}
