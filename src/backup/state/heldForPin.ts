/**
 * Somebody who knows only a former PIN may have erased chats here, and the backup is then all that their owner has. It
 * stays as it is until the new PIN is typed.
 */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { followPin, isHeldForPin } from "@/core/changedPin";
import { ExpectedError } from "@/wire/expected";

/**
 * For whatever takes the place of what is stored, or purges it. The server is asked, like for whatever else a backup
 * needs, since that does without a connection.
 */
export async function askWhetherHeld(account: string): Promise<boolean> {
  // The server tells only the account that is signed in.
  if (account !== currentUserNumber()) return true;
  const isSameAccount = watchAccount();
  const { data: server } = await apiService.getUserDetail();
  if (!isSameAccount()) throw new ExpectedError("The account changed meanwhile");
  followPin(server.newPin);
  return isHeldForPin();
}
