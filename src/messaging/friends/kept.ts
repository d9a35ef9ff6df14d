import { apiService } from "@/api";
import { isExpired, isNobody } from "@/api/errors";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { assertSignedIn } from "./store";

/**
 * Whether the account keeps what somebody takes away, as it had blocked him by then. The server holds that off, unless it
 * was put back and has forgotten the block. So it is told of the block again, and refuses if that has been lifted since: a
 * device that was away hears of an erasure first.
 */
export async function isKeptFrom(
  userNumber: string,
  account: string,
  moment = getAccurateTime(),
): Promise<boolean> {
  const since = await dbService.getBlockedAt(userNumber, account);
  if (since === null || since >= moment) return false;
  assertSignedIn(account);
  try {
    await apiService.blockFriend({ friendNumber: userNumber, since });
  } catch (error) {
    if (isExpired(error)) return false;
    if (!isNobody(error)) throw error;
  }
  return true;
}
