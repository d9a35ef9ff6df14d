/** How a phone comes by the backup's secret key. */
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { backupPrefs, backupSecrets } from "@/core/prefs/backupPrefs";
import { createHash } from "@/wire/digest";
import { accountSwitchedAway, backupAccount } from "../account";
import { discardVemmoExport } from "../companionFolders";
import { resetBackupDataKeepingSettings } from "../journal/backedUp";
import { clearMediaLedger } from "../journal/ledger";
import { qlog } from "../log";
import { getBackupMasterKey, getBackupSecretKey, isHexKey } from "../secretKey";
import { parseServerTime } from "./adoptSettings";
import { type BackupKeyBlobs, unwrapSecretKey, wrapSecretKey } from "./blobs";
import {
  deriveSlowly,
  generateBackupMasterKey,
  generateBackupSecretKey,
  olderBackupMasterKey,
} from "./derive";
import { derivePhraseKey } from "./phrase";
import { isLocalKeyMode } from "./requests";
import { fetchBackupSettings } from "./serverSettings";
import {
  fetchBackupKeys,
  type RecoverySettings,
  updateBackupKeyPassword,
  uploadBackupKeys,
} from "./storedBlobs";

const KEY_MODE_SERVER = "server";
const KEY_MODE_LOCAL = "local";

/** What was backed up under another key can't be opened any more, so it counts as not backed up. */
async function forgetBackedUp(account: string): Promise<void> {
  await resetBackupDataKeepingSettings(account);
  await discardVemmoExport(account);
}

async function storeSecretKey(account: string, key: string, mode: string): Promise<boolean> {
  const previous = getBackupSecretKey(account);
  const isReplaced = previous !== "" && previous !== key;
  // Forgotten before, since the app may be killed in between, and again after, for what was still
  // sent under the old key.
  if (isReplaced) await forgetBackedUp(account);
  await backupSecrets.secretKey.of(account).save(key);
  backupPrefs.keyMode.of(account).set(mode);
  if (isReplaced) await forgetBackedUp(account);
  return getBackupSecretKey(account) === key;
}

export async function persistSecretKey(account: string, key: string): Promise<boolean> {
  return account !== "" && isHexKey(key) && storeSecretKey(account, key, KEY_MODE_SERVER);
}

/** The key under which the PIN's blob is wrapped. Another PIN makes another one. */
const noteMasterKey = (account: string, key: string) =>
  backupSecrets.masterKey.of(account).save(key);

/** Has the stored key open with the PIN that holds now. The recovery phrase goes on working. */
export async function rewrapForCurrentPin(
  account: string,
  secretKey = getBackupSecretKey(account),
): Promise<boolean> {
  const masterKey = await generateBackupMasterKey(account);
  const blob = await wrapSecretKey(masterKey, secretKey);
  if (!blob || !(await updateBackupKeyPassword(account, blob))) return false;
  await noteMasterKey(account, masterKey);
  return true;
}

/** Asked at each start, when the PIN has hardly ever changed: so the slow answer is kept. */
async function isWrappedForCurrentPin(account: string): Promise<boolean> {
  const { userNumber, pin } = corvelService.get();
  const masterKey = getBackupMasterKey(account);
  if (userNumber !== account || !pin || !masterKey) return false;
  const mark = backupSecrets.masterKeyMark.of(account);
  const ownMark = await createHash(masterKey + pin);
  if (mark.get() === ownMark) return true;
  if (corvelService.get().pin !== pin) return isWrappedForCurrentPin(account);
  if ((await generateBackupMasterKey(account)) !== masterKey) return false;
  await mark.save(ownMark);
  return true;
}

/** The PIN that still opens the stored key, on a device without that key. It is stored nowhere. */
let opener: { account: string; pin: string } | undefined;

/**
 * For a device without the key, such as a linked one: the phone that has it may be lost. Keeps neither the key nor, once
 * that is wrapped anew, what opens it.
 */
async function rewrapFrom({ account, pin }: { account: string; pin: string }): Promise<boolean> {
  const blobs = await fetchBackupKeys(account);
  if (blobs === undefined) return false;
  const blob = blobs?.password ?? "";
  const key = await unwrapSecretKey(await deriveSlowly(pin, account), blob);
  const isOpen = key !== "";
  const newBlob = isOpen ? await wrapSecretKey(await generateBackupMasterKey(account), key) : "";
  const isWrapped = newBlob !== "" && (await updateBackupKeyPassword(account, newBlob));
  if (isWrapped || !isOpen) opener = undefined;
  return isWrapped;
}

/**
 * For a PIN that may be new: it can also have been changed while the backup server was out of reach, or
 * by somebody who had forgotten it. Resolves with whether the PIN opens the stored key.
 */
export async function onPinChanged(account = backupAccount(), formerPin = ""): Promise<boolean> {
  if (opener?.account !== account) opener = formerPin ? { account, pin: formerPin } : undefined;
  if (!getBackupSecretKey(account)) return opener !== undefined && rewrapFrom(opener);
  if (await isWrappedForCurrentPin(account)) return true;
  // Only the key that is stored may be wrapped anew. This phone may have slept through a new set-up.
  await resolveEnablePath(account);
  return isWrappedForCurrentPin(account);
}

/** A change of PIN leaves the phrase's part as it is, and a new set-up doesn't. */
const markOf = ({ phrase }: BackupKeyBlobs) => createHash(phrase);

async function adopt(account: string, key: string, blobs: BackupKeyBlobs): Promise<boolean> {
  if (!(await persistSecretKey(account, key))) return false;
  backupPrefs.keyMark.of(account).set(await markOf(blobs));
  return true;
}

/**
 * Makes a new secret key that the words open. This phone keeps that key only once its wrapped form
 * is stored.
 */
export async function completePhraseSetup(
  account: string,
  words: readonly string[],
  settings?: RecoverySettings,
): Promise<boolean> {
  const secretKey = await generateBackupSecretKey();
  const masterKey = await generateBackupMasterKey(account);
  const blobs = {
    password: await wrapSecretKey(masterKey, secretKey),
    phrase: await wrapSecretKey(await derivePhraseKey(words, account), secretKey),
  };
  if (!blobs.password || !blobs.phrase || accountSwitchedAway(account)) return false;
  if (!(await uploadBackupKeys(account, blobs, settings))) return false;
  // Nothing opens what is stored any more, so nobody is to be asked about it.
  const givenUpAt = backupPrefs.givenUpAt.of(account);
  givenUpAt.set(Math.max(givenUpAt.get(), backupPrefs.othersBackupAt.of(account).get()));
  await noteMasterKey(account, masterKey);
  return adopt(account, secretKey, blobs);
}

/** Nobody is asked for words that open nothing, since no backup is left or none was ever made. */
async function pathOfPhrase(account: string): Promise<"needs-phrase" | "fresh" | "error"> {
  const settings = await fetchBackupSettings(account);
  if (!settings) return "error";
  if (settings === "no_record") return "needs-phrase";
  const storedAt = parseServerTime(settings.lastCreated);
  return storedAt > backupPrefs.givenUpAt.of(account).get() ? "needs-phrase" : "fresh";
}

/**
 * "ready" when this phone has the key that the stored backup is made with, be it that the PIN has just
 * opened it; "fresh" when there is none to open. A key of an earlier set-up is dropped: what it sealed
 * no other phone could open.
 */
export async function resolveEnablePath(
  account: string,
): Promise<"ready" | "needs-phrase" | "fresh" | "error"> {
  const blobs = account ? await fetchBackupKeys(account) : undefined;
  if (blobs === undefined) return "error";
  if (!blobs) return "fresh";
  const isKnown = backupPrefs.keyMark.of(account).get() === (await markOf(blobs));
  if (isKnown && getBackupSecretKey(account)) {
    // After a reset of the PIN the server has only the phrase's part left.
    const isWrapped = blobs.password !== "" && (await isWrappedForCurrentPin(account));
    if (!isWrapped) await rewrapForCurrentPin(account);
    return "ready";
  }
  const masterKey = await generateBackupMasterKey(account);
  const key = await unwrapSecretKey(masterKey, blobs.password);
  if (await adopt(account, key, blobs)) {
    await noteMasterKey(account, masterKey);
    return "ready";
  }
  const olderKey = await unwrapSecretKey(await olderBackupMasterKey(account), blobs.password);
  if (await adopt(account, olderKey, blobs)) {
    await rewrapForCurrentPin(account);
    return "ready";
  }
  await tolerate("Clearing the media ledger", clearMediaLedger(account));
  await backupSecrets.secretKey.of(account).remove();
  return blobs.phrase ? pathOfPhrase(account) : "fresh";
}

export async function recoverWithPhrase(account: string, typed: string): Promise<boolean> {
  const blobs = await fetchBackupKeys(account);
  if (!blobs) return false;
  const key = await unwrapSecretKey(await derivePhraseKey(typed, account), blobs.phrase);
  if (!(await adopt(account, key, blobs))) return false;
  await rewrapForCurrentPin(account, key);
  return true;
}

/**
 * The key to back up with. A server holds it wrapped for every phone of the account, so a phone that
 * can't open it has none: a key of its own would shut the others out of the backup.
 */
export async function ensureBackupSecretKey(account: string): Promise<string> {
  const stored = getBackupSecretKey(account);
  if (stored || !isLocalKeyMode() || account !== currentUserNumber()) return stored;
  const key = await generateBackupSecretKey();
  return key && (await storeSecretKey(account, key, KEY_MODE_LOCAL)) ? key : "";
}

/** Whether the signed-in account has its keys on this phone. */
export async function prepareBackupKeys(): Promise<boolean> {
  const account = currentUserNumber();
  if (!account || !(await ensureBackupSecretKey(account))) {
    qlog("prepareBackupKeys: FAILED — no secret key");
    return false;
  }
  await onPinChanged(account);
  return true;
}
