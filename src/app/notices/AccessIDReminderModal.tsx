import { currentUserNumber } from "@/core/account";
import type { PropsOfModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { ModalCard } from "@/ui/shell/modals/ModalCard";
import styles from "./info.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    /** The opener closes it. */
    AccessIDReminderModal: { callBack(): void };
  }
}

const PAUSE_MS = 72 * 60 * 60 * 1000;

/** Invites to choose a theme. Only the main button puts the next reminder off. */
export function AccessIDReminderModal({ callBack }: PropsOfModal<"AccessIDReminderModal">) {
  function accept(): void {
    prefs.ACCESS_ID_REMINDER_TIME.of(currentUserNumber()).set(getAccurateTime() + PAUSE_MS);
    callBack();
  }

  return (
    <ModalCard
      className={styles.card}
      title={translateText("MAKE_IT_YOUR_WAY_WITH_THEMES")}
      message={translateText("CUSTOMIZE_YOUR_CHAT_SCREEN")}
      buttons={<AppButton onClick={accept}>{translateText("SET_YOUR_THEME_NOW")}</AppButton>}
    >
      <Engraving icon="ChangeTheme" size={96} className={styles.emblem} />
      <p className={styles.aside}>{translateText("OR_GO_TO_SETTINGS_FOR_THEME")}</p>
      <IconButton
        name="close"
        size={18}
        label={translateText("CLOSE")}
        className={styles.close}
        onClick={callBack}
      />
    </ModalCard>
  );
}
