import { EListners } from "@/core/channels";
import type { SpinnerRequest } from "@/core/channels/app";
import { emitLocalEvent } from "@/core/events";

export function showMainSpinner(state: boolean | SpinnerRequest): void {
  emitLocalEvent(EListners.spinnerListner, state);
}

/** Covers the screen while `work` runs, however it ends. */
export async function withMainSpinner<Result>(
  work: () => Promise<Result>,
  request: true | SpinnerRequest = true,
): Promise<Result> {
  showMainSpinner(request);
  try {
    return await work();
  } finally {
    showMainSpinner(false);
  }
}

/**
 * Covers the screen with a way back, for what may take long over a slow line and leaves nothing behind when it is
 * called off: who cancels gets `undefined`.
 */
export function untilCancelled<Result>(
  work: (signal: AbortSignal) => Promise<Result>,
  text?: string,
): Promise<Result | undefined> {
  const cancelling = new AbortController();
  const { signal } = cancelling;
  const cancelled = new Promise<undefined>((resolve) => {
    signal.addEventListener("abort", () => resolve(undefined));
  });
  return withMainSpinner(() => Promise.race([cancelled, work(signal)]), {
    show: true,
    text,
    onCancel: () => cancelling.abort(),
  });
}
