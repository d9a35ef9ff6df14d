import { currentUserNumber } from "@/core/account";
import { ownSettings } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { storedPrefs } from "@/core/prefs/owners";
import { dbService } from "@/db";
import { askBeforeErasing } from "./askBeforeErasing";

/** Deletes the account's messages older than `age` seconds, notes to self excepted. Never rejects. */
export async function applyPurge(account: string, age: number | string): Promise<void> {
  await tolerate("Purging old messages", dbService.purgeMessages(account, age));
}

/** Whether the phone still offers them or not: anybody may take an account off that list, and its chats stay. */
export async function accountsHere(): Promise<string[]> {
  const accounts = new Set([
    ...(await tolerate("Looking for accounts", dbService.getStoredAccounts(), [])),
    ...storedPrefs.claimsOf("PURGE_MESSAGE_ID").map(({ account }) => account ?? ""),
    ...storedPrefs.claimsOf("SELF_DESTRUCTION_ID").map(({ account }) => account ?? ""),
    currentUserNumber(),
  ]);
  return [...accounts].filter(Boolean);
}

const chosenSinceStart = new Set<string>();

/**
 * An empty age means never. The first purge comes with the next start, so that the switch can be
 * tried out. The server has the age by now, so it holds even if the disk is full, when it is wanted
 * most.
 */
export function choosePurgeAge(account: string, age: string): void {
  chosenSinceStart.add(account);
  ownSettings.noteChange("purge");
  prefs.PURGE_MESSAGE_ID.of(account).set(age);
}

function ageOf(account: string): string {
  return chosenSinceStart.has(account) ? "" : prefs.PURGE_MESSAGE_ID.of(account).get();
}

/**
 * Runs at a start, for every account here that has chosen an age. What goes here goes from the backup too, so without a
 * line it waits for a later start.
 */
export async function purgeMessages(): Promise<void> {
  const accounts = (await accountsHere()).filter(ageOf);
  if (accounts.length === 0 || !(await askBeforeErasing(accounts, "everywhere"))) return;
  for (const account of accounts) await applyPurge(account, ageOf(account));
}
