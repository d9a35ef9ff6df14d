import { EListners } from "@/core/channels";
import { subscribeTo } from "@/core/events";
import { type Following, TransferError } from "@/device/transfer/types";
import { eitherSignal } from "@/wire/signals";
import { createSilenceTimer } from "@/wire/silence";

const STALL_WINDOW_MS = 30_000;
const STALL_CAP_MS = 900_000;
/** On a slow line, an upload that lives may take that long for its next piece. */
const STILL_AFTER_MS = 8000;
/** After a gap in the line, an upload that lives moves again somewhat later than a new connection stands. */
const REVIVES_WITHIN_MS = 5000;

/**
 * Ends an upload that doesn't move for a whole window. An upload that hasn't begun, behind others
 * on the same line, gets more time while `isNetworkUsable` says so, up to a cap. An upload that
 * stands still, and doesn't move once the phone has connected anew, was left behind on a dead line.
 * The socket may have found that out within a few seconds of the upload's last move.
 */
export async function withUploadStallTimeout<Result>(
  upload: (following: Following) => Promise<Result>,
  { signal, onProgress }: Following,
  isNetworkUsable: () => Promise<boolean>,
): Promise<Result> {
  const stall = new AbortController();
  const ended = eitherSignal(signal, stall.signal);
  const startedAt = performance.now();
  let reached = -1;
  let isStill = false;
  let hasConnectedSince = false;
  const silence = createSilenceTimer(STALL_WINDOW_MS, judge);
  const revival = createSilenceTimer(REVIVES_WITHIN_MS, end);
  const stillness = createSilenceTimer(STILL_AFTER_MS, () => {
    isStill = true;
    if (hasConnectedSince) revival.restart();
  });
  const unsubscribe = subscribeTo(EListners.socketConnectionSuccessListner, () => {
    // One that hasn't begun may have been waiting for its turn on this very line.
    hasConnectedSince = reached >= 0;
    if (isStill) revival.restart();
  });

  function end(): void {
    stall.abort(new TransferError("stalled"));
  }

  function startWindow(): void {
    if (!ended.aborted) silence.restart();
  }

  async function judge(): Promise<void> {
    const seen = reached;
    const mayWait =
      seen < 0 && performance.now() - startedAt < STALL_CAP_MS && (await isNetworkUsable());
    if (mayWait || reached > seen) startWindow();
    else end();
  }

  function hear(share: number): void {
    if (share <= reached) return;
    reached = share;
    isStill = false;
    hasConnectedSince = false;
    revival.stop();
    stillness.restart();
    startWindow();
    onProgress(share);
  }

  stillness.restart();
  startWindow();
  try {
    return await upload({ signal: ended, onProgress: hear });
  } catch (error) {
    ended.throwIfAborted();
    throw error;
  } finally {
    unsubscribe();
    revival.stop();
    stillness.stop();
    silence.stop();
    stall.abort();
  }
}
