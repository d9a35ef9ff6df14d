import type { PropsOfModal } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { handleThemCallback } from "@/services/device/restart";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { ModalCard } from "@/ui/shell/modals/ModalCard";
import styles from "./wallpapers.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    /** The opener closes it. */
    ThemePopup: { callBack?(): void };
  }
}

/** Invites a person to the chat theme screen. */
export function ThemePopup({ callBack }: PropsOfModal<"ThemePopup">) {
  function open(): void {
    navigationEmit({
      type: "navigate",
      routeName: Screens.SelectWallpaper,
      params: { callBack: handleThemCallback, fromThemePopupScreen: true },
    });
    callBack?.();
  }

  return (
    <ModalCard className={styles.popup} onPressOutside={callBack}>
      <IconButton
        name="Cross-01"
        label={translateText("CLOSE")}
        className={styles.close}
        onClick={() => callBack?.()}
      />
      <Engraving icon="ChangeTheme" size={180} />
      <h2>{translateText("MAKE_IT_YOUR_WAY_WITH_THEMES")}</h2>
      <p>{translateText("CUSTOMIZE_YOUR_CHAT_SCREEN")}</p>
      <AppButton onClick={open}>{translateText("SET_YOUR_THEME_NOW")}</AppButton>
      <p className={styles.later}>{translateText("OR_GO_TO_SETTINGS_FOR_THEME")}</p>
    </ModalCard>
  );
}
