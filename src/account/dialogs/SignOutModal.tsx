import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Logo } from "@/ui/kit/marks/Brand";
import { askToSignOut } from "./askToSignOut";
import { CheckRow } from "./CheckRow";
import styles from "./dialogs.module.css";
import { isLinkedHere } from "./linkedHere";
import { QuonPlate } from "./QuonPlate";
import { signOut } from "./signOut";

declare module "@/core/modals" {
  interface ModalProps {
    SignoutModal: { callBack(): void };
  }
}

export function SignOutModal({ callBack }: PropsOfModal<"SignoutModal">) {
  const [quon] = useState(currentUserNumber);
  const [isLinked] = useState(isLinkedHere);
  const [remember, setRemember] = useState(true);
  const [isSigningOut, setSigningOut] = useState(false);

  async function confirm(): Promise<void> {
    if (!(await askToSignOut("ARE_YOU_SURE_YOU_WANT_TO_SIGNOUT"))) return;
    setSigningOut(true);
    await signOut(remember);
  }

  return (
    <Screen>
      <SettingHeaderComponent hideBorder showText onBack={isSigningOut ? undefined : callBack} />
      <ScrollArea className={styles.body}>
        <Logo size={70} className={styles.logo} />
        <QuonPlate label={translateText("SIGNING_OUT_OF_QUON")} quon={quon} />
      </ScrollArea>
      <div className={styles.footer}>
        {!isLinked && (
          <CheckRow
            label={translateText("REMEMBER_ME_ON_THIS_DEVICE")}
            isOn={remember}
            onChange={setRemember}
          />
        )}
        <AppButton showLoader={isSigningOut} onClick={() => void confirm()}>
          {translateText("SIGN_OUT")}
        </AppButton>
        {!isLinked && (
          <p className={styles.note}>{translateText("PLEASE_REMEMBER_TO_SAVE_QUON")}</p>
        )}
      </div>
    </Screen>
  );
}
