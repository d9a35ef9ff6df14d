/*
 * Lets the signed-in person leave the account, showing its number so that it can be noted first.
 * Confirming runs in a fixed order: a question that may still be declined, then the busy state,
 * then the sign-out with the choice about remembering. A linked device gets another question and
 * no such choice. `callBack` serves only the way back.
 */
import { useState } from "react";
import { currentUserNumber } from "@/core/account";
import type { PropsOfModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Logo } from "@/ui/kit/marks/Brand";
import { askToSignOut } from "./askToSignOut";
import { CheckRow } from "./CheckRow";
import styles from "./dialogs.module.css";
import { QuonPlate } from "./QuonPlate";
import { signOut } from "./signOut";

declare module "@/core/modals" {
  interface ModalProps {
    SignoutModal: { callBack(): void };
  }
}

export function SignOutModal({ callBack }: PropsOfModal<"SignoutModal">) {
  // Read once, on the first render, so the number shown stays the same even if the current account
  // changes during the sign-out.
  const [quon] = useState(currentUserNumber);
  // It keeps nothing, and needs the phone to come back.
  const [isLinked] = useState(() => prefs.IS_LINKED_DEVICE.of(quon).get());
  // Starts as false on a linked device, where no row is shown to change it, so `signOut` then also
  // drops the account from the remembered ones.
  const [remember, setRemember] = useState(!isLinked);
  const [isSigningOut, setSigningOut] = useState(false);

  async function confirm(): Promise<void> {
    const question = isLinked ? "LEAVE_LINKED_DEVICE_QUESTION" : "ARE_YOU_SURE_YOU_WANT_TO_SIGNOUT";
    if (!(await askToSignOut(question))) return;
    // Set only after a yes, so a declined question leaves the dialog usable. From here on the
    // header has no way back.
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
