/*
 * Keeps the latest media restore progress in memory for whoever asks midway, and emits each new
 * state to listeners.
 */
import { EListners } from "@/core/channels";
import type { MediaRestoreProgress } from "@/core/channels/app";
import { emitLocalEvent } from "@/core/events";

let progress: MediaRestoreProgress = { active: false, current: 0, total: 0, failed: 0, quon: "" };

export function getMediaRestoreProgress(): MediaRestoreProgress {
  return progress;
}

export function announceMediaRestore(next: MediaRestoreProgress): void {
  // Stored before the event, so a listener that calls the getter sees the new state.
  progress = next;
  emitLocalEvent(EListners.restoreMediaProgress, next);
}

export function shouldShowMediaRestore(
  { active, total, quon }: MediaRestoreProgress,
  userNumber: string,
): boolean {
  // An empty `quon` matches whichever user asks.
  return active && total > 0 && (quon === "" || quon === userNumber);
}
