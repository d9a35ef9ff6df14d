/*
 * Wraps the follow-up question as a modal, with a text that names the person and the kind of call
 * not accepted.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import type { FriendProfile } from "@/wire/records/friend";
import { nameOf } from "../call/phrases";
import { CallNotAnswered } from "./CallNotAnswered";

/**
 * Adds the modal to the shared ModalProps, from which PropsOfModal below takes its type by this
 * name.
 */
declare module "@/core/modals" {
  interface ModalProps {
    CallNotAnsweredModal: { isAudio: boolean; otherUser: FriendProfile; closeCallback(): void };
  }
}

/** In place of a call to somebody who takes none of this kind. */
export function CallNotAnsweredModal(props: PropsOfModal<"CallNotAnsweredModal">) {
  const { isAudio, otherUser, closeCallback } = props;
  const text = isAudio ? "NOT_ACCEPTING_AUDIO_CALLS" : "NOT_ACCEPTING_VIDEO_CALLS";
  // The false that arrives when a voice recording begins is ignored; closing on it would take the
  // recorder away too.
  return (
    <CallNotAnswered
      otherUser={otherUser}
      isAudio={isAudio}
      notAnsweredText={translateText(text, nameOf(otherUser))}
      onClose={(isFinished) => isFinished && closeCallback()}
    />
  );
}
