/** The files that a stored message names, as the backup knows them. */
import { globalState } from "@/core/globalState";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { isAddress } from "@/messaging/media";
import { EMsgTypes } from "@/wire/enums";
import { mediaPathsOf } from "@/wire/records/message";

export interface MediaFileRef {
  /** Absolute. */
  localPath: string;
  /** Below the media folder. It names the file in the ledger and, without its ending, in the backup. */
  remoteName: string;
}

type Normalised = ({ ok: true } & MediaFileRef) | { ok: false; reason: string };

/** Files that are still encrypted on the phone, under the key of their chat. */
const SEALED = /\.(txt|sealed)$/i;
const QUOTED_LENGTH = 80;

const refuse = (reason: string): Normalised => ({ ok: false, reason });

/** `isDocument` stands for a file that may end in anything, ".txt" included. */
export function normaliseMediaPath(content: unknown, isDocument = false): Normalised {
  if (typeof content !== "string") return refuse("its path is no text");
  const named = content.trim();
  const quoted = named.slice(0, QUOTED_LENGTH);
  if (!named) return refuse("its path is empty");
  if (isAddress(named)) return refuse(`it was never downloaded: ${quoted}`);
  const localPath = named.split("/").includes("..") ? undefined : resolveMediaPath(named);
  if (!localPath) return refuse(`its path names nothing in the media folder: ${quoted}`);
  if (!isDocument && SEALED.test(localPath)) return refuse(`it is still encrypted: ${quoted}`);
  return { ok: true, localPath, remoteName: localPath.slice(globalState.directoryUrl.length + 1) };
}

/** Each file once, in the row's order, and why others are left out. */
export function resolveMediaFiles({ type, content }: { type: string; content: unknown }): {
  files: MediaFileRef[];
  rejected: string[];
} {
  const files = new Map<string, MediaFileRef>();
  const rejected: string[] = [];
  const isDocument = type === EMsgTypes.file || type === EMsgTypes.vemmoMediaFile;
  const named = mediaPathsOf({ type, content });
  if (named.length === 0) rejected.push("it names no file");
  for (const path of named) {
    const found = normaliseMediaPath(path, isDocument);
    if (found.ok) {
      const { localPath, remoteName } = found;
      files.set(remoteName, { localPath, remoteName });
    } else rejected.push(found.reason);
  }
  return { files: [...files.values()], rejected };
}
