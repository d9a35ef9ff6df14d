import { EListners } from "@/core/channels";
import type { SpinnerRequest } from "@/core/channels/app";
import { emitLocalEvent } from "@/core/events";

export function showMainSpinner(state: boolean | SpinnerRequest): void {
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
