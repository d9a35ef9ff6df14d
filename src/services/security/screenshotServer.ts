/** Tells the server the account's screenshot settings, which it gives to the next phone. */
import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import { dbService } from "@/db";
import { MODES, type SsBlockGlobalSetting } from "@/db/screenshots/policy";
import { conversationsMerged } from "@/transport";
import { ESSBlockMode } from "@/wire/enums";

function listInForce({ mode, excludedNumbers, specificNumbers }: SsBlockGlobalSetting) {
  if (mode === ESSBlockMode.EVERYONE_EXCLUDE) return excludedNumbers;
  return mode === ESSBlockMode.SPECIFIC_CONTACT ? specificNumbers : [];
}

export async function sendScreenshotPolicy(): Promise<void> {
  const account = currentUserNumber();
  const policy = await dbService.getScreenshotSettings(account);
  await apiService.updateSSPolicy({
    ScreenshotPolicy: MODES.indexOf(policy.mode) as 0 | 1 | 2 | 3,
    FriendIds: listInForce(policy).join(","),
  });
  // A connection begins with the server's chats, as they were before it heard of this.
  await conversationsMerged();
  const latest = await dbService.getScreenshotSettings(account);
  await dbService.applyGlobalSsBlockToFriends(latest, account);
}

export async function sendBlockUponList(): Promise<void> {
  const { blockUponNumbers } = await dbService.getScreenshotSettings();
  await apiService.updateBlockUponSS({
    BlockUponScreenshot: blockUponNumbers.length > 0,
    FriendIds: blockUponNumbers.join(","),
  });
}
