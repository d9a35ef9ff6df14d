import { globalState } from "@/core/globalState";

let closeOpenRow: (() => void) | undefined;

/** One row across all lists has its panel out. True when there was one to close. */
export function closeOpenSwipeRow(): boolean {
  const close = closeOpenRow;
  close?.();
  return close !== undefined;
}

/** Makes a row the open one, until the returned function is called. */
export function claimOpenSwipeRow(close: () => void): () => void {
  closeOpenSwipeRow();
  closeOpenRow = close;
  globalState.isSwiperOpened = true;
  // Rows see to their own taps. This listener hears those beside them.
  addEventListener("click", close);
  return () => {
    removeEventListener("click", close);
    if (closeOpenRow !== close) return;
    closeOpenRow = undefined;
    globalState.isSwiperOpened = false;
  };
}
