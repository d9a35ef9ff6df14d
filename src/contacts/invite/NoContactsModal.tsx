/*
 * Tells somebody without contacts what to do next and lets them share an invite link on the spot,
 * with a loader on the button in the meantime.
 */
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { createShareUrl } from "@/services/links/sharing";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useBusy } from "@/ui/kit/useBusy";
import styles from "./invite.module.css";

/**
 * Goes back to the bottom of the stack, not one step, so the screens between are closed as well.
 */
const onGoBack = () => navigationEmit({ type: "poptotop" });

export function NoContactsModal() {
  // The wrapper is given the function itself and not a started promise, so it can raise the flag
  // around the whole call. `void` in the handler drops the promise, since a click handler has no
  // use for it.
  const [isSharing, whileSharing] = useBusy();
  return (
    <Screen>
      <SettingHeaderComponent
        hideBorder
        left={<IconButton name="Cross-01" label={translateText("CLOSE")} onClick={onGoBack} />}
      />
      <ScrollArea className={styles.page}>
        <Engraving icon="Messages" size={180} />
        <h1 className={styles.headline}>{translateText("NO_CONTACT_MODAL_1")}</h1>
        <p>
          {translateText("NO_CONTACT_MODAL_2")}
          <br />
          <strong>{translateText("NO_CONTACT_MODAL_4")}</strong>
        </p>
        <AppButton
          iconName="Link"
          isIconRight
          showLoader={isSharing}
          onClick={() => void whileSharing(createShareUrl)}
        >
          {translateText("INVITE_FRIENDS")}
        </AppButton>
        <p className={styles.label}>{translateText("NO_CONTACT_MODAL_6")}</p>
      </ScrollArea>
    </Screen>
  );
}
