/** The maps are merged by the engine, so that neither a cold cache nor a second call loses a lock. */
import { tolerate } from "@/core/debugLog";
import { type ChatLockMaps, memberFlagsFrom } from "@/wire/records/conversation";
import { currentAccount } from "../engine/account";
import { type ChatLocks, conversationMemory } from "./cache";
import { type ChatColumn, runChatUpdate } from "./change";

const LOCK_COLUMNS = ["enableChatLock", "chatLockedFor", "blockUponSsFor"] as const;
const THE_CHAT = "isChatFor = ? AND chatId = ?";

function storedMap(column: ChatColumn): string {
  return `iif(json_valid(${column}), ${column}, '{}')`;
}

/** An assignment that lays the JSON map `entries` over the stored one, key by key. */
export function overlay(column: ChatColumn, entries = "?"): string {
  return `${column} = json_patch(${storedMap(column)}, ${entries})`;
}

async function mergeLocks(chatId: string, locks: ChatLocks, account: string): Promise<void> {
  const { pendingChatLockEntries } = conversationMemory(account);
  const assignments = LOCK_COLUMNS.map((column) => overlay(column)).join(", ");
  const statement = {
    sql: `UPDATE conversations SET ${assignments} WHERE ${THE_CHAT}`,
    params: [...LOCK_COLUMNS.map((column) => JSON.stringify(locks[column])), account, chatId],
  };
  if (await runChatUpdate(account, statement, LOCK_COLUMNS)) return;

  const earlier = pendingChatLockEntries.get(chatId);
  pendingChatLockEntries.set(chatId, {
    enableChatLock: { ...earlier?.enableChatLock, ...locks.enableChatLock },
    chatLockedFor: { ...earlier?.chatLockedFor, ...locks.chatLockedFor },
    blockUponSsFor: { ...earlier?.blockUponSsFor, ...locks.blockUponSsFor },
  });
}

/**
 * The given entries replace the stored ones, and all others stay. For a chat that isn't stored yet
 * they are kept until it is.
 */
export function updateConversationChatLockOnSS(
  chatId: string,
  maps: ChatLockMaps,
  account = currentAccount(),
): Promise<void> {
  const locks = {
    enableChatLock: memberFlagsFrom(maps.enableChatLockObj),
    chatLockedFor: memberFlagsFrom(maps.chatLockedForObj),
    blockUponSsFor: memberFlagsFrom(maps.blockUponSsForObj),
  };
  return mergeLocks(chatId, locks, account);
}

/** Writes the locks that were waiting for a chat that has just been stored. */
export async function applyPendingChatLocks(chatId: string, account: string): Promise<void> {
  const { pendingChatLockEntries } = conversationMemory(account);
  const locks = pendingChatLockEntries.get(chatId);
  if (!locks) return;
  pendingChatLockEntries.delete(chatId);
  await mergeLocks(chatId, locks, account);
}

/** Counts one more unlock request by `member` and gives the count; nothing when that failed. */
export function incrementSsUnblockRequestFor(
  chatId: string,
  member: string,
  account = currentAccount(),
): Promise<number | undefined> {
  const column = "ssUnblockRequestFor";
  const count = `(SELECT value FROM json_each(${storedMap(column)}) WHERE key = ?)`;
  const raised = overlay(column, `json_object(?, coalesce(${count}, 0) + 1)`);
  const sql = `UPDATE conversations SET ${raised} WHERE ${THE_CHAT}`;
  const written = runChatUpdate(account, { sql, params: [member, member, account, chatId] }, [
    column,
  ]);
  const counted = written.then((chat) => chat?.ssUnblockRequestFor[member] ?? 1);
  return tolerate("Counting a request", counted);
}

export async function resetSsUnblockRequestFor(
  chatId: string,
  member: string,
  account = currentAccount(),
): Promise<void> {
  const column = "ssUnblockRequestFor";
  const sql = `UPDATE conversations SET ${overlay(column, "json_object(?, 0)")} WHERE ${THE_CHAT}
    AND EXISTS (SELECT 1 FROM json_each(${storedMap(column)}) WHERE key = ? AND value != 0)`;
  const params = [member, account, chatId, member];
  await tolerate("Forgetting the requests", runChatUpdate(account, { sql, params }, [column]));
}
