import { announceMediaRestore, backupState, type MediaRestoreProgress } from "../backupState";

const MEDIA_RESTORE_PROGRESS_THROTTLE_MS = 200;

export const getMediaRestoreProgress = (): MediaRestoreProgress => backupState.get().mediaRestore;

let publishedAt = Number.NEGATIVE_INFINITY;

/** The first and the last of a pass want `force`; those between may be left out. */
export function publishMediaProgress(mediaRestore: MediaRestoreProgress, force = false): void {
  const isDue = performance.now() - publishedAt >= MEDIA_RESTORE_PROGRESS_THROTTLE_MS;
  if (!force && !isDue && mediaRestore.active === getMediaRestoreProgress().active) return;
  publishedAt = performance.now();
  announceMediaRestore(mediaRestore);
}
