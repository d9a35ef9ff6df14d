import type { Call } from "@/calls/currentCall";
import { useCallClock } from "@/ui/shell/overlays/useCallClock";
import styles from "./caller.module.css";
import { statusOf } from "./phrases";

const IN_MOTION: readonly Call["phase"][] = ["calling", "ringing", "connecting", "reconnecting"];

/** How the call stands; once people talk, for how long. */
export function CallStatus({ call }: { call: Call }) {
  const clock = useCallClock(call.since, call.phase !== "ended");
  const status = statusOf(call);
  return (
    <p
      data-moving={IN_MOTION.includes(call.phase) || undefined}
      data-testid="callStatus"
      className={styles.status}
    >
      {/* Always there: screen readers only announce changes to a region that they know already. */}
      <span role="status">{status}</span>
      {!status && <span role="timer">{clock}</span>}
    </p>
  );
}
