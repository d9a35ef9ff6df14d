import { toastFailure } from "@/api/tellFailure";

/** Runs what a person asked for, and tells them when it fails. */
export async function attempt(
  what: string,
  work: () => Promise<unknown>,
  tell: (what: string, error: unknown) => void = toastFailure,
): Promise<void> {
  await work().catch((error: unknown) => tell(what, error));
}
