/**
 * An account that has made way for another stays its owner's until the other one is in. Whoever has lost the line on the
 * way opens it with its PIN, as at any start.
 */
import { currentUserNumber } from "@/core/account";
import { isConcealing, mayShowChats, subscribeToLock } from "@/core/appLock";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { setCurrentUser } from "@/db/settings/currentUser";
import { device } from "@/device";
import { inSignInTurn } from "./signInTurn";

const former = prefs.MADE_WAY;

subscribeToLock(() => {
  const account = currentUserNumber();
  if (former.get() && account !== "" && account !== former.get() && mayShowChats()) former.remove();
});

/** For each sign-out. Any other than to make way ends this for good, be it for wrong PINs or by order. */
export async function noteFormer(account: string, makesWay: boolean): Promise<void> {
  if (makesWay && !isConcealing()) await tolerate("Noting the way back", former.save(account));
  else if (former.get() === account) former.remove();
}

/** Gives false for an account that has to sign in. */
export async function reopenFormer(account: string): Promise<boolean> {
  if (former.get() !== account) return false;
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
