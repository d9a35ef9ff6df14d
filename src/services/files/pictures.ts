import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { pathFinder } from "@/core/media/mediaPaths";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device, type Picture } from "@/device";
import { downloadDirectImage } from "@/messaging/chats/groups";
import { fromBase64 } from "@/wire/bytes";
import { base64fromLocalFilePath, newFileIn, storedForm } from "./mediaFolder";

const THUMBNAIL = { width: 75, height: 75, quality: 80, fit: "contain" } as const;

/** Base64, whole or in chunks, bare or as a data URI. */
export type EncodedPicture = string | readonly string[];

export async function writePicture(path: string, picture: EncodedPicture): Promise<string> {
  const base64 = [picture].flat().join("");
  await device.files.write(path, fromBase64(base64.replace(/^data:image\/[a-z]+;base64,/i, "")));
  return path;
}

export const newCacheFile = () => `${device.files.folders.cache}/img_${getUniqueMessageTime()}.png`;

/** A profile thumbnail in the media folder: `path` as records store it, `data` in Base64. */
export async function create60x60Image(
  picture: EncodedPicture,
): Promise<Picture & { data: string }> {
  const source = await writePicture(newCacheFile(), picture);
  try {
    const small = await device.pictures.createResizedImage(source, THUMBNAIL);
    const target = newFileIn(globalState.directoryUrl, ".jpg");
    await device.files.move(small.path, target);
    return { ...small, path: storedForm(target), data: await base64fromLocalFilePath(target) };
  } finally {
    await device.files.remove(source);
  }
}

/**
 * Keeps a copy of the account's own picture, unless that has been replaced or removed meanwhile. Never
 * rejects: its address serves without one.
 */
export async function downloadUserImage(imageUrl: string): Promise<void> {
  const isSameAccount = watchAccount();
  try {
    const path = pathFinder(await downloadDirectImage(imageUrl));
    const me = corvelService.get();
    const isCurrent = isSameAccount() && me.imageUrl === imageUrl;
    if (!isCurrent) return await device.files.remove(path);
    await corvelService.set({ thumbLocalUrl: storedForm(path) });
    if (me.userNumber) await dbService.updateRememberdAccount({ ...me, userNumber: me.userNumber });
  } catch (error) {
    logFailure("Keeping the profile picture", error);
  }
}
