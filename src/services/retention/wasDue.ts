import { tolerate } from "@/core/debugLog";
import { getAccurateTime } from "@/core/time/clock";
import { dueByServer } from "../erasing/lastUse";
import { checkClock } from "../server/maintenance";

/** The server hears of a use a moment after this phone has noted it. */
const HEARD_WITHIN_MS = 60 * 60_000;

/**
 * Whether chats that have destroyed themselves were due at `dueFrom`, by the server's time and by the last use that it has
 * heard of. Without a line, a clock that was set ahead brings that on as well, and so does data that was put back.
 * Undefined while the server can't be asked.
 */
export async function wasDue(account: string, dueFrom: number): Promise<boolean | undefined> {
  const asked = Promise.all([dueByServer(account), checkClock()]);
  const [due] = await tolerate("Asking whether a self-destruct was due", asked, []);
  if (due === undefined) return undefined;
  return dueFrom <= getAccurateTime() && due <= dueFrom + HEARD_WITHIN_MS;
}
