import { logFailure } from "@/core/debugLog";
import { ExpectedError } from "@/wire/expected";

/** What PDF.js makes of a file that it can't read, wherever in its worker it stumbled. */
const OF_THE_FILE = ["InvalidPDFException", "FormatError", "UnknownErrorException"];

/** A damaged page or file is to be expected; whatever else fails on the way is a fault of ours. */
export function logPdfFailure(what: string, error: unknown): void {
  const isOfTheFile = error instanceof Error && OF_THE_FILE.includes(error.name);
  logFailure(what, isOfTheFile ? new ExpectedError(error.message, { cause: error }) : error);
}
