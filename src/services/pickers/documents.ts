import { MEGABYTE } from "@/core/helpers/files";
import { chooseFiles, refuse } from "./choose";

export const allowedDocumentExtensions: readonly string[] = [
  ...["pdf", "doc", "docx", "ppt", "pptx", "txt", "xls", "xlsx", "csv", "zip"],
  ...["mp3", "m4a", "wav", "aac", "flac", "ogg", "opus", "aiff", "caf", "amr", "wma"],
];

export const maxDocumentSizeMB = (extension: string) => (extension === "txt" ? 5 : 50);

export interface PickedDocument {
  /** No file is written until the document is sent: leaving the app empties the cache. */
  file: Blob;
  fileName: string;
  /** One of the allowed endings, with its dot. */
  fileType: string;
}

/** For a file from anywhere. Tells the person why one can't be sent. */
export function readDocument(file: File): PickedDocument | undefined {
  const extension = file.name.slice(file.name.lastIndexOf(".") + 1).toLowerCase();
  if (!allowedDocumentExtensions.includes(extension)) return refuse("FILE_TYPE_NOT_SUPPORTED");
  const limit = maxDocumentSizeMB(extension);
  if (file.size > limit * MEGABYTE) return refuse("FILE_SHOULD_BE_LESS_SIZE", limit);
  if (file.size === 0) return refuse("FILE_IS_EMPTY");
  return { file, fileName: file.name, fileType: `.${extension}` };
}

export async function openDocumentDirectory(): Promise<PickedDocument | undefined> {
  const [file] = await chooseFiles({ accept: allowedDocumentExtensions.map((end) => `.${end}`) });
  return file && readDocument(file);
}
