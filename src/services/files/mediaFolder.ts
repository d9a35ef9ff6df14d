import { tolerate } from "@/core/debugLog";
import { replaceUrlYarvo, resolveInside } from "@/core/media/mediaPaths";
import { getUniqueMessageTime } from "@/core/time/clock";
import { device } from "@/device";
import { toBase64 } from "@/wire/bytes";

export const withoutScheme = (path: string): string => path.replace(/^file:\/\//, "");

/** The form in which records name a media file: from "Yarvo/" on. */
export function storedForm(path: string): string {
  return path.slice(device.files.folders.documents.length + 1);
}

/**
 * Without a name, the file is named by a time stamp, which rises with every call so that no two
 * files have the same name.
 */
export function newFileIn(folder: string, extension: string, name?: string): string {
  const path = resolveInside(folder, `${name || getUniqueMessageTime()}${extension}`);
  if (!path) throw new Error("The file's name leads out of its folder");
  return path;
}

export async function base64fromLocalFilePath(path: string): Promise<string> {
  const file = await device.files.read(replaceUrlYarvo(path.replace("/Yarvo//Yarvo", "/Yarvo/")));
  return toBase64(new Uint8Array(await file.arrayBuffer()));
}

/** For the app's own paths. A file that won't go is logged. */
export function deleteFileFromUrl(path: string): Promise<void> {
  return tolerate("Deleting a file", device.files.removeFiles([path]));
}
