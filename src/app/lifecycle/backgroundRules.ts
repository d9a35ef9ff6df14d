/** How things stand at the moment the app is left. */
export interface Situation {
  currentCallUDID: string | null;
  answerdCall: boolean;
  isNewCall?: boolean;
  isTakingPermissions: boolean;
  isBrowsingGallery: boolean;
  isPinSkipped: boolean;
}

export interface BackgroundPlan {
  disconnects: boolean;
  closesModals: boolean;
  /** "later": when the call ends or the app returns, as far as the PIN is due by then. */
  locks: "now" | "later" | "no";
}

export function planBackground(now: Situation): BackgroundPlan {
  // The app has opened a prompt or a picker itself, and waits for its answer.
  if (now.isTakingPermissions || now.isBrowsingGallery) {
    return { disconnects: false, closesModals: false, locks: "no" };
  }
  const callNeedsSocket = Boolean(now.currentCallUDID) || (now.answerdCall && !now.isNewCall);
  return {
    disconnects: !callNeedsSocket,
    closesModals: !now.isPinSkipped,
    locks: now.isPinSkipped || now.answerdCall ? "later" : "now",
  };
}
