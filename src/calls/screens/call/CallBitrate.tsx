/*
 * Shows support the live figures of a call, with a button below them that unfolds the collected
 * log lines. Traffic figures come from the callSpeed store and stream settings from callState;
 * both are turned into one table of labelled texts before drawing. CallBitrate doesn't ask who is
 * looking: mayDiagnose holds that rule, and whoever renders the panel has to call it first.
 */
import { useState } from "react";
import { callDebugLogs } from "@/calls/device/debugLog";
import { callSpeed } from "@/calls/quality/speed";
import { currentUserNumber } from "@/core/account";
import { useStore } from "@/core/createStore";
import { globalState } from "@/core/globalState";
import { isSpecialNumber } from "@/core/helpers/people";
import { callState } from "@/core/state/calls";
import { checkIfSpecificYarvoUser } from "@/services/checks/access";
import styles from "./caller.module.css";

export const mayDiagnose = () =>
  checkIfSpecificYarvoUser(globalState.specificNumbersAccess) ||
  isSpecialNumber(currentUserNumber(), true);

/** A call that the app runs itself leaves no logs. */
function DebugLogs() {
  const logs = useStore(callDebugLogs);
  const [isOpen, setOpen] = useState(false);
  // Both hooks stand above this return, because React needs the same hooks in the same order at
  // each render, with or without logs.
  if (logs.length === 0) return null;
  return (
    <>
      <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        callDebugLogs
      </button>
      {isOpen && <pre>{logs.join("\n")}</pre>}
    </>
  );
}

/** What support reads out of a running call. */
export function CallBitrate() {
  const { mine, other, localTransportPolicy, remoteTransportPolicy } = useStore(callSpeed);
  const { streamWidth, streamFrameRate, streamMaxBitrate, ...settings } = useStore(callState);
  // The keys are at once the labels on the screen and the React keys, so renaming one changes what
  // support reads. A side that has no measurement yet counts as 0.
  const lines = {
    downloading: `${other?.bitrate ?? 0} kbit/s`,
    uploading: `${mine?.bitrate ?? 0} kbit/s`,
    totalBytesSentInMb: `${mine?.total ?? 0} mbs`,
    totalBytesReceivedInMb: `${other?.total ?? 0} mbs`,
    videoQuality: `${streamWidth?.dimWidth}x${streamWidth?.dimHeight} : ${streamFrameRate?.frValue}fps`,
    videobitrate: `${streamMaxBitrate?.brValue} bits per second`,
    streamResolutionScale: settings.streamResolutionScale?.rsValue,
    localtransportPolicy: localTransportPolicy,
    remotetransportPolicy: remoteTransportPolicy,
    connectedServer: settings.iceServerType,
  };
  return (
    <div className={styles.details} data-testid="videoCalling_CallBitrate">
      <dl>
        {Object.entries(lines).map(([label, value]) => (
          <div key={label}>
            <dt>{label}: </dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <DebugLogs />
    </div>
  );
}
