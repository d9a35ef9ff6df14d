import { dbService } from "@/db";
import { MODES } from "@/db/screenshots/policy";
import { hasUnsentScreenshotSettings } from "@/messaging/control/locks/unsentSettings";
import { ESSBlockMode } from "@/wire/enums";

/** The server keeps only the mode; the list that goes with it is the one stored here. */
export async function restoreSsBlockSetting(ssPolicy: number, account: string): Promise<void> {
  const mode = MODES[ssPolicy];
  if (!mode || hasUnsentScreenshotSettings(account)) return;
  const stored = await dbService.getScreenshotSettings(account);
  const policy = {
    mode,
    excludedNumbers: mode === ESSBlockMode.EVERYONE_EXCLUDE ? stored.excludedNumbers : [],
    specificNumbers: mode === ESSBlockMode.SPECIFIC_CONTACT ? stored.specificNumbers : [],
  };
  await dbService.saveSsBlockGlobalSetting(policy, account);
  await dbService.applyGlobalSsBlockToFriends(policy, account);
}
