import { type MouseEvent, useState } from "react";
import { alertFailure } from "@/api/tellFailure";
import { answerCall, declineCall } from "@/calls/controls";
import type { CallPerson } from "@/calls/currentCall";
import { writeTo } from "@/contacts/lookup/cardActions";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { checkIfFriends } from "@/messaging/friends/lookup";
import { notePress } from "@/ui/kit/gestures/doubleTap";
import { CallButton } from "./CallButton";
import styles from "./controls.module.css";

/** The phone goes on ringing unless the chat opens: the caller's settings may admit no message. */
async function declineAndWrite(userNumber: string): Promise<void> {
  const { user } = await checkIfFriends(userNumber);
  await writeTo(user, declineCall);
}

export function AnswerBar({ person }: { person: CallPerson }) {
  const [isWriting, setWriting] = useState(false);

  async function write(): Promise<void> {
    setWriting(true);
    await declineAndWrite(person.userNumber).catch((error: unknown) =>
      alertFailure("Writing to a caller", error),
    );
    setWriting(false);
  }

  function accept(event: MouseEvent): void {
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
        label={translateText("ACCEPT")}
        look="accept"
        isLabelled
        onClick={accept}
      />
    </div>
  );
}
