import { within } from "@/core/async/within";
import { openChatsUsed } from "@/services/erasing/deadline";

const COUNTS_EVERY_MS = 3_600_000;

/** Whoever uses an open window for weeks may never leave it, and a crash or a pulled plug doesn't say that it ends. */
export function countUse(): void {
  let isCounted = () => false;
  function count(): void {
    if (isCounted()) return;
    isCounted = within(COUNTS_EVERY_MS);
    openChatsUsed();
  }
  addEventListener("pointerdown", count, { capture: true, passive: true });
  addEventListener("keydown", count, { capture: true });
}
