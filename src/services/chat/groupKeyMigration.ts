/*
 * Copies group keys from the credential store to the database. It reads all entries, keeps those
 * that belong to a group of the current account, and writes them one after another. The entries
 * are only read here, not removed, and a flag for the account is set once the loop is through.
 */
import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { storedSecrets } from "@/core/prefs/owners";
import { dbService } from "@/db";
import { isOneToOne } from "@/wire/chatId";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";

interface CredentialEntry {
  key: string;
  value: string;
}

/** A group's entry also names its group inside. */
function isGroupEntry({ key, value }: CredentialEntry, account: string): boolean {
  // Name and value must agree: an entry whose name claims the chat g1 passes only if its value
  // also holds the chatId g1.
  const claim = storedSecrets.claimOn(key);
  if (claim?.name !== "groupKeys" || claim.account !== account) return false;
  const groupId = textFrom(recordFrom(value).chatId);
  return groupId === claim.chat && !isOneToOne(groupId);
}

async function copyKeys({ value }: CredentialEntry): Promise<void> {
  const { chatId, privateKey, publicKey, sharedKey } = recordFrom(value);
  const copied = dbService.updateGroupKeys(textFrom(chatId), {
    privateKey: textFrom(privateKey),
    publicKey: textFrom(publicKey),
    sharedKey: textFrom(sharedKey),
  });
  await tolerate("Copying a group's keys", copied);
}

/** Copies the account's group keys from the credential store, their former home, to the database. */
export async function fetchAllGroupChatPrefrences(): Promise<CredentialEntry[]> {
  const account = requireCurrentUser();
  const isSameAccount = watchAccount();
  const entries = Object.entries(storedSecrets.readAll())
    .map(([key, value]) => ({ key, value }))
    .filter((entry) => isGroupEntry(entry, account));
  for (const entry of entries) {
    // Checked before each copy, since the account can change during the one before. The run then
    // ends with an empty result and the flag stays unset.
    if (!isSameAccount()) return [];
    await copyKeys(entry);
  }
  prefs.isGroupKeysShifted.of(account).set(true);
  return entries;
}
