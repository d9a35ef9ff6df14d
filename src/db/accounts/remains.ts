import { deleteLogsOf } from "@/core/debugLog";
import {
  deleteLocalFilesWithoutAddingGarbage,
  deleteWallpaperFromDirectorybyName,
} from "@/core/media/mediaFiles";
import { prefService } from "@/core/prefs";
import { device } from "@/device";
import { FRIEND_KEY, KEY_PAIR } from "../cleanup/keyPlan";
import { findRow, findRows, writeAll } from "../engine/execute";
import { deleteStatement } from "../engine/statements";
import { wipeAllTraces } from "../engine/traces";
import { deleteQuonFromUsers } from "./users";

function belongsTo(account: string, key: string): boolean {
  // Another account's copy of this one as its friend begins with the same number.
  const owner = FRIEND_KEY.exec(key)?.[2] ?? KEY_PAIR.exec(key)?.[1];
  return owner ? owner === account : key.startsWith(`${account}_`) || key.endsWith(`_${account}`);
}

async function deleteOwnFiles(account: string): Promise<void> {
  const picture = (await findRow("user", { userNumber: account }))?.thumbLocalUrl;
  if (picture) await deleteLocalFilesWithoutAddingGarbage(picture);
  for (const { fileName } of await findRows("wallpapers", { isWallpaperFor: account })) {
    if (fileName) await deleteWallpaperFromDirectorybyName(fileName);
  }
  await deleteLogsOf(account);
}

/**
 * What a removed account has here besides its chats and friends: its record, settings, keys, queued
 * events and files. A lockout stays, or removing the account would be a way around it.
 */
export async function deleteRemainsOfRemovedAccount(account: string): Promise<void> {
  if (!account) return;
  await deleteOwnFiles(account);
  await writeAll([
    deleteStatement("settings", { settingFor: account }),
    deleteStatement("wallpapers", { isWallpaperFor: account }),
    deleteStatement("pendingSocketEvents", { eventFor: account }),
    deleteStatement("userDevices", { deviceFor: account }),
    deleteStatement("dailyLimits", { userNumber: account }),
  ]);
  await deleteQuonFromUsers(account);

  const ownKeysIn = (store: object) => Object.keys(store).filter((key) => belongsTo(account, key));
  prefService.removeSettings(ownKeysIn(device.settings.getMultipleSettings([])));
  for (const name of ownKeysIn(device.credentials.getMultipleInternetCredentials())) {
    await device.credentials.deleteInternetCredentialsForServer(name);
  }
  await wipeAllTraces();
}
