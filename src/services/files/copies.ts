/** Copies into the media folder, named by the time. Each rejects when it can't be made. */
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { device } from "@/device";
import { fromBase64 } from "@/wire/bytes";
import { newFileIn, storedForm, withoutScheme } from "./mediaFolder";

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
