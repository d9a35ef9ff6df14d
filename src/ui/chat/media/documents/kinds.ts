/** What the viewer makes of a file, by its ending and its size. */
import type { IconName } from "@/ui/kit/icons/Icon";
import { LARGEST_BYTES } from "./textPreview";

export interface FileKind {
  body: "pdf" | "text" | "audio" | "none";
  icon: IconName;
  color: string;
}

const WORD: FileKind = { body: "none", icon: "file-word", color: "#2E86DE" };
const SHEET: FileKind = { body: "none", icon: "file-excel", color: "#27AE60" };
const SLIDES: FileKind = { body: "none", icon: "file-powerpoint", color: "#E67E22" };
const OTHER: FileKind = { body: "none", icon: "Document-01", color: "var(--text-secondary)" };

export const AUDIO: FileKind = { body: "audio", icon: "headphones", color: "#9B59B6" };

const FILETYPES = new Map<string, FileKind>([
  [".pdf", { body: "pdf", icon: "file-pdf-box", color: "#E74C3C" }],
  [".doc", WORD],
  [".docx", WORD],
  [".xls", SHEET],
  [".xlsx", SHEET],
  [".ppt", SLIDES],
  [".pptx", SLIDES],
  [".txt", { body: "text", icon: "Document-01", color: "#95A5A6" }],
  [".csv", { body: "text", icon: "file-delimited", color: "#16A085" }],
  [".zip", { body: "none", icon: "folder-zip", color: "#F39C12" }],
  [".mp3", AUDIO],
  [".m4a", AUDIO],
]);

/** `fileType` is an ending with its dot, here and below. */
export const kindOf = (fileType: string) => FILETYPES.get(fileType.toLowerCase()) ?? OTHER;

/** Saving is the only way into such a file, so it is only sent to somebody who may. */
export function needsSaving(fileType: string, bytes: number): boolean {
  const { body } = kindOf(fileType);
  return fileType !== "" && (body === "none" || (body === "text" && bytes > LARGEST_BYTES));
}
