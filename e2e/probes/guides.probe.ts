/** As a tap on the button under an official message does. */
export async function openQuickGuide(): Promise<void> {
  const { handleMarketingActions } = await import("@/services/menus/marketingActions");
  await handleMarketingActions("QUICK_GUIDE");
}

export async function isFirstRun(): Promise<boolean> {
  const { globalState } = await import("@/core/globalState");
  return globalState.isFromStart;
}
