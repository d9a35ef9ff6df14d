import { apiService } from "@/api";
import type { BackupSettingsRecord } from "@/api/endpoints/backup";
import { ApiError, RefusalError, refusalCode } from "@/api/errors";
import { sendUntilDecided } from "@/api/undecided";
import { currentUserNumber } from "@/core/account";
import { askForNewest, askingNow, OutrunError } from "@/core/async/newestWord";
import { inBackground, logFailure } from "@/core/debugLog";
import { device } from "@/device";
import type { ApiReply } from "@/wire/records/account";
import { backupState } from "../backupState";
import { adoptSettings, backupSettings } from "./adoptSettings";

/** No server keeps this account's keys and settings. */
export const isLocalKeyMode = () => backupState.get().backupKeysUseStub;

export const thisDeviceUdid = () => device.info.uniqueId;
export const thisDevice = () => ({
  DeviceName: device.info.deviceName || device.info.model,
  DeviceUdid: thisDeviceUdid(),
});

let lastError: unknown = null;

/** Why the last request that failed did so. */
export const getLastBackupKeyError = (): unknown => lastError;

export function isRateLimited(error: unknown): boolean {
  if (error instanceof RefusalError) return refusalCode(error.data) === "too_many_requests";
  return error instanceof ApiError && error.status === 429;
}

/**
 * What the backup server answers about `account`; nothing when it refuses or can't be asked. It
 * answers for the signed-in account, so nobody else may be asked about.
 */
export async function askBackupServer<Data>(
  account: string,
  request: () => Promise<ApiReply<Data>>,
): Promise<{ data: Data } | undefined> {
  try {
    if (account !== currentUserNumber()) {
      throw new ApiError("account-changed", "The backup isn't of the signed-in account");
    }
    const reply = await request();
    if (reply.status === "error") throw new RefusalError(reply.data);
    return { data: reply.data };
  } catch (error) {
    lastError = error;
    logFailure("Asking the backup server", error);
    return undefined;
  }
}

/** Takes over the settings as the server has them. Nothing when it can't be asked. */
export function followBackupServer(
  account: string,
): Promise<{ data: BackupSettingsRecord | null } | undefined> {
  return askForNewest(async (asked) => {
    const answer = await askBackupServer(account, () => apiService.ybGetSettings(thisDevice()));
    if (answer?.data) adoptSettings(answer.data, account, asked);
    return answer;
  });
}

/** For requests that may be repeated, and are answered with the settings as they are then. */
export function changeAtServer(
  account: string,
  request: () => Promise<ApiReply<BackupSettingsRecord>>,
): Promise<boolean> {
  return backupSettings.change(account, async () => {
    const asked = askingNow();
    const answer = await askBackupServer(account, () => sendUntilDecided(request));
    if (!answer) return false;
    try {
      adoptSettings(answer.data, account, asked);
    } catch (error) {
      if (!(error instanceof OutrunError)) throw error;
      // Another device's change may have been read meanwhile.
      inBackground("Asking for the backup settings", followBackupServer(account));
    }
    return true;
  });
}
