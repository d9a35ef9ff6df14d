/*
 * Offers the three answers to a call that rings: decline, decline and write, or accept. Declining
 * and accepting go straight to the call's controls, while writing holds its own button disabled
 * until it is done.
 */
import { type MouseEvent, useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { answerCall, declineCall } from "@/calls/controls";
import type { Call } from "@/calls/currentCall";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { notePress } from "@/ui/kit/gestures/doubleTap";
import { CallButton } from "./CallButton";
import styles from "./controls.module.css";
import { declineAndWrite } from "./declineAndWrite";

export function AnswerBar({ call }: { call: Call }) {
  const [isWriting, setWriting] = useState(false);

  async function write(): Promise<void> {
    setWriting(true);
    // The failure is caught and shown here, so the line after it runs either way and the button
    // can be pressed again.
    await declineAndWrite(call).catch((error: unknown) =>
      alertFailure("Writing to a caller", error),
    );
    setWriting(false);
  }

  function accept(event: MouseEvent): void {
    // `CallBar` puts its button for hanging up where this one was, and ignores a second tap there.
    // Noting the press lets a double tap on accept count as one, instead of ending the call just
    // taken.
    notePress(event);
    device.vibration.smallVibrate("keyTap");
    inBackground("Answering a call", answerCall());
  }

  return (
    <div className={styles.answer}>
      <CallButton
        name="call-end"
        label={translateText("DECLINE")}
        look="end"
        isLabelled
        onClick={declineCall}
      />
      <CallButton
        name="Message"
        label={translateText("DECLINE_AND_WRITE")}
        isLabelled
        className={styles.small}
        disabled={isWriting}
        onClick={write}
      />
      <CallButton
        name="CallSelected"
        label={translateText("ACCEPT_CALL")}
        look="accept"
        isLabelled
        onClick={accept}
      />
    </div>
  );
}
