/*
 * Sorts what can go wrong with a transfer: the exported predicates tell whether a size or storage
 * limit stopped it, and `explainTransfer` picks the words to show. Both draw on `codeOf` and
 * `isDiskFull`, so they agree on what counts as a refusal or a full disk.
 */
import { RefusalError, refusalCode } from "@/api/errors";
import { type TextKey, translateText } from "@/core/texts";
import { FileTooLargeError, SqlError, SqlErrorCode } from "@/device/errors";
import { TransferError, type TransferFailure } from "@/device/transfer/types";

const TEXTS: Record<TransferFailure, TextKey> = {
  offline: "TRANSFER_OFFLINE",
  stalled: "TRANSFER_BROKEN",
  broken: "TRANSFER_BROKEN",
  gone: "MEDIA_NOT_AVAILABLE",
  unreadable: "TRANSFER_UNREADABLE",
  missing: "TRANSFER_FILE_MISSING",
};

const REFUSALS: ReadonlyMap<unknown, TextKey> = new Map([
  ["file_too_large", "FILE_TOO_LARGE"],
  ["storage_full", "STORAGE_FULL"],
  ["too_many_uploads", "TOO_MANY_UPLOADS"],
]);

/**
 * False for an error that is no refusal. `REFUSALS` has no such key, so the lookups below then
 * find nothing.
 */
const codeOf = (error: unknown) => error instanceof RefusalError && refusalCode(error.data);

function isDiskFull(error: unknown): boolean {
  if (error instanceof SqlError) return error.code === SqlErrorCode.quota;
  return error instanceof DOMException && error.name === "QuotaExceededError";
}

export function isTooLarge(error: unknown): boolean {
  return error instanceof FileTooLargeError || codeOf(error) === "file_too_large";
}

/** A limit of this phone or of the server: trying again at once won't help. */
export function isOutOfRoom(error: unknown): boolean {
  return isDiskFull(error) || isTooLarge(error) || REFUSALS.has(codeOf(error));
}

/** What to tell the person whose file didn't go or didn't come. */
export function explainTransfer(error: unknown): string {
  // Comes first because this error carries the limit to name; a server's `file_too_large` is
  // translated without one.
  if (error instanceof FileTooLargeError) {
    return translateText("FILE_SHOULD_BE_LESS_SIZE", error.userInfo.limitMb);
  }
  if (isDiskFull(error)) return translateText("TRANSFER_DISK_FULL");
  if (error instanceof TransferError) return translateText(TEXTS[error.reason]);
  // An error that none of these cases knows, such as a `TypeError`, ends as `TRANSFER_BROKEN`.
  return translateText(REFUSALS.get(codeOf(error)) ?? "TRANSFER_BROKEN");
}
