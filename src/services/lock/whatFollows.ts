/** Loads `opening.ts`. Never by a plain import: the lock comes ahead of all else, so that it takes a PIN at once. */
import { whenStartedUp } from "@/core/state/startedUp";

let opening: Promise<typeof import("./opening")> | undefined;

export function loadOpening(): Promise<typeof import("./opening")> {
  opening ??= import("./opening").catch((error: unknown) => {
    opening = undefined;
    throw error;
  });
  return opening;
}

export async function whatFollows() {
  await whenStartedUp();
  return loadOpening();
}
