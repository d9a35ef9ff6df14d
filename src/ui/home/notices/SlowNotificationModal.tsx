/*
 * Tells a person once that notifications may be slow, and offers the way to their settings.
 * Whether it is due is decided when the component mounts; opening it marks it as shown for the
 * account, and each way of closing only changes local state.
 */
import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Dialog } from "@/ui/kit/layers/Dialog";
import { Engraving } from "@/ui/kit/marks/Engraving";
import styles from "./notices.module.css";

/**
 * A function, so that the account is looked up at each use and not once when the module loads.
 */
const shown = () => prefs.slowNotificationModalDisplayed.of(currentUserNumber());

function isDue(): boolean {
  // Both must hold, and the region counts in either case of letters.
  const isAffected =
    globalState.isSideLoadedApk && globalState.currentRegion.toLowerCase() === "cn";
  return isAffected && !shown().get();
}

/** Once for each account, where push services are hard to reach. */
export function SlowNotificationModal() {
  // `isDue` is passed, not called, so React asks it on the first render only. Setting the flag
  // below therefore doesn't shut the open dialog.
  const [isOpen, setOpen] = useState(isDue);
  const close = () => setOpen(false);
  useEffect(() => {
    // Marked on opening, not on closing, so an app that is quit with the dialog open won't show it
    // again.
    if (isOpen) shown().set(true);
  }, [isOpen]);

  function openSettings(): void {
    close();
    const params = { user: corvelService.get() };
    navigationEmit({ type: "navigate", routeName: Screens.NotificationSetting, params });
  }

  return (
    <Dialog
      insistent
      open={isOpen}
      label={translateText("SLOW_NOTIFICATION")}
      className={styles.slow}
      buttons={
        <AppButton onClick={openSettings}>{translateText("SLOW_NOTIFICATION_TEXT4")}</AppButton>
      }
      onClose={close}
    >
      <Engraving icon="Bell-01" size={110} className={styles.bell} />
      <h2>{translateText("SLOW_NOTIFICATION_TEXT1")}</h2>
      <p>{translateText("SLOW_NOTIFICATION_TEXT2", translateText("SLOW_NOTIFICATION"))}</p>
      <small>{translateText("SLOW_NOTIFICATION_TEXT3")}</small>
      <IconButton
        name="close"
        size={18}
        label={translateText("CLOSE")}
        className={styles.closeCard}
        onClick={close}
      />
    </Dialog>
  );
}
