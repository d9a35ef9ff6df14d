/** How things stand at the moment the app is left. */
export interface Situation {
  currentCallUDID: string | null;
  answerdCall: boolean;
  isNewCall?: boolean;
  isTakingPermissions: boolean;
  isBrowsingGallery: boolean;
  /** Whether a prompt or a picker is open, even one that has been open for too long to count as the above. */
  isAnswerAwaited: boolean;
  isPinSkipped: boolean;
}

export interface BackgroundPlan {
  disconnects: boolean;
  /** But for those that somebody has filled: they live on behind the lock, as the screens do. */
  closesModals: boolean;
  /**
   * - `later`: when the call ends or the app returns, as far as the PIN is due by then.
   * - `ifLong`: when the prompt or the picker has been open for too long.
   */
  locks: "now" | "later" | "ifLong";
}

export function planBackground(now: Situation): BackgroundPlan {
  // The app has opened a prompt or a picker itself, and waits for its answer.
  if (now.isTakingPermissions || now.isBrowsingGallery) {
    return { disconnects: false, closesModals: false, locks: "ifLong" };
  }
  const callNeedsSocket = Boolean(now.currentCallUDID) || (now.answerdCall && !now.isNewCall);
  return {
    disconnects: !callNeedsSocket,
    // A picked file belongs to the modal that asked for it, so modals stay open until then.
    closesModals: !now.isPinSkipped && !now.isAnswerAwaited,
    locks: now.isPinSkipped || now.answerdCall ? "later" : "now",
  };
}
