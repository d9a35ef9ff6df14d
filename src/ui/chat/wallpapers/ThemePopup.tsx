/*
 * Shows a card that invites a person to choose a theme. Accepting it opens the wallpaper screen
 * and then tells the opener, while dismissing it just tells the opener.
 */
import type { PropsOfModal } from "@/core/modals";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { handleThemCallback } from "@/services/session/restart";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { ModalCard } from "@/ui/shell/modals/ModalCard";

/**
 * Adds this popup to the shared list of modals, from which `PropsOfModal` takes the type of its
 * props.
 */
declare module "@/core/modals" {
  interface ModalProps {
    /** The opener closes it. */
    ThemePopup: { callBack?(): void };
  }
}

interface InvitationProps {
  onAccept(): void;
  onClose(): void;
}

/**
 * Knows nothing of modals or navigation; both ways out are left to whoever draws it.
 */
export function ThemeInvitation({ onAccept, onClose }: InvitationProps) {
  return (
    <ModalCard
      icon="ChangeTheme"
      title={translateText("MAKE_IT_YOUR_WAY_WITH_THEMES")}
      message={translateText("CUSTOMIZE_YOUR_CHAT_SCREEN")}
      buttons={<AppButton onClick={onAccept}>{translateText("SET_YOUR_THEME_NOW")}</AppButton>}
      note={translateText("OR_GO_TO_SETTINGS_FOR_THEME")}
      onClose={onClose}
      onPressOutside={onClose}
    />
  );
}

/** Invites a person to the chat theme screen. */
export function ThemePopup({ callBack }: PropsOfModal<"ThemePopup">) {
  const close = () => callBack?.();

  function open(): void {
    // The screen gets its own callback, apart from the one that closes this popup.
    navigationEmit({
      type: "navigate",
      routeName: Screens.SelectWallpaper,
      params: { callBack: handleThemCallback, fromThemePopupScreen: true },
    });
    close();
  }

  return <ThemeInvitation onAccept={open} onClose={close} />;
}
