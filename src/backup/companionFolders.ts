/** Where the companion app finds an account's backup, and hands one back. */
import { tolerate } from "@/core/debugLog";
import { device } from "@/device";
import { getBackupDir } from "./names";

export const MIRROR_INDEX = "files.json";

/** Each account's mirror lies in this folder under the account's number. */
export const vemmoExportRoot = () => `${getBackupDir()}/vemmo`;

/** `undefined` without an account. */
export const vemmoExportDir = (account: string): string | undefined =>
  account ? `${vemmoExportRoot()}/${account}` : undefined;

/** What the companion app has sent. It stays until the media have been taken out of it. */
export const vemmoIncomingDir = (account: string) => `${getBackupDir()}/vemmo_incoming_${account}`;

export async function discardVemmoExport(account: string): Promise<boolean> {
  const folder = vemmoExportDir(account);
  if (!folder) return false;
  await tolerate("Removing a mirror", device.files.remove(folder));
  return true;
}
