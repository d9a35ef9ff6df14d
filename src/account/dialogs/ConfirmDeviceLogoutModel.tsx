import { useState } from "react";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { askToErase } from "./askToErase";
import { CheckRow } from "./CheckRow";
import styles from "./dialogs.module.css";

export type DeviceLogoutAction = { action: "CLOSE" } | { action: "CONFIRM"; isDeleteData: boolean };

declare module "@/core/modals" {
  interface ModalProps {
    /** The opener closes the dialog when it is called back. */
    ConfirmDeviceLogoutModel: {
      deviceName: string;
      /** It is a linked one, which loses its chats whatever the person wants. */
      isLinked: boolean;
      /** The backup opens here only once the new PIN was entered there. */
      needsNewPin: boolean;
      /** Whether the backup is known to have all that is on that device. May take some seconds. */
      isAllStored(): Promise<boolean>;
      /** Asked after that: whether the PIN doesn't open the backup. */
      needsWords(): boolean;
      callBack(answer: DeviceLogoutAction): void;
    };
  }
}

export function ConfirmDeviceLogoutModel({
  deviceName,
  isLinked,
  needsNewPin,
  isAllStored,
  needsWords,
  callBack,
}: PropsOfModal<"ConfirmDeviceLogoutModel">) {
  const [isDeleteData, setDeleteData] = useState(false);

  /** Whoever says no is still here, and may open the app on that device, which stores the rest. */
  async function confirm(): Promise<void> {
    const isSure =
      !isDeleteData ||
      (await withMainSpinner(isAllStored)) ||
      (await askToErase({ needsWords: needsWords() }));
    if (isSure) callBack({ action: "CONFIRM", isDeleteData });
  }

  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={() => callBack({ action: "CLOSE" })} />
      <ScrollArea tabIndex={0} className={styles.body}>
        <Engraving icon="LinkDevice" className={styles.picture} />
        <div>
          <h1>{translateText("ALREADY_LOGGED_IN")}</h1>
          <p className={styles.note}>
            {translateText(isLinked ? "LOGIN_ERASES_LINKED" : "ONCE_LOGIN_HERE")}
          </p>
        </div>
        {needsNewPin && <p>{translateText("ENTER_NEW_PIN_THERE")}</p>}
        {deviceName && (
          <dl className={styles.plate}>
            <dt className={styles.note}>{translateText("DEVICE")}</dt>
            <dd className={styles.device}>{deviceName}</dd>
          </dl>
        )}
      </ScrollArea>
      <div className={styles.footer}>
        {!isLinked && (
          <CheckRow
            label={translateText("DELETE_ALL_MY_MESSAGES")}
            isOn={isDeleteData}
            onChange={setDeleteData}
          />
        )}
        <AppButton onClick={() => void confirm()}>{translateText("CONFIRM")}</AppButton>
      </div>
    </Screen>
  );
}
