/*
 * Asks the caller what to leave for somebody who couldn't be reached: a text, a video, a voice
 * message, another call or nothing. The screen is either choosing or recording, and while
 * recording VoiceMessage takes its place entirely. The owner learns through onClose how things
 * stand: true ends the question, false says that it goes on with a recording.
 */
import { useState } from "react";
import type { CallPerson } from "@/calls/currentCall";
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Screen } from "@/ui/kit/frame/Screen";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import { Logo } from "@/ui/kit/marks/Brand";
import { ECALLSTATES } from "@/wire/enums";
import { friendProfileFrom } from "@/wire/records/friend";
import { CallButton } from "../call/CallButton";
import stage from "../call/stage.module.css";
import { useTappedStage } from "../useCallStage";
import { CalledPerson } from "./CalledPerson";
import styles from "./followUp.module.css";
import { callBack, leaveText, leaveVideo, leaveVoice, mayLeaveVoice } from "./leave";
import { VoiceMessage } from "./VoiceMessage";

interface CallNotAnsweredProps {
  otherUser: CallPerson;
  /** Calling again makes a call of the same kind. */
  isAudio?: boolean;
  /**
   * An empty text counts as none, and the general one is shown.
   */
  notAnsweredText?: string;
  /** True once there is nothing more to do here. */
  onClose(isFinished: boolean): void;
}

/** The caller's question what to do, when somebody doesn't answer, is busy or takes no such calls. */
export function CallNotAnswered(props: CallNotAnsweredProps) {
  const { otherUser, isAudio = true, notAnsweredText, onClose } = props;
  // The steps in leave work on this profile, and its allowCalls decides whether calling again is
  // offered. The screens themselves go on showing otherUser.
  const friend = friendProfileFrom({ ...otherUser });
  const [isRecording, setRecording] = useState(false);
  useTappedStage(isRecording ? "recording" : "choosing");

  // Gives back a handler and runs nothing yet. When pressed, the owner is told first, so the
  // question is already given up when the step starts a call or opens something else.
  const thenClose = (step: () => void) => () => {
    onClose(true);
    step();
  };

  // Unlike the other choices this one may keep the question open. If mayLeaveVoice agrees, the
  // recorder opens and onClose gets false; if it refuses, no recorder opens and onClose gets true.
  function recordVoice(): void {
    const isAccepted = mayLeaveVoice(friend);
    setRecording(isAccepted);
    onClose(!isAccepted);
  }

  // Each entry holds icon, label and handler. The icon name is also the React key, so no two
  // choices may share one.
  const choices: [IconName, string, () => void][] = [
    ["MessagesCNA", translateText("LEAVE_TEXT"), thenClose(() => leaveText(friend))],
    ["VideoCNA", translateText("LEAVE_VIDEO"), thenClose(() => leaveVideo(friend))],
    ["MicCNA", translateText("LEAVE_VOICE"), recordVoice],
  ];

  // Closing the recorder only leads back to the choices, without a word to the owner. Sending a
  // take ends the question first and then leaves the message.
  if (isRecording) {
    return (
      <VoiceMessage
        otherUser={otherUser}
        onClose={() => setRecording(false)}
        onSend={(take) => thenClose(() => leaveVoice(friend, take))()}
      />
    );
  }
  // Calling again is withheld only where allowCalls is DISABLED; any other setting leaves the
  // button, and isAudio then decides the kind of call.
  return (
    <Screen
      background="call"
      className={classNames(stage.stage, stage.followUp)}
      data-testid="callNotAnswered"
    >
      <header className={styles.header}>
        <Logo size={30} />
      </header>
      <div className={stage.middle}>
        <CalledPerson person={otherUser} />
        <p className={styles.status} role="status">
          {notAnsweredText || translateText("CALL_NOT_ANSWRED")}
        </p>
        <section className={styles.card}>
          <h2>{translateText("WANT_TO_LEAVE_A_QUICK_MESSAGE")}</h2>
          <div className={styles.choices}>
            {choices.map(([icon, label, onClick]) => (
              <button key={icon} type="button" className={styles.choice} onClick={onClick}>
                <Icon name={icon} size={26} />
                {label}
              </button>
            ))}
          </div>
        </section>
      </div>
      <div className={styles.bottom}>
        {friend.allowCalls !== ECALLSTATES.DISABLED && (
          <CallButton
            name="CallSelected"
            look="accept"
            isLabelled
            label={translateText("CALL_AGAIN")}
            onClick={thenClose(() => callBack(friend, isAudio))}
          />
        )}
        <CallButton
          name="Cross-01"
          isLabelled
          label={translateText("CLOSE")}
          onClick={() => onClose(true)}
        />
      </div>
    </Screen>
  );
}
