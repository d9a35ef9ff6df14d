import { useState } from "react";
import { apiService } from "@/api";
import { limitText } from "@/api/refusalText";
import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import type { PropsOfModal } from "@/core/modals";
import { type TextKey, translateText } from "@/core/texts";
import { device } from "@/device";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBusy } from "@/ui/kit/useBusy";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { useStillHere } from "@/ui/shell/navigation/useStillHere";
import { passwordDigest } from "@/wire/digest";
import styles from "../login/login.module.css";
import { useFocusedField } from "../login/pages/AccountPages";
import { EntryPage } from "../login/pages/EntryPage";
import { PasswordTextInput } from "../widgets/PasswordTextInput";
import { QuestionPicture } from "../widgets/QuestionPicture";

declare module "@/core/modals" {
  interface ModalProps {
    ChangePinAlert: {
      /** With "ok" comes the password's digest, the proof for a new PIN. */
      callBack(result: "ok" | "close", digest?: string): void;
      /** The signed-in account, unless given. */
      userNumber?: string;
      /** What the password is asked for: a new PIN, unless given. */
      reason?: TextKey;
    };
  }
}

/** Has the server check the account's password, before a forgotten PIN is replaced or the password is asked for at each start. */
export function ChangePinAlert({ callBack, ...props }: PropsOfModal<"ChangePinAlert">) {
  const [password, setPassword] = useState("");
  const [isBusy, whileBusy] = useBusy();
  const isStillHere = useStillHere();
  useBackHandler(() => {
    callBack("close");
    return true;
  });

  async function verify(): Promise<void> {
    if (!password.trim()) return plainAlerts.show(translateText("ALERT6"));
    try {
      const userNumber = (props.userNumber ?? currentUserNumber()).trim();
      const Password = await passwordDigest(userNumber, password);
      const udid = device.info.uniqueId;
      const reply = await apiService.verifyPasswordForForgotPin({ userNumber, Password, udid });
      // Over the lock, somebody else may hold the phone by now.
      if (!isStillHere()) return;
      if (reply.status === "ok") callBack("ok", Password);
      else plainAlerts.show(limitText(reply.data) ?? translateText("ALERT31"));
    } catch (error) {
      alertFailure("Checking the password", error);
    }
  }

  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={() => callBack("close")} />
      <EntryPage isComplete isBusy={isBusy} onContinue={() => void whileBusy(verify)}>
        <QuestionPicture icon="RequirePassword" />
        <h1>{translateText("ENTER_YOUR_PASSWORD")}</h1>
        <p className={styles.explanation}>
          {translateText(props.reason ?? "TO_CHANGE_YOUR_PIN_ENTER_YOUR_PASSWORD_FIRST")}
        </p>
        <div ref={useFocusedField()} className={styles.entry}>
          <PasswordTextInput
            placeHolder="CURRENT_PASSWORD"
            showPasswordIcon
            value={password}
            readOnly={isBusy}
            callback={setPassword}
          />
        </div>
      </EntryPage>
    </Screen>
  );
}
