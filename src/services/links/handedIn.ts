/** Files and texts from other apps, dropped on this one or shared with it. */
import { globalState } from "@/core/globalState";
import { MEGABYTE } from "@/core/helpers/files";
import { device, type HandedIn, type SharedFile } from "@/device";
import { refuse } from "../pickers/choose";
import { readDocument } from "../pickers/documents";
import { fitsOneSending } from "../pickers/photos";
import { largestVideoMB } from "../pickers/videos";

export interface SharedText {
  type: "text";
  value: string;
}

export type SharedItem = SharedText | SharedFile;

const LARGEST_PICTURE_MB = 50;

function kindOf({ type }: File): SharedFile["fileType"] {
  if (type.startsWith("image/")) return "image";
  return type.startsWith("video/") ? "video" : "document";
}

function admit(file: File): SharedItem | undefined {
  const fileType = kindOf(file);
  if (fileType === "document" && !readDocument(file)) return undefined;
  const limit = fileType === "video" ? largestVideoMB() : LARGEST_PICTURE_MB;
  if (file.size > limit * MEGABYTE) return refuse("FILE_SHOULD_BE_LESS_SIZE", limit);
  return { filePath: file, fileName: file.name, fileType };
}

/** The files and text that can be sent. The person is told of the rest. */
export function itemsOf({ files, text }: HandedIn): SharedItem[] {
  if (!fitsOneSending(files.filter((file) => kindOf(file) === "image"))) return [];
  const items = files.flatMap((file) => admit(file) ?? []);
  return text.trim() ? [...items, { type: "text", value: text }] : items;
}

/** A share belongs to the account that is signed in when it arrives. */
export function receiveHandedIn(): Promise<HandedIn | undefined> {
  return device.links.onReceivingIntent(globalState.currentUser ?? "");
}
