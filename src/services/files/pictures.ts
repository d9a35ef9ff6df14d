import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { logFailure, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { pathFinder } from "@/core/media/mediaPaths";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device, type Picture } from "@/device";
import { downloadDirectImage } from "@/messaging/chats/groups";
import { fromBase64 } from "@/wire/bytes";
import { base64fromLocalFilePath, newFileIn, storedForm } from "./mediaFolder";

const THUMBNAIL = { width: 75, height: 75, quality: 80, fit: "contain" } as const;
const SIZE_WHEN_UNKNOWN = { height: 512, width: 512 };

/** Base64, whole or in chunks, bare or as a data URI. */
type EncodedPicture = string | readonly string[];

async function writePicture(path: string, picture: EncodedPicture): Promise<string> {
  const base64 = [picture].flat().join("");
  await device.files.write(path, fromBase64(base64.replace(/^data:image\/[a-z]+;base64,/i, "")));
  return path;
}

const newCacheFile = () => `${device.files.folders.cache}/img_${getUniqueMessageTime()}.png`;

export async function saveBase64ToCache(picture: EncodedPicture): Promise<string> {
  return `file://${await writePicture(newCacheFile(), picture)}`;
}

export async function saveBase64ToSpecificDirectory(picture: EncodedPicture) {
  const content = await writePicture(newFileIn(globalState.directoryUrl, ".jpg"), picture);
  const measured = device.pictures.measure(content);
  const metaData = await tolerate("Measuring a picture", measured, SIZE_WHEN_UNKNOWN);
  return { content, metaData };
}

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

/** A copy that is small enough to send, in the cache folder. */
export function compressImage({ path }: { path: string }): Promise<Picture> {
  return device.pictures.createResizedImage(path, {
    width: globalState.comprassImageWidth,
    height: globalState.comprassImageHeight,
    quality: globalState.compressQuality * 100,
  });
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
