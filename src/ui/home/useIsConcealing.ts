/*
 * Lets a component follow `isConcealing`, rendering again when the lock reports a change.
 */
import { useSyncExternalStore } from "react";
import { isConcealing, subscribeToLock } from "@/core/appLock";

export function useIsConcealing(): boolean {
  return useSyncExternalStore(subscribeToLock, isConcealing);
}
