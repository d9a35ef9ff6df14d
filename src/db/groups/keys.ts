import { getAccurateTime } from "@/core/time/clock";
import { patchCachedConversation } from "../conversations/cache";
import { currentAccount, requireAccount } from "../engine/account";
import { deleteRows, insertRow, readRows, updateRows } from "../engine/execute";
import { groupByChat } from "../messages/groupByChat";
import type { Row } from "../schema/catalogue";

const KEYS_FOR_A_LINKED_DEVICE = 20;

export type GroupKeyRow = Row<"groupKeys">;

export interface GroupKeys {
  privateKey: string;
  publicKey: string;
  sharedKey: string;
}

/** Every key that a group has had is kept, so that older messages can still be opened. */
export async function addGroupKeyToDb(
  groupId: string,
  { privateKey, publicKey, sharedKey, created }: GroupKeys & { created?: string },
  account = requireAccount(),
): Promise<void> {
  const now = String(getAccurateTime());
  await insertRow("groupKeys", {
    groupId,
    chatId: groupId,
    privateKey,
    publicKey,
    secretKey: sharedKey,
    created: created || now,
    dateAdded: now,
    isKeyFor: account,
  });
}

/** Newest first, which is the order to try them in. */
export function getKeysByGroupId(
  groupId: string,
  account = currentAccount(),
): Promise<
  (Pick<GroupKeyRow, "keyId" | "groupId" | "chatId" | "created"> & { sharedKey: string })[]
> {
  return readRows(
    `SELECT keyId, groupId, chatId, secretKey AS sharedKey, created
     FROM groupKeys WHERE isKeyFor = ? AND groupId = ? ORDER BY keyId DESC`,
    [account, groupId],
  );
}

/** By chat id, oldest first. */
export async function getLast20KeysPerConversation(): Promise<Record<string, GroupKeyRow[]>> {
  const keys = await readRows<GroupKeyRow>(
    `SELECT * FROM groupKeys WHERE keyId IN (
       SELECT keyId FROM (
         SELECT keyId, row_number() OVER (PARTITION BY chatId ORDER BY created DESC, keyId DESC) AS age
         FROM groupKeys WHERE isKeyFor = ?)
       WHERE age <= ?)
     ORDER BY created, keyId`,
    [currentAccount(), KEYS_FOR_A_LINKED_DEVICE],
  );
  return groupByChat(keys, ({ chatId }) => chatId);
}

/** Stores a group's current keys with its conversation. An empty one leaves the stored key alone. */
export async function updateGroupKeys(
  chatId: string,
  { privateKey, publicKey, sharedKey }: GroupKeys,
  account = requireAccount(),
): Promise<void> {
  const given = Object.entries({ privateKey, publicKey, sharedKey }).filter(
    ([, key]) => key !== "",
  );
  if (given.length === 0) return;
  const keys = Object.fromEntries(given);
  await updateRows("conversations", keys, { isChatFor: account, chatId });
  patchCachedConversation(chatId, keys, account);
}

/** Removes a group's earlier keys and its present one. */
export async function removeGroupKeys(groupId: string, account = currentAccount()): Promise<void> {
  const none = { privateKey: "", publicKey: "", sharedKey: "" };
  await Promise.all([
    deleteRows("groupKeys", { isKeyFor: account, groupId }),
    updateRows("conversations", none, { isChatFor: account, chatId: groupId }),
  ]);
  patchCachedConversation(groupId, none, account);
}
