import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { logFailure } from "@/core/debugLog";
import { prefService } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import { EChatIdInitial } from "@/wire/chatId";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";

interface CredentialEntry {
  key: string;
  value: string;
}

/** Other secrets start with the account's number too: a group's entry also names its group inside. */
function isGroupEntry({ key, value }: CredentialEntry, account: string): boolean {
  const groupId = textFrom(recordFrom(value).chatId);
  const isGroup = groupId !== "" && !groupId.includes(EChatIdInitial.singleChatPrefix);
  return isGroup && key === `${account}_${groupId}`;
}

async function copyKeys({ value }: CredentialEntry): Promise<void> {
  const { chatId, privateKey, publicKey, sharedKey } = recordFrom(value);
  try {
    await dbService.updateGroupKeys(textFrom(chatId), {
      privateKey: textFrom(privateKey),
      publicKey: textFrom(publicKey),
      sharedKey: textFrom(sharedKey),
    });
  } catch (error) {
    logFailure("Copying a group's keys", error);
  }
}

/** Copies the account's group keys from the credential store, their former home, to the database. */
export async function fetchAllGroupChatPrefrences(): Promise<CredentialEntry[]> {
  const account = requireCurrentUser();
  const isSameAccount = watchAccount();
  const entries = Object.entries(device.credentials.getMultipleInternetCredentials())
    .map(([key, value]) => ({ key, value }))
    .filter((entry) => isGroupEntry(entry, account));
  for (const entry of entries) {
    if (!isSameAccount()) return [];
    await copyKeys(entry);
  }
  prefService.setSetting(`${account}_isGroupKeysShifted`, "true");
  return entries;
}
