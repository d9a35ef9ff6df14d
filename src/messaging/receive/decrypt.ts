import { RefusalError } from "@/api/errors";
import { logFailure, writeLogToFile } from "@/core/debugLog";
import { cryptoService } from "@/transport";
import type { FriendRecord } from "@/wire/records/friend";
import { getFriendFromServer } from "../friends/lookup";
import type { Incoming } from "./incoming";

const refetches = new WeakMap<FriendRecord, Promise<FriendRecord>>();

/** The friend as the server knows him now. The messages that came together share one request. */
export function refetchFriend({ friend, account }: Incoming): Promise<FriendRecord> {
  const refetch = refetches.get(friend) ?? getFriendFromServer(friend.userNumber, account);
  refetches.set(friend, refetch);
  refetch.catch(() => refetches.delete(friend));
  return refetch;
}

interface DecryptRequest {
  id: string;
  payload: string;
  secretKey: string;
  userNumber: string;
}

export interface Decrypted {
  text: string;
  /** The key that fitted. */
  key: string;
}

async function decryptWithRefetch(
  request: DecryptRequest,
  refetch: () => Promise<FriendRecord>,
): Promise<Decrypted | null> {
  const log = (step: string) =>
    writeLogToFile(`CHECKFRIEND_${step} id=${request.id} user=${request.userNumber}`);
  const attempt = async (key: string) => {
    const text = await cryptoService.decryptMessage({ ...request, secretKey: key });
    return text === null ? null : { text, key };
  };

  const first = await attempt(request.secretKey);
  log(first ? "SUCCESS" : "KEY_FAILED_FETCHING_SERVER");
  if (first) return first;

  try {
    const second = await attempt((await refetch()).secretKey);
    log(second ? "RETRY_SUCCESS" : "RETRY_FAILED");
    return second;
  } catch (error) {
    log("SERVER_FETCH_FAILED");
    if (error instanceof RefusalError) return null;
    throw error;
  }
}

/**
 * Null when neither the key at hand nor the friend's current one fits. Rejects when the server can't
 * be asked for that one, since the message may well be readable next time.
 */
export function decryptContent(incoming: Incoming): Promise<Decrypted | null> {
  const { message, friend } = incoming;
  return decryptWithRefetch(
    {
      id: message.id,
      payload: message.content,
      secretKey: friend.secretKey,
      userNumber: friend.userNumber,
    },
    () => refetchFriend(incoming),
  );
}

/** The plain text of anything that `userNumber` encrypted for this account, or null. */
export async function checkFriend(request: DecryptRequest): Promise<string | null> {
  try {
    const opened = await decryptWithRefetch(request, () => getFriendFromServer(request.userNumber));
    return opened?.text ?? null;
  } catch (error) {
    logFailure("Fetching a friend's key", error);
    return null;
  }
}
