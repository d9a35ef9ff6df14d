/** Media wait for a line that costs nothing. */
import { inBackground } from "@/core/debugLog";
import { device } from "@/device";
import { backupAccount } from "../account";
import {
  getBackupMediaNetwork,
  isBackupEnabled,
  isBackupMediaIncluded,
  isLineFree,
  mediaNetworkChanges,
} from "../settings";
import { isMediaRestorePending } from "../state/restore";
import { resumeMediaUploadWatch } from "./reports";
import { startMediaRestore } from "./restore";

const lineNow = () => ({ connected: device.network.state().connected, isFree: isLineFree() });

/**
 * The line as last seen, which the next change is compared with. Once set, it also marks that
 * listening has begun.
 */
let last: ReturnType<typeof lineNow> | undefined;

function restoreAgain(account: string): void {
  if (!isMediaRestorePending(account)) return;
  inBackground("Restoring media again", startMediaRestore(account));
}

function uploadAgain(account: string): void {
  if (!isBackupEnabled(account) || !isBackupMediaIncluded(account)) return;
  inBackground("Uploading media again", resumeMediaUploadWatch());
}

/**
 * Acts on transitions only, so a repeated event with the same state starts nothing. A connected
 * line that turns free restarts a pending restore, but restarts the upload only under "wifi";
 * otherwise the upload needs a reconnect. `last` moves on even without an account.
 */
function onLineChange(): void {
  const before = last;
  const now = lineNow();
  last = now;
  const account = backupAccount();
  if (!account) return;
  const hasBecomeFree = now.isFree && !before?.isFree;
  const hasReturned = now.connected && !before?.connected;
  if (hasBecomeFree || hasReturned) restoreAgain(account);
  const mayGoOn = getBackupMediaNetwork(account) === "wifi" ? hasBecomeFree : hasReturned;
  if (mayGoOn) uploadAgain(account);
}

/**
 * A changed rule brings no line event of its own, so waiting work is started from here, judged by
 * the connection last seen.
 */
function onRuleChange(): void {
  const account = backupAccount();
  if (!account || !last?.connected || getBackupMediaNetwork(account) === "wifi") return;
  restoreAgain(account);
  uploadAgain(account);
}

/** Listens once, however often it is called. */
export function watchNetworkForMedia(): void {
  if (last) return;
  // Taken before listening, so a line that is already up doesn't count as returned.
  last = lineNow();
  device.network.onStateChange(onLineChange);
  mediaNetworkChanges.add(onRuleChange);
}
