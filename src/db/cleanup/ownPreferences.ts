import { prefService } from "@/core/prefs";
import { device } from "@/device";
import { normaliseNumber } from "@/wire/numbers";
import { currentAccount } from "../engine/account";
import { holdingsOf } from "./holdings";
import { CHAT_KEY, FRIEND_KEY, GROUP_KEY, type Holdings } from "./keyPlan";

export interface PreferenceReport {
  friendRecordsKept: number;
  friendRecordsRemoved: number;
  /** By kind of key. */
  chatKeysRemoved: Record<string, number>;
  plainKBRemoved: number;
  secureGroupKeysRemoved: number;
}

function findLeftovers(plain: Record<string, string>, { account, keptFriends, chatIds }: Holdings) {
  const counts = { friendRecordsKept: 0, friendRecordsRemoved: 0 };
  const chatKeysRemoved: Record<string, number> = {};
  const keys: string[] = [];
  for (const key of Object.keys(plain).filter((key) => key.endsWith(`_${account}`))) {
    const [, friend] = FRIEND_KEY.exec(key) ?? [];
    const [, kind, chatId = ""] = CHAT_KEY.exec(key) ?? [];
    if (friend && keptFriends.has(friend)) {
      counts.friendRecordsKept += 1;
    } else if (friend) {
      counts.friendRecordsRemoved += 1;
      keys.push(key);
    } else if (kind && !chatIds.has(chatId)) {
      chatKeysRemoved[kind] = (chatKeysRemoved[kind] ?? 0) + 1;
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

  const plain = device.settings.getMultipleSettings([]);
  const secure = Object.keys(device.credentials.getMultipleInternetCredentials());
  const holdings = await holdingsOf(account);
  const { keys, ...counts } = findLeftovers(plain, holdings);
  const groupKeys = secure.filter((key) => {
    const [, owner, chatId = ""] = GROUP_KEY.exec(key) ?? [];
    return owner === account && !holdings.chatIds.has(chatId);
  });

  if (!dryRun) {
    prefService.removeSettings(keys);
    for (const key of groupKeys) await device.credentials.deleteInternetCredentialsForServer(key);
  }
  const size = keys.reduce((sum, key) => sum + key.length + (plain[key]?.length ?? 0), 0);
  return {
    ...counts,
    plainKBRemoved: Number((size / 1024).toFixed(1)),
    secureGroupKeysRemoved: groupKeys.length,
  };
}
