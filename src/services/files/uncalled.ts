/** Nothing in the app calls these. They are part of what this room offers. */

import { logFailure, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { pathFinder, resolveMediaPath } from "@/core/media/mediaPaths";
import { device, type FileEntry, type Picture } from "@/device";
import { fromBase64 } from "@/wire/bytes";
import { removeFrom } from "./cleanUp";
import { base64fromLocalFilePath, newFileIn, storedForm, withoutScheme } from "./mediaFolder";
import { type EncodedPicture, newCacheFile, writePicture } from "./pictures";
import { saveFileToVemmo } from "./saving";

const KEPT_FOLDERS = new Set(["Yarvo", "YarvoTemp", "stickers", "wallpapers"]);

export function deleteDocumentDirectoryFoldresAndFiles(): Promise<void> {
  const goes = ({ isDirectory, name }: FileEntry) => !(isDirectory && KEPT_FOLDERS.has(name));
  return removeFrom(device.files.folders.documents, goes);
}

export function deleteCacheDirectoryFoldresAndFiles(): Promise<void> {
  return removeFrom(device.files.folders.cache, ({ isDirectory }) => !isDirectory);
}

/** The picture picker's working folder. */
export function deleteTempDirectoryFoldres(): Promise<void> {
  return removeFrom(device.files.folders.cache, ({ name }) => name === "pictures");
}

function foldersAbove(path: string): string[] {
  const segments = path.split("/");
  return segments.map((_, depth) => segments.slice(0, depth).join("/"));
}

/**
 * Empties the media folder but for the listed files, then cleans documents and cache. Files that
 * are kept aren't moved, so a crash in between loses none.
 */
export async function moveNotToBeDeletedData(keptFiles: readonly string[]): Promise<void> {
  const files = keptFiles.flatMap((path) => resolveMediaPath(path) ?? []);
  const folders = new Set([globalState.directoryUrl, ...files.flatMap(foldersAbove)]);
  const kept = new Set([...files, ...folders]);
  for (const folder of folders) {
    const isMedia = `${folder}/`.startsWith(`${globalState.directoryUrl}/`);
    if (isMedia) await removeFrom(folder, ({ path }) => !kept.has(path));
  }
  await deleteDocumentDirectoryFoldresAndFiles();
  await deleteCacheDirectoryFoldresAndFiles();
}

/** Resolves the copy's path from "Yarvo/" on. */
export async function moveVideoToConatiner(path: string): Promise<string> {
  const target = newFileIn(globalState.directoryUrl, ".mp4");
  await device.files.copy(path, target);
  return storedForm(target);
}

/** Resolves the file's URL. A file of that name is replaced. */
export async function moveToConatiner(base64: string, extension = "mp4", name?: string) {
  if (!base64) throw new Error("There is nothing to write");
  const target = newFileIn(globalState.directoryUrl, `.${extension}`, name);
  await device.files.write(target, fromBase64(base64));
  return `file://${target}`;
}

export async function moveOtherVideoToConatiner(base64: string, extension?: string) {
  return withoutScheme(await moveToConatiner(base64, extension));
}

/** Despite its name: the path of a small JPEG copy, or the empty text when there can be none. */
export async function imageUrlToBase64(path: string, size = 120): Promise<string> {
  const options = { width: size, height: size, quality: 80 };
  const resizing = device.pictures.createResizedImage(path, options);
  const small = await tolerate("Making a small copy", resizing);
  if (!small) return "";
  const target = newFileIn(globalState.directoryUrl, ".jpg");
  await device.files.move(small.path, target);
  return target;
}

export async function getBase64WithLocalMediaMsg(path: string) {
  const fullPath = pathFinder(path);
  return { fullPath, base64: await base64fromLocalFilePath(fullPath) };
}

/** Resolves with the copy's path or, when there could be no copy, with the source's. */
export async function moveFilesToSpecificDirectory(
  path: string,
  fileName?: string,
  extension = ".jpg",
): Promise<string> {
  try {
    const target = newFileIn(globalState.directoryUrl, extension, fileName);
    await device.files.copy(path, target);
    return target;
  } catch (error) {
    logFailure("Copying into the media folder", error);
    return withoutScheme(path);
  }
}

export async function moveFilesToWallpaperDirectory(
  path: string,
  fileName?: string,
  extension = ".jpg",
): Promise<string> {
  const target = newFileIn(globalState.wallpaperDirectory, extension, fileName);
  await device.files.copy(path, target);
  return target;
}

export async function moveAudioFileToSpecificDirectory(path: string, fileName?: string) {
  const content = newFileIn(globalState.directoryUrl, ".mp3", fileName);
  const base64Audio = await base64fromLocalFilePath(path);
  await device.files.move(path, content);
  return { content, base64Audio };
}

const SIZE_WHEN_UNKNOWN = { height: 512, width: 512 };

export async function saveBase64ToCache(picture: EncodedPicture): Promise<string> {
  return `file://${await writePicture(newCacheFile(), picture)}`;
}

export async function saveBase64ToSpecificDirectory(picture: EncodedPicture) {
  const content = await writePicture(newFileIn(globalState.directoryUrl, ".jpg"), picture);
  const measured = device.pictures.measure(content);
  const metaData = await tolerate("Measuring a picture", measured, SIZE_WHEN_UNKNOWN);
  return { content, metaData };
}

/** A copy that is small enough to send, in the cache folder. */
export function compressImage({ path }: { path: string }): Promise<Picture> {
  return device.pictures.createResizedImage(path, {
    width: globalState.comprassImageWidth,
    height: globalState.comprassImageHeight,
    quality: globalState.compressQuality * 100,
  });
}

export async function saveMediaToVemmo(): Promise<void> {
  await saveFileToVemmo();
}
