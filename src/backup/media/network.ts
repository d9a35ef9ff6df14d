/** Media wait for a line that costs nothing. */
import { inBackground } from "@/core/debugLog";
import { device } from "@/device";
import { backupAccount } from "../account";
import { isMediaRestorePending } from "../restore/state";
import {
  getBackupMediaNetwork,
  isBackupEnabled,
  isBackupMediaIncluded,
  isLineFree,
} from "../settings";
import { resumeMediaUploadWatch } from "./reports";
import { startMediaRestore } from "./restore";

const lineNow = () => ({ connected: device.network.state().connected, isFree: isLineFree() });

let last: ReturnType<typeof lineNow> | undefined;

function onChange(): void {
  const before = last;
  const now = lineNow();
  last = now;
  const account = backupAccount();
  if (!account) return;
  const hasBecomeFree = now.isFree && !before?.isFree;
  const hasReturned = now.connected && !before?.connected;
  if ((hasBecomeFree || hasReturned) && isMediaRestorePending(account)) {
    inBackground("Restoring media again", startMediaRestore(account));
  }
  const mayGoOn = getBackupMediaNetwork(account) === "wifi" ? hasBecomeFree : hasReturned;
  if (mayGoOn && isBackupEnabled(account) && isBackupMediaIncluded(account)) {
    inBackground("Uploading media again", resumeMediaUploadWatch());
  }
}

/** Listens once, however often it is called. */
export function watchNetworkForMedia(): void {
  if (last) return;
  last = lineNow();
  device.network.onStateChange(onChange);
}
