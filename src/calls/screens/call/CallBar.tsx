import { type MouseEvent, useState } from "react";
import { isSameRoute } from "@/calls/callKeep";
import { hangUp, setCameraOff, setMuted, setRoute } from "@/calls/controls";
import type { Call } from "@/calls/currentCall";
import { inBackground } from "@/core/debugLog";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { classNames } from "@/ui/kit/classNames";
import { isSecondTap } from "@/ui/kit/gestures/doubleTap";
import { iconOf, offeredRoutes } from "../sound/routes";
import { CallButton } from "./CallButton";
import styles from "./controls.module.css";

/**
 * Between two places for the sound the button switches at once; from more the person chooses. The
 * places are known only once the microphone is open, and the button keeps its own place until then,
 * so that no other one moves.
 */
function RouteButton({ call: { isAudio, route, routes, phase } }: { call: Call }) {
  const offered = offeredRoutes(routes, isAudio);
  const hasChoice = offered.length > 1;

  function choose(): void {
    const other = offered.find((candidate) => !isSameRoute(route, candidate));
    if (isAudio && offered.length === 2 && other) {
      inBackground("Choosing where a call is heard", setRoute(other));
      return;
    }
    const onClose = () => emitModalData("AvailableMediaModal", false);
    emitModalData("AvailableMediaModal", true, { audioRoutes: offered, selected: route, onClose });
  }

  return (
    <CallButton
      name={route ? iconOf(route) : "volume-high"}
      label={translateText("AUDIO_OUTPUT")}
      aria-pressed={hasChoice && route?.type !== "Phone"}
      disabled={!hasChoice || phase === "ended"}
      onClick={choose}
    />
  );
}

/** The controls of a call that is being placed or runs. */
export function CallBar({ call }: { call: Call }) {
  const isOver = call.phase === "ended";
  const [isLeaving, setLeaving] = useState(false);
  const [isJustAccepted] = useState(!call.isOutgoing && call.phase === "connecting");

  function end(event: MouseEvent): void {
    // This button appears where "Accept" was, so a second tap may hit it.
    if (isSecondTap(event)) return;
    device.vibration.smallVibrate("keyTap");
    setLeaving(true);
    hangUp();
  }

  return (
    <div
      className={classNames(
        styles.bar,
        !call.isAudio && styles.tight,
        isJustAccepted && styles.accepted,
      )}
      data-testid="callBar"
    >
      <RouteButton call={call} />
      <CallButton
        name="mic-off"
        label={translateText("MUTE_MICROPHONE")}
        aria-pressed={call.isMuted}
        disabled={isOver}
        onClick={() => {
          device.vibration.smallVibrate("keyTap");
          setMuted(!call.isMuted);
        }}
      />
      {!call.isAudio && (
        <CallButton
          name="Video-Filled-01"
          label={translateText("TURN_CAMERA_ON")}
          aria-pressed={!call.isCameraOff}
          disabled={isOver}
          onClick={() => setCameraOff(!call.isCameraOff)}
        />
      )}
      <CallButton
        name="call-end"
        label={translateText("END_CALL")}
        look="end"
        disabled={isLeaving || isOver}
        onClick={end}
      />
    </div>
  );
}
