import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { useIsInCall } from "@/core/state/calls";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { useCallClock } from "@/ui/shell/overlays/useCallClock";
import styles from "./PinPanel.module.css";

function EndCallButton() {
  const since = useAppSelector((state) => state.callStartTimer);
  const clock = useCallClock(since);
  return (
    <AppButton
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

/** A call that goes on behind the lock can be ended without the PIN. */
export function LockedCall() {
  return useIsInCall() && <EndCallButton />;
}
