/** Nothing in the app calls these. They are part of what this room offers. */

import { tolerate } from "@/core/debugLog";
import { prefs, secrets } from "@/core/prefs";
import { type Claim, type PrefName, storedPrefs, storedSecrets } from "@/core/prefs/owners";
import { device } from "@/device";
import { userNumberFrom } from "@/wire/fields";
import { isRecord, listFrom } from "@/wire/json";
import { normaliseNumber } from "@/wire/numbers";
import { currentAccount, forgetAccountMemory } from "../engine/account";
import { readCount, readRow, readRows } from "../engine/execute";
import { forgetFriends } from "../friends/friendsMap";
import { holdingsOf } from "./holdings";
import { quoted } from "./identifier";
import { HAS_DIRECT_CHAT, IS_IN_A_GROUP } from "./keptFriends";
import { type Holdings, type KeyPlan, planSingleAccountKeys } from "./keyPlan";
import { countRemovableRows, deleteRemovableRows, type RowReport } from "./rows";

/**
 * Filled in the same way for a dry run and a real one, so the numbers alone don't tell whether
 * anything was removed.
 */
export interface PreferenceReport {
  friendRecordsKept: number;
  friendRecordsRemoved: number;
  /** By kind of key. */
  chatKeysRemoved: Record<string, number>;
  plainKBRemoved: number;
  secureGroupKeysRemoved: number;
}

/**
 * Sorts the account's claims into kept and leftover. The friend is tested before the chat, so a
 * claim that names both is judged by its friend alone. A claim with neither, or with a chat that
 * still exists, is left alone and not counted.
 */
function findLeftovers(claims: Claim<PrefName>[], { account, keptFriends, chatIds }: Holdings) {
  const counts = { friendRecordsKept: 0, friendRecordsRemoved: 0 };
  const chatKeysRemoved: Record<string, number> = {};
  const keys: string[] = [];
  for (const { key, name, friend, chat } of claims.filter((claim) => claim.account === account)) {
    if (friend && keptFriends.has(friend)) {
      counts.friendRecordsKept += 1;
    } else if (friend) {
      counts.friendRecordsRemoved += 1;
      keys.push(key);
    } else if (chat && !chatIds.has(chat)) {
      // Two leftover keys of the same name count up from undefined: 0 + 1, then 1 + 1, giving 2
      // under that name.
      chatKeysRemoved[name] = (chatKeysRemoved[name] ?? 0) + 1;
      keys.push(key);
    }
  }
  return { keys, ...counts, chatKeysRemoved };
}

/**
 * Removes the signed-in account's preferences and group keys for friends and chats it no longer
 * has. Unless told otherwise it only reports what it would remove.
 */
export async function cleanupCurrentUserPreferences(
  dryRun = true,
): Promise<PreferenceReport | null> {
  const account = normaliseNumber(currentAccount());
  if (!account) return null;

  // Keys are read first: a key that is written for a new chat after this can't be taken for a leftover.
  const plain = storedPrefs.readAll();
  // Both lists of claims are taken before the first await, so they describe the same moment as the
  // values above.
  const [plainClaims, secureClaims] = [storedPrefs.claims(), storedSecrets.claims()];
  const holdings = await holdingsOf(account);
  // The keys are split off here so that the report carries counts and not the key names
  // themselves.
  const { keys, ...counts } = findLeftovers(plainClaims, holdings);
  // A secure key that names no chat is never picked, even when it belongs to this account.
  const groupKeys = secureClaims
    .filter((claim) => claim.account === account && claim.chat && !holdings.chatIds.has(claim.chat))
    .map(({ key }) => key);

  if (!dryRun) {
    storedPrefs.remove(keys);
    await storedSecrets.remove(groupKeys);
  }
  // Measured on the values read at the start, so the size is right even after the removal. It
  // counts characters of key and value: a 24-character key with a 1000-character value makes 1024,
  // reported as 1. A key without a value adds its own length only.
  const size = keys.reduce((sum, key) => sum + key.length + (plain[key]?.length ?? 0), 0);
  return {
    ...counts,
    plainKBRemoved: Number((size / 1024).toFixed(1)),
    secureGroupKeysRemoved: groupKeys.length,
  };
}

/**
 * Each query names its column n, which is what accountsOnDevice picks out of the flattened rows. A
 * new source of accounts must use the same alias.
 */
const ACCOUNT_QUERIES = [
  "SELECT userNumber AS n FROM user",
  "SELECT DISTINCT friendOf AS n FROM friends",
  "SELECT DISTINCT isChatFor AS n FROM conversations",
  "SELECT userNumber AS n FROM rememberAccounts",
];

/**
 * More than a summary: erase reads the account and the key lists back from it, so changing
 * preferences between the two changes what is deleted.
 */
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
  // The queries run side by side, and one that fails contributes an empty list instead of stopping
  // the search.
  const rows = await Promise.all(
    ACCOUNT_QUERIES.map((sql) => tolerate("Looking for accounts", readRows(sql), [])),
  );
  const owners = storedSecrets.claims().map(({ account }) => account);
  const named = [...rows.flat().map(({ n }) => n), ...owners];
  // Numbers are brought to one form before they enter the set, so spellings that come out equal
  // count once. Empty results are dropped.
  return new Set(named.map(userNumberFrom).filter(Boolean));
}

/**
 * Called for each plain key that is about to go; keys that aren't voice drafts return early
 * without touching files.
 */
async function deleteVoiceDraftFiles(key: string): Promise<void> {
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
  // Entries that aren't records are dropped along with those of other accounts.
  const data = all.filter((one) => isRecord(one) && userNumberFrom(one.userNumber) === account);
  if (data.length === all.length) return;
  await secrets.rememberedAccounts.save({ data });
}

/**
 * The order matters: rows first, then the files of drafts while their preferences can still be
 * read, then the keys themselves. The counts returned are of the keys handed over for removal.
 */
async function erase({ currentUser, preferences }: CleanupReport) {
  const plainKeys = Object.values(preferences.plain.delete).flat();
  const secureKeys = Object.values(preferences.secure.delete).flat();

  // Steps that fail come back as labels instead of an exception, so the keys are removed even when
  // some rows could not be.
  const dbErrors = await deleteRemovableRows(currentUser);
  for (const key of plainKeys) await tolerate("Deleting a draft", deleteVoiceDraftFiles(key));
  storedPrefs.remove(plainKeys);
  // Not wrapped in tolerate, unlike the steps around it: a rejection here ends the run before the
  // remembered accounts are trimmed.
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
  // Without a signed-in account nothing could be told apart as its own, so the run stops before
  // reading or deleting anything.
  if (!account) return null;

  // Keys are read first: a key that is written for a new chat after this can't be taken for a leftover.
  const plain = storedPrefs.readAll();
  const secure = storedSecrets.readAll();
  const holdings = await holdingsOf(account);
  // Has to precede erase, which deletes the sources this set is built from. The set may include
  // the signed-in account itself.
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
  // Uses the set collected before the deletion and skips the signed-in account, whose memory is
  // still in use.
  for (const known of knownAccounts) if (known !== account) forgetAccountMemory(known);
  forgetFriends(account);
  return { ...report, erased };
}

/**
 * An unfinished condition on purpose: entries below append further tests with AND, and the one
 * with OR needs its own brackets to stay within this account.
 */
const OWN_FRIENDS = "friends f WHERE friendOf = ?1";

const COUNTED = {
  totalUsers: "user",
  totalConversations: "conversations",
  totalFriends: "friends",
  totalMessages: "messages",
  totalUserConversations: "conversations WHERE isChatFor = ?1",
  totalUserMessages: "messages WHERE isMessageFor = ?1",
  totalUserFreinds: OWN_FRIENDS,
  totalFriendsInContacts: `${OWN_FRIENDS} AND isInMyContacts = 1`,
  totalUserFriendsWithConversations: `${OWN_FRIENDS} AND ${HAS_DIRECT_CHAT}`,
  totalUserFriendsInGroups: `${OWN_FRIENDS} AND ${IS_IN_A_GROUP}`,
  totalUserFriendsInConversationsOrGroups: `${OWN_FRIENDS} AND (${HAS_DIRECT_CHAT} OR ${IS_IN_A_GROUP})`,
};

export type DatabaseCounts = Record<keyof typeof COUNTED, number>;

export async function getDatabaseCounts(): Promise<DatabaseCounts> {
  const columns = Object.entries(COUNTED).map(
    ([name, from]) => `(SELECT count(*) FROM ${from}) AS ${name}`,
  );
  // One statement reads all the counts, so they describe a single state of the database. The
  // account is bound once and shared by each ?1.
  const counts = await readRow<DatabaseCounts>(`SELECT ${columns.join(", ")}`, [currentAccount()]);
  // A SELECT of subqueries alone yields one row even when the tables are empty, so no row means
  // the read itself went wrong.
  if (!counts) throw new Error("The database gave no counts");
  return counts;
}

export interface TableStatistic {
  table_name: string;
  /** -1 when the table could not be counted. */
  row_count: number;
}

/** Every table of the file, the largest first. */
export async function getTableStatistics(): Promise<TableStatistic[]> {
  // Tables whose names begin with sqlite_, such as sqlite_sequence, belong to the engine and are
  // left out.
  const tables = await readRows<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
  );
  // A table name can't be bound as a parameter, hence the quoting. Promise.all keeps the name
  // order of the query whichever count finishes first.
  const statistics = await Promise.all(
    tables.map(async ({ name }) => ({
      table_name: name,
      row_count: await tolerate(
        "Counting rows",
        readCount(`SELECT count(*) FROM ${quoted(name)}`),
        -1,
      ),
    })),
  );
  // Sorts the fresh array in place. With counts 0, -1 and 7 the order is 7, 0, -1, so tables that
  // failed to count come last.
  return statistics.sort((one, other) => other.row_count - one.row_count);
}
