import { type Claim, type PrefName, storedPrefs, storedSecrets } from "@/core/prefs/owners";
import { normaliseNumber } from "@/wire/numbers";
import { currentAccount } from "../engine/account";
import { holdingsOf } from "./holdings";
import type { Holdings } from "./keyPlan";

export interface PreferenceReport {
  friendRecordsKept: number;
  friendRecordsRemoved: number;
  /** By kind of key. */
  chatKeysRemoved: Record<string, number>;
  plainKBRemoved: number;
  secureGroupKeysRemoved: number;
}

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
  const [plainClaims, secureClaims] = [storedPrefs.claims(), storedSecrets.claims()];
  const holdings = await holdingsOf(account);
  const { keys, ...counts } = findLeftovers(plainClaims, holdings);
  const groupKeys = secureClaims
    .filter((claim) => claim.account === account && claim.chat && !holdings.chatIds.has(claim.chat))
    .map(({ key }) => key);

  if (!dryRun) {
    storedPrefs.remove(keys);
    await storedSecrets.remove(groupKeys);
  }
  const size = keys.reduce((sum, key) => sum + key.length + (plain[key]?.length ?? 0), 0);
  return {
    ...counts,
    plainKBRemoved: Number((size / 1024).toFixed(1)),
    secureGroupKeysRemoved: groupKeys.length,
  };
}
