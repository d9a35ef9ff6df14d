/** Loads `opening.ts`. Never by a plain import: the lock comes ahead of all else, so that it takes a PIN at once. */
import { hurryStart } from "@/core/state/startedUp";

let opening: Promise<typeof import("./opening")> | undefined;

export function loadOpening(): Promise<typeof import("./opening")> {
  opening ??= import("./opening").catch((error: unknown) => {
    opening = undefined;
    throw error;
  });
  return opening;
}

/** For whoever waits at the lock: the rest of the start comes at once. */
export async function whatFollows() {
  await hurryStart();
  return loadOpening();
}
