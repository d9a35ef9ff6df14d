/**
 * Somebody who knows only a former PIN may have erased chats here, and the backup is then all that their owner has. It
 * stays as it is until the new PIN is typed.
 */
import { apiService } from "@/api";
import { watchAccount } from "@/core/async/lateReplies";
import { isByFormerPin, isHeldForPin, notePinChange } from "@/core/heldForPin";
import { getAccurateTime } from "@/core/time/clock";
import { ExpectedError } from "@/wire/expected";

/** Asked like whatever else a backup needs, since that does without a connection. */
async function askForPinChange(): Promise<void> {
  const isSameAccount = watchAccount();
  const { data: server } = await apiService.getUserDetail();
  if (!isSameAccount()) throw new ExpectedError("The account changed meanwhile");
  notePinChange(Date.parse(server.changedPinDT) || 0);
}

/** For whatever takes the place of what is stored. */
export async function waitsForPin(): Promise<boolean> {
  await askForPinChange();
  return isHeldForPin(getAccurateTime());
}

/** For a purge. What the owner's reverse PIN has begun goes on, whoever has the phone by now. */
export async function wasForFormerPin(decidedAt: number): Promise<boolean> {
  await askForPinChange();
  return isByFormerPin(decidedAt);
}
