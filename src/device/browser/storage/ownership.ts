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
  const { locks } = navigator;
  const impatience = new AbortController();
  const signal = eitherSignal(refusal, impatience.signal);

  /** The browser answers in turn. On an overloaded phone that may take seconds, in which nobody has the lock. */
  async function losePatience(): Promise<void> {
    await locks.query();
    await new Promise((resolve) => setTimeout(resolve, patienceMs));
    await locks.query();
    impatience.abort(new DatabaseOpenError("another-tab", "The app is open in another tab."));
  }

  return new Promise((resolve, reject) => {
    const holdForLife = () => new Promise<never>(() => resolve());
    locks
      .request(name, { signal }, holdForLife)
      .catch((error: unknown) => reject(signal.aborted ? signal.reason : error));
    // Where nothing may be asked, the request has failed too.
    losePatience().catch(() => {});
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
