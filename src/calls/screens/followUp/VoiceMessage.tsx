/*
 * Shows the screen on which a voice message is recorded, and turns the phases of one take into
 * buttons. The take owns the microphone, the file and the chat's draft, while this component only
 * follows its store and calls its methods. There are three ways out: Close discards, Send hands
 * the take to the parent, and anything else that unmounts the screen keeps the recording as the
 * chat's draft. That last path runs in an effect's cleanup, so it also covers an unmount that
 * nobody tapped for.
 */
import { useEffect, useState } from "react";
import type { CallPerson } from "@/calls/currentCall";
import { useStore } from "@/core/createStore";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { VoiceRecorderWaveComponent } from "@/ui/chat/media/voice/VoiceRecorderWaveComponent";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { Screen } from "@/ui/kit/frame/Screen";
import { Logo } from "@/ui/kit/marks/Brand";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { CallButton } from "../call/CallButton";
import stage from "../call/stage.module.css";
import { useTappedStage } from "../useCallStage";
import { CalledPerson } from "./CalledPerson";
import styles from "./followUp.module.css";
import { createVoiceTake, type VoiceTake } from "./voiceTake";

interface VoiceMessageProps {
  otherUser: CallPerson;
  onClose(): void;
  /**
   * Gets the take itself, not a path: the receiver finishes it through take.leave(), which decides
   * between message and draft.
   */
  onSend(take: VoiceTake): void;
}

/** Records a voice message for somebody who didn't answer. */
export function VoiceMessage({ otherUser, onClose, onSend }: VoiceMessageProps) {
  // The initializer runs once per mount, so a later change of otherUser would not start another
  // take.
  const [take] = useState(() => createVoiceTake(otherUser.userNumber));
  const { phase, seconds, path } = useStore(take);
  useTappedStage(phase);
  // Runs after Close and Send too. It does no harm there, because discard() and an earlier leave()
  // both empty the state, and leave() returns when it finds no path.
  useEffect(() => () => inBackground("Keeping a recording", take.leave()), [take]);

  const record = () => inBackground("Recording a voice message", take.record());

  // Discarding comes first: if the screen went with the take still full, the cleanup would store
  // it as a draft.
  function close(): void {
    take.discard();
    onClose();
  }

  // Unlike "Close", the back key may be a slip, so what is recorded is kept.
  useBackHandler(() => {
    // There is no discard here, so the cleanup stops a running recording and keeps it.
    onClose();
    return true;
  });

  // Send stays disabled while storing, since the path is set only in the ready phase. Delete works
  // already, as discard() makes the pending result void.
  return (
    <Screen
      background="call"
      className={classNames(stage.stage, stage.followUp)}
      data-testid="voiceMessage"
    >
      <header className={styles.header}>
        <IconButton
          name="Cross-01"
          label={translateText("CLOSE")}
          className={styles.close}
          onClick={close}
        />
        <Logo size={30} />
      </header>
      <div className={stage.middle}>
        <CalledPerson person={otherUser} />
        <p className={styles.status}>{translateText("VOICE_MESSAGE")}</p>
        <div className={styles.window}>
          {phase === "idle" ? (
            <button type="button" className={styles.start} onClick={record}>
              00:00
            </button>
          ) : (
            <VoiceRecorderWaveComponent
              seconds={seconds}
              shouldShowPlayer={phase !== "recording"}
              path={path}
            />
          )}
        </div>
      </div>
      <div className={styles.bottom}>
        {phase === "idle" && (
          <CallButton
            name="MicCNA"
            look="end"
            isLabelled
            label={translateText("RECORD")}
            className={styles.upright}
            onClick={record}
          />
        )}
        {phase === "recording" && (
          <CallButton
            name="StopCNA"
            isLabelled
            label={translateText("STOP")}
            onClick={() => inBackground("Stopping a recording", take.stop())}
          />
        )}
        {(phase === "storing" || phase === "ready") && (
          <>
            <CallButton
              name="Delete-01"
              isLabelled
              label={translateText("DELETE")}
              onClick={take.discard}
            />
            <CallButton
              name="SendCNA"
              look="accept"
              isLabelled
              label={translateText("SEND")}
              disabled={phase === "storing"}
              onClick={() => onSend(take)}
            />
          </>
        )}
      </div>
    </Screen>
  );
}
