import { useRef } from "react";
import { setCameraOff } from "@/calls/controls";
import type { Call } from "@/calls/currentCall";
import { EListners } from "@/core/channels";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";

/** A call that the app runs itself sends no picture while the app is in the background. */
export function useCameraBreak(call: Call | null): void {
  /** The call whose camera was turned off here, and not by the person. */
  const paused = useRef<number>(undefined);
  useLocalEvent(EListners.appStateListner, (state) => {
    if (call?.path !== "script" || call.isAudio || call.phase === "incoming") return;
    if (state === "background" && !call.isCameraOff) {
      paused.current = call.key;
      setCameraOff(true);
    }
    if (state === "active" && paused.current === call.key) {
      paused.current = undefined;
      setCameraOff(false);
    }
  });
}
