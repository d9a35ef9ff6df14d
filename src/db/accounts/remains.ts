import { deleteLogsOf } from "@/core/debugLog";
import {
  deleteLocalFilesWithoutAddingGarbage,
  deleteWallpaperFromDirectorybyName,
} from "@/core/media/mediaFiles";
import { removeAllOfAccount } from "@/core/prefs/owners";
import { findRow, findRows, writeAll } from "../engine/execute";
import { deleteStatement } from "../engine/statements";
import { wipeAllTraces } from "../engine/traces";
import { deleteQuonFromUsers } from "./users";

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
    // Erasing its chats may have left word of a reverse PIN.
    deleteStatement("erasures", { erasedFor: account }),
  ]);
  await deleteQuonFromUsers(account);
  await removeAllOfAccount(account);
  await wipeAllTraces();
}
