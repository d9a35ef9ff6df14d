import { eitherSignal } from "@/wire/signals";
import { DatabaseOpenError } from "../../errors";

/**
 * Takes a Web Lock for as long as this page or worker lives. After a reload the last page needs a
 * moment to let go, so only a holder that outlasts `patienceMs` is another tab. It may say so
 * before: then the wait ends with the reason of `refusal`.
 */
export function holdLock(
  name: string,
  patienceMs: number,
  refusal = new AbortController().signal,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const patience = AbortSignal.timeout(patienceMs);
    const signal = eitherSignal(refusal, patience);
    const holdForLife = () => new Promise<never>(() => resolve());
    navigator.locks.request(name, { signal }, holdForLife).catch((error: unknown) => {
      if (refusal.aborted) return reject(refusal.reason);
      reject(
        patience.aborted
          ? new DatabaseOpenError("another-tab", "The app is open in another tab.")
          : error,
      );
    });
  });
}

/** As in a private window, or where the site may store no data. */
export const storageRefused = () =>
  new DatabaseOpenError("refused", "The browser lets this window store nothing.");

export function asOpenError(error: unknown): DatabaseOpenError {
  if (error instanceof DatabaseOpenError) return error;
  if (error instanceof DOMException && error.name === "SecurityError") return storageRefused();
  return new DatabaseOpenError(
    "storage",
    `The browser's storage can't be used (${String(error)}).`,
  );
}
