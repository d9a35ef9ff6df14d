import { DeadlineError } from "@/core/async/deadline";
import { DatabaseOpenError } from "@/device/errors";
import { ExpectedError, UnreachableError } from "@/wire/expected";
import { recordFrom } from "@/wire/json";
import { type Refusal, refusalSchema } from "@/wire/records/account";
import { checked } from "@/wire/socket/shapes";

export type ApiFailure =
  /** Nothing was sent: the client isn't built, or the path would leave its base URL. */
  | "not-sent"
  | "network"
  | "timeout"
  /** The answer's HTTP status lies outside 200 to 299. */
  | "http"
  /** The answer doesn't have the shape that the operation promises. */
  | "malformed"
  | "refused"
  | "signed-out"
  /** The token was refused and no new one could be had; `cause` says why. The status is 401 if the server said no. */
  | "not-renewed"
  /** The request was made for an account that is no longer the current one. */
  | "account-changed";

/** Every rejection of the API client. The message is for the log and holds no value that was sent. */
export class ApiError extends ExpectedError {
  override readonly name: string = "ApiError";
  readonly reason: ApiFailure;
  /** The HTTP status, 0 when there was none. */
  readonly status: number;
  override readonly isExpected: boolean;

  constructor(
    reason: ApiFailure,
    message: string,
    options: { status?: number } & ErrorOptions = {},
  ) {
    super(message, options);
    this.reason = reason;
    // A "malformed" answer means that app and server disagree about a shape: one of the two is wrong.
    this.isExpected = reason !== "malformed";
    this.status = options.status ?? 0;
  }
}

/** The server understood and said no. */
export class RefusalError extends ApiError {
  override readonly name = "RefusalError";
  readonly data: Refusal;

  constructor(data: Refusal) {
    super("refused", `The server refused the request (${refusalCode(data) ?? "no code"})`);
    this.data = data;
  }
}

/** Why the server has refused an event of the socket. */
export function refusalIn(reply: unknown): RefusalError {
  return new RefusalError(checked(refusalSchema, recordFrom(reply).data) ?? "");
}

const NOBODY: ReadonlySet<unknown> = new Set(["friend_deleted", "friend_not_exists"]);

/** Whether the server has said that nobody has this number, or nobody any more. Other refusals say nothing of that. */
export function isNobody(error: unknown): boolean {
  return error instanceof RefusalError && NOBODY.has(refusalCode(error.data));
}

const LIMITS: ReadonlySet<unknown> = new Set([
  "too_many_requests",
  "server_busy",
  "account_locked",
]);

/** Whether a limit kept the server from looking at the request: the same one may pass later. */
export function isLimited(refusal: Refusal): boolean {
  return LIMITS.has(refusalCode(refusal));
}

/** Whether the server has looked at the request and said no, so that it needn't be repeated. */
export function isRefused(error: unknown): error is RefusalError {
  return error instanceof RefusalError && !isLimited(error.data);
}

/** Whether the work may succeed once the server can be reached. A refusal is an answer. */
export function isFaultOfLine(error: unknown): boolean {
  if (error instanceof ApiError) return !(error instanceof RefusalError);
  if (error instanceof DatabaseOpenError) return error.reason === "not-fetched";
  return error instanceof UnreachableError || error instanceof DeadlineError;
}

export function refusalCode(refusal: Refusal): string | undefined {
  return typeof refusal === "string" ? undefined : refusal.statusCode;
}

export function isUnauthorised(error: unknown): error is ApiError {
  return error instanceof ApiError && error.status === 401;
}

export const isWrongSecret = (error: unknown) =>
  error instanceof RefusalError && refusalCode(error.data) === "invalid-creds";

export const isExpired = (error: unknown) =>
  error instanceof RefusalError && refusalCode(error.data) === "expired";
