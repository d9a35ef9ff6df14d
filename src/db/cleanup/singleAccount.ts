/*
 * Cuts the device down to the signed-in account, or only reports what that would take. A run reads
 * the stored keys, the account's holdings and the accounts found on the device, and builds one
 * report from them. The erase step takes its key lists from that same report, so the keys reported
 * are the keys removed. Rows are only counted in the report; their conditions are evaluated again
 * when they are deleted. Memory of the other accounts is dropped last, once storage has been dealt
 * with.
 */
import { tolerate } from "@/core/debugLog";
import { prefs, secrets } from "@/core/prefs";
import { storedPrefs, storedSecrets } from "@/core/prefs/owners";
import { device } from "@/device";
import { userNumberFrom } from "@/wire/fields";
import { isRecord, listFrom } from "@/wire/json";
import { normaliseNumber } from "@/wire/numbers";
import { currentAccount, forgetAccountMemory } from "../engine/account";
import { readRows } from "../engine/execute";
import { forgetFriends } from "../friends/friendsMap";
import { holdingsOf } from "./holdings";
import { type KeyPlan, planSingleAccountKeys } from "./keyPlan";
import { countRemovableRows, deleteRemovableRows, type RowReport } from "./rows";

/**
 * The shared alias n lets the rows of all four be flattened into one list. Friends and
 * conversations are asked too, as they can name an account without a row in user.
 */
const ACCOUNT_QUERIES = [
  "SELECT userNumber AS n FROM user",
  "SELECT DISTINCT friendOf AS n FROM friends",
  "SELECT DISTINCT isChatFor AS n FROM conversations",
  "SELECT userNumber AS n FROM rememberAccounts",
];

export interface CleanupReport {
  currentUser: string;
  keepFriends: number;
  conversations: number;
  preferences: Record<"plain" | "secure", KeyPlan>;
  database: RowReport;
  /** Missing after a dry run. */
  erased?: { plainKeys: number; secureKeys: number; dbErrors: string[] };
}

async function accountsOnDevice(): Promise<Set<string>> {
  const rows = await Promise.all(
    ACCOUNT_QUERIES.map((sql) => tolerate("Looking for accounts", readRows(sql), [])),
  );
  // Owners of secure keys count as well, so an account whose rows are already gone is still found.
  const owners = storedSecrets.claims().map(({ account }) => account);
  const named = [...rows.flat().map(({ n }) => n), ...owners];
  return new Set(named.map(userNumberFrom).filter(Boolean));
}

async function deleteVoiceDraftFiles(key: string): Promise<void> {
  // A key without a claim gives an undefined name and ends at the next line.
  const { name, chat = "", account = "" } = storedPrefs.claimOn(key) ?? {};
  if (name !== "voiceDraft") return;
  const { path, originalPath } = prefs.voiceDraft.of(chat, account).get();
  const files = [path, originalPath].flatMap((file) =>
    typeof file === "string" && file ? file.replace(/^file:\/\//, "") : [],
  );
  await device.files.deleteLocalFiles([...new Set(files)]);
}

async function forgetOtherRememberedAccounts(account: string): Promise<void> {
  const all = listFrom(secrets.rememberedAccounts.get().data);
  const data = all.filter((one) => isRecord(one) && userNumberFrom(one.userNumber) === account);
  // The filter can only drop entries, so an equal length means nothing changed and the save is
  // skipped.
  if (data.length === all.length) return;
  await secrets.rememberedAccounts.save({ data });
}

async function erase({ currentUser, preferences }: CleanupReport) {
  const plainKeys = Object.values(preferences.plain.delete).flat();
  const secureKeys = Object.values(preferences.secure.delete).flat();

  const dbErrors = await deleteRemovableRows(currentUser);
  // Must come before the plain keys are removed, since the paths of the files are read from the
  // draft's preference.
  for (const key of plainKeys) await tolerate("Deleting a draft", deleteVoiceDraftFiles(key));
  storedPrefs.remove(plainKeys);
  await storedSecrets.remove(secureKeys);
  await tolerate("Forgetting the other accounts", forgetOtherRememberedAccounts(currentUser));
  return { plainKeys: plainKeys.length, secureKeys: secureKeys.length, dbErrors };
}

/**
 * Removes all that belongs to other accounts, and the signed-in account's leftovers. Unless told
 * otherwise it only reports what it would remove.
 */
export async function runSingleAccountCleanup(dryRun = true): Promise<CleanupReport | null> {
  const account = normaliseNumber(currentAccount());
  if (!account) return null;

  // Keys are read first: a key that is written for a new chat after this can't be taken for a leftover.
  const plain = storedPrefs.readAll();
  const secure = storedSecrets.readAll();
  const holdings = await holdingsOf(account);
  // Collected before anything is erased: the rows and secure keys that name these accounts are
  // among what erase removes.
  const knownAccounts = await accountsOnDevice();
  const report: CleanupReport = {
    currentUser: account,
    keepFriends: holdings.keptFriends.size,
    conversations: holdings.chatIds.size,
    preferences: planSingleAccountKeys(plain, secure, { ...holdings, knownAccounts }),
    database: await countRemovableRows(account),
  };
  if (dryRun) return report;

  const erased = await erase(report);
  for (const known of knownAccounts) if (known !== account) forgetAccountMemory(known);
  // The signed-in account keeps its other memory, but its friends may have lost rows just now.
  forgetFriends(account);
  return { ...report, erased };
}
