export { seedChats, sendText, takeStrangersAsRequests } from "./home.probe";

/**
 * The version is fixed at 2, so two layouts for the same `slot` and `id` differ only in `root`.
 */
export async function receiveLayout(slot: string, id: string, root: object): Promise<void> {
  const { applyServerLayouts } = await import("@/core/server/serverLayouts");
  applyServerLayouts({ slot, id, version: 2, root });
}

/**
 * The restore is active only while `current` is below `total`: 2 of 5 is running, 5 of 5 is over.
 */
export async function restoreMedia(current: number, total: number): Promise<void> {
  const { announceMediaRestore } = await import("@/backup/backupState");
  announceMediaRestore({ active: current < total, current, total, failed: 0, quon: "" });
}

export async function showToast(toastMessage: string): Promise<void> {
  const { addToast, appStore } = await import("@/core/store");
  appStore.dispatch(addToast({ toast: { toastId: "1", toastMessage, boldIndex: 0 } }));
}

export async function showWhatsNew(): Promise<void> {
  const { handleMarketingActions } = await import("@/services/menus/marketingActions");
  // Not awaited: this ends only when the person has answered.
  void handleMarketingActions("WHATS_NEW");
}

export async function moveToRegion(region: string): Promise<void> {
  const { globalState } = await import("@/core/globalState");
  globalState.currentRegion = region;
}

/** Another account on this phone, for which messages wait. */
export async function rememberAccount(userName: string, unreadCount: number): Promise<void> {
  const { dbService } = await import("@/db");
  const { EListners } = await import("@/core/channels");
  const { emitLocalEvent } = await import("@/core/events");
  // The number follows from the count: 3 gives 600000003, so two accounts with the same count
  // would share a number.
  const userNumber = String(600_000_000 + unreadCount);
  await dbService.addRemeberAccount({ userNumber, userName });
  await dbService.updateRememberdAccountCount({ userNumber, unreadCount, isCountSeen: false });
  // Emitted after both writes, so that a listener which reads the database finds the new count.
  emitLocalEvent(EListners.rememberedAccountCountListner);
}
