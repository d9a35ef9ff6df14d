/*
 * Shows a fixed message that account recovery is being set up, either as a bare panel or inside a
 * screen whose header leads back.
 */
import { translateText } from "@/core/texts";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useLeave } from "@/ui/shell/navigation/place";
import styles from "./widgets.module.css";

/**
 * Declaration merging adds this name to the shared `ModalProps`. The name has to stay unique
 * there, since a second declaration with another type wouldn't compile.
 */
declare module "@/core/modals" {
  interface ModalProps {
    AccountRecoveryMain: { callBack(): void };
  }
}

export function AccountRecoveryMain() {
  return (
    <div className={styles.recovery}>
      <Engraving icon="PrivacyIcon" />
      <h2>{translateText("SETTING_UP_ACCOUNT_RECOVERY")}</h2>
      <p>{translateText("SETTING_UP_ACCOUNT_RECOVERY_TEXT")}</p>
      <p className="secondary">{translateText("WE_RESPECT_YOUR_PRIVACY")}</p>
    </div>
  );
}

export function AccountRecoveryMainScreen() {
  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={useLeave()} />
      <ScrollArea>
        <AccountRecoveryMain />
      </ScrollArea>
    </Screen>
  );
}
