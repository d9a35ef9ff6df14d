/** What messaging offers the media engine. */

import { apiService } from "@/api";
import type { UploadProgress } from "@/api/endpoints/media";
import { getUniqueMessageTime } from "@/core/clock";
import { logFailure } from "@/core/debugLog";
import { uuidv4 } from "@/core/helpers/random";
import { deleteMessageFiles } from "@/core/media/mediaFiles";
import { pathFinder } from "@/core/media/mediaPaths";
import { startBackgroundTask, stopBackgroundTask } from "@/core/media/transfers";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { device } from "@/device";
import { cryptoService, socketService, storeMediaSession } from "@/transport";
import { fromBase64 } from "@/wire/bytes";
import { EScoketEvents } from "@/wire/enums";
import { isRecord } from "@/wire/json";
import { isVersionAtLeast } from "@/wire/version";
import type { Uploader } from "../engines";
import { mediaEngine } from "../engines";

const SESSION_DEADLINE_MS = 10_000;
const BYTE_UPLOADS_SINCE = "4.2.7";

/** A copy of the message with its content encrypted. */
export async function encryptMessage<Message extends { content: string }>(
  message: Message,
  secretKey: string,
): Promise<Message> {
  const content = await cryptoService.encryptMessage({ message: message.content, secretKey });
  return { ...message, content };
}

/** Uploads a text (Base64 unless `isUtf8`) as a file, and resolves its address. */
export async function WriteFile(
  text: string,
  onProgress?: (progress: UploadProgress) => void,
  isUtf8 = false,
): Promise<string> {
  const path = pathFinder(`${getUniqueMessageTime()}.txt`);
  startBackgroundTask();
  try {
    await device.files.write(path, isUtf8 ? text : fromBase64(text));
    return (await apiService.uploadMedia(path, uuidv4(), onProgress)).data;
  } finally {
    stopBackgroundTask();
    await device.files.remove(path);
  }
}

/** Finishes the wipes that a stopped app left half done. */
export async function getPendingMediaUpdatesAndProcessThem(): Promise<void> {
  await deleteMessageFiles(await dbService.getPendingMediaUpdates());
}

/** Renews the credentials for the file store if the server thinks it time. Never rejects. */
export async function validateMediaSessionExpiry(): Promise<void> {
  try {
    const session = await socketService.askServer(
      EScoketEvents.CHECK_SESSION_TOKEN_EXPIRY,
      { expiry: prefs.bucketExpiry.get() || null },
      { deadlineMs: SESSION_DEADLINE_MS },
    );
    await storeMediaSession(session);
  } catch (error) {
    logFailure("Checking the media session", error);
  }
}

export async function getMediaUploadTransferService(friendNumber: string): Promise<Uploader> {
  const media = await mediaEngine.load();
  const friend = dbService.getFriendInPreferences(friendNumber);
  const isOldApp = friend && !isVersionAtLeast(friend.appVersion, BYTE_UPLOADS_SINCE);
  return isOldApp ? media.encryptAndUpload : media.encryptAndUploadBytes;
}

export async function isUploadNetworkUsable(): Promise<boolean> {
  return device.network.isConnected() && (await mediaEngine.load()).canReachUploadServer();
}

export function isDecryptFileError(result: unknown): boolean {
  return !result || (isRecord(result) && result.status === "error");
}
