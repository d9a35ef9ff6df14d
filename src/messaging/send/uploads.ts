/** Small operations around files and their encryption. */

import { apiService } from "@/api";
import type { UploadProgress } from "@/api/endpoints/media";
import { uuidv4 } from "@/core/helpers/random";
import { pathFinder } from "@/core/media/mediaPaths";
import { startBackgroundTask, stopBackgroundTask } from "@/core/media/transfers";
import { getUniqueMessageTime } from "@/core/time/clock";
import { device } from "@/device";
import { cryptoService } from "@/transport";
import { fromBase64 } from "@/wire/bytes";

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
