import { ExpectedError } from "@/wire/expected";

export class DeadlineError extends ExpectedError {
  override readonly name = "DeadlineError";
}

/** Settles as `work` does, or rejects with a `DeadlineError` that names `what` was waited for. */
export function withDeadline<T>(work: Promise<T>, ms: number, what: string): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new DeadlineError(`${what} took over ${ms} ms`)), ms);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

export function delay(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
