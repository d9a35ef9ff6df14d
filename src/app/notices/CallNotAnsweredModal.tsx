/*
 * Tells the caller that the other person takes no audio or video calls, as `isAudio` has it, and
 * shows that person's avatar. It closes nothing itself: the button calls the opener's
 * `closeCallback`.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { ModalCard } from "@/ui/shell/modals/ModalCard";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./info.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    CallNotAnsweredModal: { isAudio: boolean; otherUser: FriendProfile; closeCallback(): void };
  }
}

export function CallNotAnsweredModal(props: PropsOfModal<"CallNotAnsweredModal">) {
  const { isAudio, otherUser, closeCallback } = props;
  // A contact goes by `userName`, anybody else by `userAlias`. The name fills the placeholder of
  // whichever title is chosen below.
  const name = otherUser.isInMyContacts ? otherUser.userName : otherUser.userAlias;
  return (
    <ModalCard
      className={styles.card}
      title={translateText(
        isAudio ? "NOT_ACCEPTING_AUDIO_CALLS" : "NOT_ACCEPTING_VIDEO_CALLS",
        name,
      )}
      buttons={<AppButton onClick={() => closeCallback()}>{translateText("CLOSE")}</AppButton>}
    >
      <FirstCharComponent user={otherUser} size={72} className={styles.emblem} />
    </ModalCard>
  );
}
