import { apiService } from "@/api";
import { sendUntilDecided } from "@/api/undecided";
import { requireCurrentUser } from "@/core/account";
import { createSharedRuns } from "@/core/async/serial";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { prefs, secrets } from "@/core/prefs";
import { dbService } from "@/db";
import type { KeyPair } from "@/device/types";
import { cryptoService } from "@/transport";
import { APP_VERSION } from "@/wire/version";
import { groupEngine } from "../engines";
import { emitUserDetail } from "../friends/ownDetails";
import { assertSignedIn, renewSecret } from "../friends/store";
import { readKeyPair, setOldUserKeys, setUserKeys, writeKeyPair } from "./keyPairs";

export interface KeyChangeOptions {
  onProgress?(percent: number): void;
  /** The one-time change that an app update asks for, which is recorded as done. */
  isCurveChangeProcess?: boolean;
}

const rotations = createSharedRuns<void>();

async function pendingPair(account: string): Promise<KeyPair> {
  const unfinished = await readKeyPair(secrets.pendingKeypair.of(account));
  if (unfinished) return unfinished;
  const pair = await cryptoService.getUserKeys();
  await writeKeyPair(secrets.pendingKeypair.of(account), pair);
  return pair;
}

async function adopt(account: string, pair: KeyPair): Promise<void> {
  assertSignedIn(account);
  const { publicKey, privateKey } = corvelService.get();
  // Equal when an earlier attempt came this far: the old pair is then saved already.
  if (publicKey && privateKey && publicKey !== pair.publicKey) {
    await setOldUserKeys(account, { publicKey, privateKey });
  }
  assertSignedIn(account);
  await corvelService.set({ ...pair, appVersion: APP_VERSION });
  await setUserKeys({ ...pair, userNumber: account });
}

/** Agrees every friend's key anew, from the pair that the account has now. */
export async function agreeFriendKeys(account: string): Promise<void> {
  for (const { userNumber } of await dbService.getAllFriendsNumbers(account)) {
    await renewSecret(userNumber, account);
  }
}

/** Every step may be repeated, so a failed or interrupted rotation is simply run again. */
async function rotate(account: string): Promise<void> {
  const pair = await pendingPair(account);
  assertSignedIn(account);
  const change = { publicKey: pair.publicKey, appVersion: APP_VERSION };
  await sendUntilDecided(() => apiService.updateUser(change));
  await adopt(account, pair);
  await agreeFriendKeys(account);
  assertSignedIn(account);
  inBackground("Reporting the key change", apiService.onKeyChange(pair.publicKey));
  await emitKeyChangeToAllFriends();
  await secrets.pendingKeypair.of(account).remove();
}

export async function emitKeyChangeToAllFriends(): Promise<void> {
  await emitUserDetail();
  groupEngine.tell("Asking for the groups' keys", (groups) => groups.emitGroupChangeAllkey());
}

/** Gives the account a new key pair. The phone keeps its old one until the server has the new. */
export async function initKeyChangeProcessV2({
  onProgress,
  isCurveChangeProcess,
}: KeyChangeOptions = {}): Promise<void> {
  const account = requireCurrentUser();
  await rotations(account, () => rotate(account));
  onProgress?.(100);
  if (isCurveChangeProcess) {
    await prefs.UPDATE_PROCESS_COMPLETED.of(account).save(true);
  }
}

/** Finishes a rotation that was cut short, whose key the server may be handing out already. */
export async function resumeKeyChange(): Promise<void> {
  const isUnfinished = secrets.pendingKeypair.of(requireCurrentUser()).isStored();
  if (isUnfinished) await initKeyChangeProcessV2();
}
