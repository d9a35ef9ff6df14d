/** Why the last restore failed, for the restore screen. */
import { qlog } from "../log";

export type RestoreFailureCode =
  | "no-account"
  | "bucket-session"
  | "bucket-folder"
  | "no-backup-in-bucket"
  | "download-failed"
  | "no-key"
  | "file-missing"
  | "cannot-open"
  | "no-space"
  | "merge-threw";

/**
 * A code without an entry, such as "download-failed", has an empty detail unless the caller passes
 * one.
 */
const DETAILS: Partial<Record<RestoreFailureCode, string>> = {
  "bucket-session": "credentials could not be obtained",
  "bucket-folder": "no server directory for this account",
  "no-key": "the backup key could not be opened on this device",
  "cannot-open": "wrong key or the file is not a readable backup",
  "no-space": "there is not enough room left on this phone",
};

const LONGEST_DETAIL = 160;

/**
 * One record for the whole app, in memory only: a new failure replaces it, whichever account it
 * concerns.
 */
let last: { code: RestoreFailureCode | ""; detail: string } = { code: "", detail: "" };

/** One line, and nothing of an address's query, which may be signed. */
function shown(detail: unknown): string {
  const text = detail instanceof Error ? detail.message : String(detail ?? "");
  // Line breaks become spaces before the text is cut at the first " | ", so "a", a line break and
  // "b | c" give "a b".
  const [line = ""] = text.replace(/\s+/g, " ").trim().split(" | ");
  const plain = line.replace(/(https?:\/\/[^\s?]*)\?\S*/g, "$1");
  // A text that is cut ends up one character longer than the limit, with the ellipsis.
  return plain.length > LONGEST_DETAIL ? `${plain.slice(0, LONGEST_DETAIL)}…` : plain;
}

/**
 * The default also stands in for an explicit undefined, whereas null gives an empty detail.
 */
export function noteRestoreFailure(
  code: RestoreFailureCode,
  detail: unknown = DETAILS[code],
): void {
  last = { code, detail: shown(detail) };
  qlog("restore: FAILURE —", code, last.detail || "(no detail)");
}

export function clearRestoreFailure(): void {
  last = { code: "", detail: "" };
}

/** The code and its detail; empty without a failure. */
export const getLastRestoreFailure = (): string =>
  last.detail ? `${last.code}: ${last.detail}` : last.code;

export const getLastRestoreFailureCode = (): RestoreFailureCode | "" => last.code;

export const didRestoreFindNothing = (): boolean => last.code === "no-backup-in-bucket";
