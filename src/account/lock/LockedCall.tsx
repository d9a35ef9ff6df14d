import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { emitLocalEvent } from "@/core/events";
import { callState, useIsInCall } from "@/core/state/calls";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { marksAround } from "@/ui/kit/marksAround";
import { useCallClock } from "@/ui/shell/overlays/useCallClock";
import styles from "./PinPanel.module.css";

/** The seal makes room for the button. */
const onLock = marksAround("*", "data-in-call");

function EndCallButton() {
  const since = useAppSelector((state) => state.callStartTimer);
  const clock = useCallClock(since);
  return (
    <AppButton
      ref={onLock}
      compact
      variant="danger"
      iconName="call-end"
      className={styles.call}
      onClick={() => emitLocalEvent(EListners.callListners, { type: "endCallV2" })}
    >
      {translateText("END_CALL")}
      {since && <time>{clock}</time>}
    </AppButton>
  );
}

/** Whose call it is stays behind the lock. A call that goes on there can be ended without the PIN. */
export function LockedCall() {
  const waiting = useStore(callState, (state) => state.isIncomingCallData);
  const isInCall = useIsInCall();
  if (isInCall) return <EndCallButton />;
  if (!waiting) return null;
  return (
    <p role="alert" className={styles.ringing}>
      <Icon name={waiting.isAudioCall ? "Call" : "VideoCall"} />
      {translateText("CALL_WAITS_FOR_PIN")}
    </p>
  );
}
