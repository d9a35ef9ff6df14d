import { ApiError, RefusalError, refusalCode } from "@/api/errors";
import { findText, type TextKey, translateText } from "@/core/texts";
import { FileTooLargeError, isDiskFull, UnreadableMediaError } from "@/device/errors";
import { isTransferError, type TransferFailure } from "@/device/transfer/types";

const TEXTS: Record<TransferFailure, TextKey> = {
  offline: "TRANSFER_OFFLINE",
  stalled: "TRANSFER_BROKEN",
  broken: "TRANSFER_BROKEN",
  refused: "TRANSFER_BROKEN",
  gone: "MEDIA_NOT_AVAILABLE",
  unreadable: "TRANSFER_UNREADABLE",
  otherKey: "TRANSFER_UNREADABLE",
  missing: "TRANSFER_FILE_MISSING",
};

const SERVER_LIMITS: readonly unknown[] = ["file_too_large", "storage_full", "too_many_uploads"];

function codeOf(error: unknown): string | undefined {
  if (error instanceof RefusalError) return refusalCode(error.data);
  // From a proxy, whose limit the server doesn't know.
  return error instanceof ApiError && error.status === 413 ? "file_too_large" : undefined;
}

function isTooLarge(error: unknown): boolean {
  return error instanceof FileTooLargeError || codeOf(error) === "file_too_large";
}

/** The file will never go, however often it is tried. */
export function isUnsendable(error: unknown): boolean {
  return isTooLarge(error) || error instanceof UnreadableMediaError;
}

/** A browser reads this answer only once it has sent the whole file. */
export function isOverServerLimit(error: unknown): boolean {
  return SERVER_LIMITS.includes(codeOf(error));
}

/** A limit of this phone or of the server: trying again at once won't help. */
export function isOutOfSpace(error: unknown): boolean {
  return isDiskFull(error) || isTooLarge(error) || isOverServerLimit(error);
}

/** A failure that the author can mend, or has to know of: a bubble only shows that something failed. */
export function isToBeExplained(error: unknown): boolean {
  return isUnsendable(error) || isOutOfSpace(error) || isTransferError(error, "missing");
}

/** What to tell the person whose file didn't go or didn't come. */
export function explainTransfer(error: unknown): string {
  if (error instanceof FileTooLargeError) {
    return translateText("FILE_SHOULD_BE_LESS_SIZE", error.userInfo.limitMb);
  }
  if (error instanceof UnreadableMediaError) return translateText("VIDEO_NOT_READABLE");
  if (isDiskFull(error)) return translateText("TRANSFER_DISK_FULL");
  if (isTransferError(error)) return translateText(TEXTS[error.reason]);
  return findText(codeOf(error)) ?? translateText("TRANSFER_BROKEN");
}

/** For several that are stored together or not at all. */
export function explainNoneSent(error: unknown): string {
  return isDiskFull(error) ? translateText("NOTHING_SENT_DISK_FULL") : explainTransfer(error);
}
