import { useState, useSyncExternalStore } from "react";
import { isShut, subscribeToLock } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { useStore } from "@/core/createStore";
import { emitLocalEvent } from "@/core/events";
import { callState } from "@/core/state/calls";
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
  const call = useStore(callState, (state) => state.answerdCall || state.isIncomingCallData);
  const isLocked = useSyncExternalStore(subscribeToLock, isShut);
  // The PIN takes up a call that waits for it, and the lock that leaves mustn't offer to end that.
  const [shown, setShown] = useState(call);
  if (isLocked && shown !== call) setShown(call);
  if (!shown) return null;
  if (shown === true) return <EndCallButton />;
  return (
    <p role="alert" className={styles.ringing}>
      <Icon name={shown.isAudioCall ? "Call" : "VideoCall"} />
      {translateText("CALL_WAITS_FOR_PIN")}
    </p>
  );
}
