/*
 * Shows the agreement on a scrollable screen, either to be read or to be agreed to. When consent
 * is asked for, the back arrow and the button both answer through `callback`, and nothing here
 * closes the screen. Otherwise the back arrow simply leaves.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useLeave } from "@/ui/shell/navigation/place";
import { AgreementText } from "./AgreementText";
import styles from "./agreement.module.css";

declare module "@/core/modals" {
  interface ModalProps {
    /** With `showButton` it asks for consent, and the opener closes it in `callback`. */
    UserAgreementModal: { showButton?: boolean; callback?(answer: "AGREED" | ""): void };
  }
}

/**
 * An empty answer means that the person went back without agreeing. `showButton` needs a
 * `callback`, since both controls do nothing else.
 */
export function UserAgreementModal({ showButton, callback }: PropsOfModal<"UserAgreementModal">) {
  const leave = useLeave();
  return (
    <Screen>
      <SettingHeaderComponent
        title={translateText("END_USER_LICENSE_AGREEMENT")}
        onBack={showButton ? () => callback?.("") : leave}
      />
      <ScrollArea>
        <AgreementText />
      </ScrollArea>
      {showButton && (
        <AppButton className={styles.agree} onClick={() => callback?.("AGREED")}>
          {translateText("AGREE_AND_CONTINUE")}
        </AppButton>
      )}
    </Screen>
  );
}

/**
 * Passes no props, so there is no button, and back leaves.
 */
export function UserAgreementModalParentNavigator() {
  return <UserAgreementModal />;
}
