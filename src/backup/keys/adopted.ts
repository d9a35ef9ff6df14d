/*
 * Sends a request through askBackupServer and hands the settings it answers with to the account's
 * prefs and to corvelService. When no answer comes, nothing is written and the caller gets false.
 */
import type { BackupSettingsRecord } from "@/api/endpoints/backup";
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import type { ApiReply } from "@/wire/records/account";
import { applyServerSettingsToPrefs } from "../login/adoptSettings";
import { askBackupServer } from "./requests";

export function adoptSettings(settings: BackupSettingsRecord, account: string): void {
  applyServerSettingsToPrefs(settings, account);
  // The prefs are written for the named account, but corvelService holds the signed-in one's data.
  if (currentUserNumber() !== account) return;
  // For example, isEnabled is stored as yb_isEnabled.
  const fields = Object.entries(settings).map(([name, value]) => [`yb_${name}`, value]);
  inBackground("Storing the backup's settings", corvelService.set(Object.fromEntries(fields)));
}

/** For requests that are answered with the settings as they are then. */
export async function changeAtServer(
  account: string,
  request: () => Promise<ApiReply<BackupSettingsRecord>>,
): Promise<boolean> {
  const answer = await askBackupServer(account, request);
  if (answer) adoptSettings(answer.data, account);
  return answer !== undefined;
}
