import { ExpectedError } from "@/wire/expected";

export type TransferFailure =
  | "offline"
  | "stalled"
  /** The line broke, or the server answered with anything but the file. */
  | "broken"
  /** The server doesn't hold the file any more. */
  | "gone"
  /** The server doesn't give it to us. */
  | "refused"
  /** The file was changed, cut or swapped, or no key fits. */
  | "unreadable"
  /** A container is sound as far as one can see, and was made with another key. */
  | "otherKey"
  /** The message or its file isn't on this phone. */
  | "missing";

/** A full disk is the browser's own "QuotaExceededError", as with every other file. */
export class TransferError extends ExpectedError {
  override readonly name = "TransferError";
  readonly reason: TransferFailure;

  constructor(reason: TransferFailure, options?: ErrorOptions) {
    super(`The transfer failed: ${reason}`, options);
    this.reason = reason;
  }
}

/** By its name: in tests, device and app each have a class of their own. */
export function isTransferError(error: unknown, reason?: TransferFailure): error is TransferError {
  if (!(error instanceof Error && error.name === "TransferError" && "reason" in error))
    return false;
  return !reason || error.reason === reason;
}

/** Whether the transfer may work with the next line. */
export const isLineFailure = (error: unknown): boolean =>
  isTransferError(error, "stalled") || isTransferError(error, "broken");

export interface Following {
  /** Ends the work, which then rejects. */
  signal: AbortSignal;
  /** From 0 to 1, ten times a second at most. */
  onProgress(share: number): void;
}

export interface CipherJob {
  content: Blob;
  /** The chat's key, or the file's own as `deriveFileKey` gives it. */
  key: string;
  /** Random for each file. The file opens with no other, so it can't be passed off as another. */
  salt: string;
  /** Written in front of the encrypted file. The receiver cuts it off before decrypting. */
  head?: Uint8Array<ArrayBuffer>;
  /** The path of the result. */
  to: string;
  /** 256 KiB, unless both directions are told otherwise. */
  chunkBytes?: number;
}

export interface DownloadJob {
  url: string;
  headers?: Record<string, string>;
  to: string;
  /** It has failed before, perhaps for lack of space. Then all of that is taken before the first byte is fetched. */
  hasFailed?: boolean;
}

/**
 * Large files, off the page's thread and never whole in memory. Results are written in place: after
 * a failure the caller removes what lies at `to`.
 */
export interface Transfers {
  /** Call it when a file will be sent in a moment: the worker takes a while to start. */
  getReady(): void;
  encryptFile(job: CipherJob, following: Following): Promise<void>;
  decryptFile(job: CipherJob, following: Following): Promise<void>;
  /** Outlives a gap in the line, a long one only once something has arrived. Always settles. */
  downloadFile(job: DownloadJob, following: Following): Promise<void>;
  /** Hands a file to the companion app, with a request as JSON. No browser can reach that app. */
  openInVemmo(path: string, request: string): Promise<"opened" | "not_installed">;
}
