/**
 * What the world does to a sound app: a refusal, a dead line, a deadline, a full disk, a change of
 * account. Every other error is a fault of ours, and is reported.
 */
export class ExpectedError extends Error {
  override readonly name: string = "ExpectedError";
  readonly isExpected: boolean = true;
}

/** Something had to be fetched, and there was no line. */
export class UnreachableError extends ExpectedError {
  override readonly name: string = "UnreachableError";
}

/** The browser's own words for the same. */
const EXPECTED_OF_A_BROWSER = [
  "AbortError",
  "NetworkError",
  "NotAllowedError",
  "QuotaExceededError",
  "TimeoutError",
];

export function isExpected(error: unknown): boolean {
  if (error instanceof DOMException) return EXPECTED_OF_A_BROWSER.includes(error.name);
  return error instanceof Error && "isExpected" in error && error.isExpected === true;
}
