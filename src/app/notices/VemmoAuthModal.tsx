/*
 * Asks the person to accept or refuse the companion app's sign-in, naming the formatted number of
 * the current account. Both buttons go through `answer`, which passes the choice to
 * `answerCompanionSignIn`.
 */
import { currentUserNumber } from "@/core/account";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { answerCompanionSignIn } from "@/services/links/companion";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { classNames } from "@/ui/kit/classNames";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { formatNumber } from "@/wire/numbers";
import styles from "./info.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    /** `url` is the companion app's request. The answer never goes there. */
    vemmoAuthModal: { url: string; onClose(): void };
  }
}

/** Asks whether the companion app may learn who is signed in. */
export function VemmoAuthModal({ onClose }: PropsOfModal<"vemmoAuthModal">) {
  // Returns a handler instead of answering: `answer(true)` in the markup only prepares the click,
  // or every render would send an answer.
  const answer = (isAccepted: boolean) => () => {
    // A falsy result leaves the dialog open, so the person can press again.
    if (answerCompanionSignIn(isAccepted)) onClose();
  };
  return (
    <div className={classNames(styles.notice, styles.centred)}>
      <Engraving icon="PrivacyIcon" size={96} />
      <h2>{translateText("AUTHENTICATION")}</h2>
      <p>{translateText("AUTHENTICATE_VEMMO_TEXT", formatNumber(currentUserNumber()))}</p>
      <div className={styles.pair}>
        <AppButton variant="soft" onClick={answer(false)}>
          {translateText("NOT_NOW")}
        </AppButton>
        <AppButton onClick={answer(true)}>{translateText("ACCEPT")}</AppButton>
      </div>
    </div>
  );
}
