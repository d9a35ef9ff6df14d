import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";

export function showMainSpinner(
  state: boolean | { show: boolean; text?: string; color?: string; onCancel?: () => void },
): void {
  emitLocalEvent(EListners.spinnerListner, state);
}

/** Covers the screen while `work` runs, however it ends. */
export async function withMainSpinner<Result>(work: () => Promise<Result>): Promise<Result> {
  showMainSpinner(true);
  try {
    return await work();
  } finally {
    showMainSpinner(false);
  }
}
