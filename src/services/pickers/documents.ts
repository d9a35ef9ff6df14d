import { MEGABYTE } from "@/core/helpers/files";
import { device } from "@/device";
import { chooseFiles, processing, refuse } from "./choose";

export const allowedDocumentExtensions: readonly string[] = [
  ...["pdf", "doc", "docx", "ppt", "pptx", "txt", "xls", "xlsx", "csv", "zip"],
  ...["mp3", "m4a", "wav", "aac", "flac", "ogg", "opus", "aiff", "caf", "amr", "wma"],
];

export const maxDocumentSizeMB = (extension: string) => (extension === "txt" ? 5 : 50);

export interface PickedDocument {
  /** Of a copy in the cache folder, which the caller moves or removes. */
  url: string;
  /** The document's own, which is no part of the copy's path. */
  fileName: string;
}

export async function openDocumentDirectory(): Promise<PickedDocument | undefined> {
  const [file] = await chooseFiles({ accept: allowedDocumentExtensions.map((end) => `.${end}`) });
  if (!file) return undefined;
  const extension = file.name.slice(file.name.lastIndexOf(".") + 1).toLowerCase();
  if (!allowedDocumentExtensions.includes(extension)) return refuse("FILE_TYPE_NOT_SUPPORTED");
  const limit = maxDocumentSizeMB(extension);
  if (file.size > limit * MEGABYTE) return refuse("FILE_SHOULD_BE_LESS_SIZE", limit);
  if (file.size === 0) return refuse("FILE_IS_EMPTY");

  return processing("document", async () => {
    const path = `${device.files.folders.cache}/${crypto.randomUUID()}.${extension}`;
    await device.files.write(path, file);
    return { url: `file://${path}`, fileName: file.name };
  });
}
