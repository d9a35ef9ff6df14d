/*
 * Runs a one-second timer for the answered call and hands its statistics on. Calls of the device's
 * service feed both the quality monitor and the speed display, the others only the latter. A
 * change of the call's key ends the old timer and monitor before new ones begin.
 */
import { logFailure } from "@/core/debugLog";
import type { StatsEntry } from "@/device";
import { currentCall } from "../currentCall";
import { deviceCalls } from "../device/service";
import { isRunning, runningCall, updateCall } from "../lifecycle";
import { peersOf } from "../script";
import { callNetworkQualityMonitor as monitor } from "./monitor";
import { callSpeed, measureSpeed } from "./speed";

const TICK_MS = 1000;

/** Reads the statistics of a call once a second, from its answer to its end. */
async function measure(key: number, before: readonly StatsEntry[]): Promise<StatsEntry[]> {
  const isOfDevice = runningCall()?.path === "device";
  const entries = isOfDevice
    ? await deviceCalls.peerConnectionGetStats()
    : ((await peersOf(key)?.stats()) ?? []);
  const call = runningCall();
  // The call may have ended or given way to another during the wait, and its numbers must not be
  // booked to the next one.
  if (call?.key !== key) return entries;
  const [other] = call.participants;
  if (isOfDevice) {
    monitor.processStats(entries, {
      localVideo: !call.isAudio && !call.isCameraOff,
      remoteVideo: !call.isAudio && !other.isCameraOff,
    });
  }
  measureSpeed(call, entries, before);
  return entries;
}

export function followQuality(): void {
  let measured: number | undefined;
  let timer: ReturnType<typeof setInterval> | undefined;

  function begin(key: number): void {
    // Empty on the first tick, so a speed can show from the second on.
    let before: StatsEntry[] = [];
    if (runningCall()?.path === "device") {
      monitor.start(
        () => runningCall()?.participants[0].person.userNumber ?? "",
        (quality) => updateCall(key, { quality }),
      );
    }
    timer = setInterval(() => {
      measure(key, before).then(
        (entries) => {
          before = entries;
        },
        (error) => isRunning(key) && logFailure("Measuring a call", error),
      );
    }, TICK_MS);
  }

  currentCall.subscribe(() => {
    const call = runningCall();
    const key = call?.since ? call.key : undefined;
    // Updates within the same call, such as a new quality, end here; otherwise each would restart
    // the timer and wipe the monitor's run.
    if (key === measured) return;
    measured = key;
    clearInterval(timer);
    monitor.stop();
    callSpeed.set({ mine: null, other: null });
    if (key !== undefined) begin(key);
  });
}
