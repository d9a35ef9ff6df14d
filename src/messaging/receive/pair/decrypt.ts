import { isNobody } from "@/api/errors";
import { writeLogToFile } from "@/core/debugLog";
import { cryptoService } from "@/transport";
import type { FriendRecord } from "@/wire/records/friend";
import type { Decrypted } from "../../arrivals/incoming";

export interface Sealed {
  id: string;
  payload: string;
  userNumber: string;
}

interface Keys {
  /** At hand, the likeliest first. */
  known: readonly string[];
  /** The keys that take work to find. */
  findOthers(): Promise<readonly string[]>;
}

/**
 * Null when neither a key at hand nor the friend's current one fits. Rejects when the server can't
 * be asked for that one, since the message may well be readable next time.
 */
export async function decryptWithRefetch(
  sealed: Sealed,
  { known, findOthers }: Keys,
  refetch: () => Promise<FriendRecord>,
): Promise<Decrypted | null> {
  const log = (step: string) =>
    writeLogToFile(`CHECKFRIEND_${step} id=${sealed.id} user=${sealed.userNumber}`);
  async function attempt(candidates: readonly string[]): Promise<Decrypted | null> {
    for (const key of candidates) {
      const text = await cryptoService.decryptMessage({ ...sealed, secretKey: key });
      if (text !== null) return { text, key };
    }
    return null;
  }

  const first = (await attempt(known)) ?? (await attempt(await findOthers()));
  log(first ? "SUCCESS" : "KEY_FAILED_FETCHING_SERVER");
  if (first) return first;

  try {
    const second = await attempt([(await refetch()).secretKey]);
    log(second ? "RETRY_SUCCESS" : "RETRY_FAILED");
    return second;
  } catch (error) {
    log("SERVER_FETCH_FAILED");
    if (isNobody(error)) return null;
    throw error;
  }
}
