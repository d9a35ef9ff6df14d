import { prefService } from "@/core/prefs";
import { device } from "@/device";
import { userNumberFrom } from "@/wire/fields";
import { isRecord, listFrom, recordFrom } from "@/wire/json";
import { normaliseNumber } from "@/wire/numbers";
import { currentAccount, forgetAccountMemory } from "../engine/account";
import { orElse, readRows } from "../engine/execute";
import { forgetFriends } from "../friends/friendsMap";
import { holdingsOf } from "./holdings";
import { KEY_PAIR, type KeyPlan, planSingleAccountKeys } from "./keyPlan";
import { countRemovableRows, deleteRemovableRows, type RowReport } from "./rows";

export const REMEMBERED_ACCOUNTS = "rememberedAccounts";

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

async function accountsOnDevice(keys: readonly string[]): Promise<Set<string>> {
  const rows = await Promise.all(ACCOUNT_QUERIES.map((sql) => orElse(readRows(sql), [])));
  const named = [...rows.flat().map(({ n }) => n), ...keys.map((key) => KEY_PAIR.exec(key)?.[1])];
  return new Set(named.map(userNumberFrom).filter(Boolean));
}

async function deleteVoiceDraftFiles(key: string): Promise<void> {
  if (!key.startsWith("voiceDraft_")) return;
  const { path, originalPath } = recordFrom(prefService.getSetting(key));
  const files = [path, originalPath].flatMap((file) =>
    typeof file === "string" && file ? file.replace(/^file:\/\//, "") : [],
  );
  await device.files.deleteLocalFiles([...new Set(files)]);
}

async function forgetOtherRememberedAccounts(account: string): Promise<void> {
  const stored = await prefService.getInternetCredentialsForServer(REMEMBERED_ACCOUNTS);
  const all = listFrom(recordFrom(stored).data);
  const data = all.filter((one) => isRecord(one) && userNumberFrom(one.userNumber) === account);
  if (data.length === all.length) return;
  await prefService.setInternetCredentialsForServer(REMEMBERED_ACCOUNTS, JSON.stringify({ data }));
}

async function erase({ currentUser, preferences }: CleanupReport) {
  const plainKeys = Object.values(preferences.plain.delete).flat();
  const secureKeys = Object.values(preferences.secure.delete).flat();

  const dbErrors = await deleteRemovableRows(currentUser);
  for (const key of plainKeys) await orElse(deleteVoiceDraftFiles(key), undefined);
  prefService.removeSettings(plainKeys);
  for (const key of secureKeys) await device.credentials.deleteInternetCredentialsForServer(key);
  await orElse(forgetOtherRememberedAccounts(currentUser), undefined);
  return { plainKeys: plainKeys.length, secureKeys: secureKeys.length, dbErrors };
}

/**
 * Removes all that belongs to other accounts, and the signed-in account's leftovers. Unless told
 * otherwise it only reports what it would remove.
 */
export async function runSingleAccountCleanup(dryRun = true): Promise<CleanupReport | null> {
  const account = normaliseNumber(currentAccount());
  if (!account) return null;

  // Keys first: one that is written for a new chat after this can't be taken for a leftover.
  const plain = device.settings.getMultipleSettings([]);
  const secure = device.credentials.getMultipleInternetCredentials();
  const holdings = await holdingsOf(account);
  const knownAccounts = await accountsOnDevice(Object.keys({ ...plain, ...secure }));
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
  forgetFriends(account);
  return { ...report, erased };
}
