/** The account's folder on the object store, and the passing right to use it. */
import { type BucketSessionData, ybGetBucketSession } from "@/api/endpoints/backup";
import { createSharedRuns } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { backupPrefs, backupSecrets } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import type { ObjectCredentials } from "@/wire/objects";
import { accountSwitchedAway, backupAccount } from "../account";
import { qlog } from "../log";

const EXPIRY_MARGIN_MS = 60_000;
const FIRST_TIME_IN_MS = 1_000_000_000_000;

export interface BucketCredentials extends ObjectCredentials {
  /** Date text, or seconds or milliseconds since 1970; empty for never. */
  expiry: string;
  region: string;
  accelerate: boolean;
}

export function getBucketCredentials(account?: string): BucketCredentials {
  const user = backupAccount(account);
  return {
    bucketName: backupPrefs.bucketName.of(user).get(),
    accessKey: backupPrefs.bucketAccessKey.of(user).get(),
    secretKey: backupSecrets.bucketSecretKey.of(user).get(),
    sessionToken: backupSecrets.bucketSessionToken.of(user).get(),
    expiry: backupPrefs.bucketExpiry.of(user).get(),
    region: backupPrefs.bucketRegion.of(user).get(),
    accelerate: backupPrefs.bucketAccelerate.of(user).get(),
  };
}

/** `undefined` for a session that never expires. */
function expiryTimeOf(expiry: string): number | undefined {
  // First, since a date's parser takes some plain numbers for years.
  if (/^\d+$/.test(expiry)) {
    const time = Number(expiry);
    return time < FIRST_TIME_IN_MS ? time * 1000 : time;
  }
  const time = Date.parse(expiry);
  return Number.isNaN(time) ? undefined : time;
}

export function isUsable(credentials: BucketCredentials): boolean {
  const { bucketName, accessKey, secretKey, sessionToken, expiry } = credentials;
  if (!bucketName || !accessKey || !secretKey || !sessionToken) return false;
  const end = expiryTimeOf(expiry);
  return end === undefined || end - EXPIRY_MARGIN_MS > getAccurateTime();
}

/** The account's folder. Only the server names it: an earlier one may have become somebody else's. */
export function getBackupBucketFolder(account?: string): string | undefined {
  const user = backupAccount(account);
  const directory = backupPrefs.bucketDirectory.of(user).get();
  if (!directory && backupPrefs.bucketFolder.of(user).isStored()) {
    qlog("bucket folder: IGNORING a cached folder — no server directory for this account");
  }
  return directory || undefined;
}

/** The account's folder on the server, which is also noted as the one in use. */
export async function ensureBackupBucketFolder(account?: string): Promise<string | undefined> {
  const user = backupAccount(account);
  const directory = user && backupPrefs.bucketDirectory.of(user).get();
  if (!directory) {
    qlog("ensureBackupBucketFolder: ABORT — no server directory for this account yet");
    return undefined;
  }
  const inUse = backupPrefs.bucketFolder.of(user);
  const before = inUse.get();
  if (before !== directory) await inUse.save(directory);
  if (before && before !== directory) {
    qlog("ensureBackupBucketFolder: destination MOVED", { from: before, to: directory });
  }
  return directory;
}

/** All of a session or nothing: halves of two would pass for one that is usable. */
export async function storeYarvoBackupBucketCredentials(
  session: BucketSessionData,
  account: string,
): Promise<void> {
  const { directoryName, region, expiration, accelerate } = session;
  await Promise.all([
    backupPrefs.bucketName.of(account).save(session.bucketName),
    backupPrefs.bucketAccessKey.of(account).save(session.accessKeyId),
    backupSecrets.bucketSecretKey.of(account).save(session.secretAccessKey),
    backupSecrets.bucketSessionToken.of(account).save(session.sessionToken),
    backupPrefs.bucketExpiry.of(account).save(String(expiration)),
    backupPrefs.bucketAccelerate.of(account).save(accelerate),
    region && backupPrefs.bucketRegion.of(account).save(region),
    directoryName && backupPrefs.bucketDirectory.of(account).save(directoryName),
  ]);
}

async function fetchSession(account: string): Promise<boolean> {
  try {
    // The server answers for the account that is signed in.
    if (accountSwitchedAway(account)) return false;
    const { status, data } = await ybGetBucketSession();
    if (status !== "ok" || accountSwitchedAway(account)) return false;
    await storeYarvoBackupBucketCredentials(data, account);
    return true;
  } catch (error) {
    logFailure("Asking for a session of the backup", error);
    return false;
  }
}

const refreshes = createSharedRuns<boolean>();

/** Whether there is a new session. Callers that ask at the same time share it. */
export const refreshBucketSession = (account: string): Promise<boolean> =>
  refreshes(account, () => fetchSession(account));

/** The account's session if it is usable, after one refresh at most. */
export async function freshBucketCredentials(
  label: string,
  account?: string,
): Promise<BucketCredentials | undefined> {
  const user = backupAccount(account);
  if (!user) return undefined;
  const stored = getBucketCredentials(user);
  if (isUsable(stored)) return stored;
  const renewed = (await refreshBucketSession(user)) && getBucketCredentials(user);
  if (renewed && isUsable(renewed)) return renewed;
  qlog(`${label}: no usable bucket session`);
  return undefined;
}

/** Whether the account has a usable session now. */
export async function ensureBucketSession(label: string, account?: string): Promise<boolean> {
  return (await freshBucketCredentials(label, account)) !== undefined;
}

/** `ensureBucketSession`, as a run and a restore ask for it. */
export const waitForBucketSession = (label = "restore", account?: string): Promise<boolean> =>
  ensureBucketSession(label, account);
