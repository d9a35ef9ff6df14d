import { ExpectedError } from "@/wire/expected";

export const SqlErrorCode = { other: 0, quota: 4, statement: 5, constraint: 6 } as const;
export type SqlErrorCode = (typeof SqlErrorCode)[keyof typeof SqlErrorCode];

/** A statement that the engine refused. The message holds neither the statement nor its values. */
export class SqlError extends Error {
  override readonly name = "SqlError";
  readonly code: SqlErrorCode;
  readonly isExpected: boolean;

  constructor(code: SqlErrorCode, message: string) {
    super(message);
    this.code = code;
    this.isExpected = code === SqlErrorCode.quota;
  }
}

/** This phone's disk is full, whether the engine says so or the browser. */
export function isDiskFull(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const isOfEngine = error.name === "SqlError" && "code" in error;
  return isOfEngine ? error.code === SqlErrorCode.quota : error.name === "QuotaExceededError";
}

/**
 * With page encryption a wrong key and a damaged first page look the same: both are "unreadable".
 * "closed": the engine doesn't know the connection, and has done nothing. "not-fetched": the line didn't bring the engine.
 */
export type OpenFailure =
  | "malformed-key"
  | "unreadable"
  | "another-tab"
  | "in-call"
  | "refused"
  | "storage"
  | "closed"
  | "not-fetched";

export class DatabaseOpenError extends ExpectedError {
  override readonly name = "DatabaseOpenError";
  readonly reason: OpenFailure;

  constructor(reason: OpenFailure, message: string) {
    super(message);
    this.reason = reason;
  }
}

export class FileTooLargeError extends ExpectedError {
  override readonly name = "FileTooLargeError";
  readonly code = "FILE_TOO_LARGE";
  readonly userInfo: { limitMb: number };

  constructor(limitMb: number) {
    super(`A shared file may have ${limitMb} MB at most.`);
    this.userInfo = { limitMb };
  }
}

/** A file isn't the picture or video it was taken for, or is of a kind that this browser lacks. */
export class UnreadableMediaError extends ExpectedError {
  override readonly name = "UnreadableMediaError";
}

/** "unavailable": there is none, or another app holds it. */
export class MicrophoneError extends ExpectedError {
  override readonly name = "MicrophoneError";
  readonly reason: "refused" | "unavailable";

  constructor(reason: MicrophoneError["reason"]) {
    super(`The microphone is ${reason}.`);
    this.reason = reason;
  }
}

/** "busy": another app holds it, or it gives no picture. */
export class CameraError extends ExpectedError {
  override readonly name = "CameraError";
  readonly reason: "refused" | "missing" | "busy";

  constructor(reason: CameraError["reason"]) {
    super(`The camera is ${reason}.`);
    this.reason = reason;
  }
}
