import { useState } from "react";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { CheckRow } from "./CheckRow";
import styles from "./dialogs.module.css";

export type DeviceLogoutAction = { action: "CLOSE" } | { action: "CONFIRM"; isDeleteData: boolean };

declare module "@/core/modals" {
  interface ModalProps {
    /** The opener closes the dialog when it is called back. */
    ConfirmDeviceLogoutModel: { deviceName: string; callBack(answer: DeviceLogoutAction): void };
  }
}

export function ConfirmDeviceLogoutModel({
  deviceName,
  callBack,
}: PropsOfModal<"ConfirmDeviceLogoutModel">) {
  const [isDeleteData, setDeleteData] = useState(false);
  return (
    <Screen>
      <SettingHeaderComponent hideBorder onBack={() => callBack({ action: "CLOSE" })} />
      <ScrollArea tabIndex={0} className={styles.body}>
        <Engraving icon="LinkDevice" className={styles.picture} />
        <div>
          <h1>{translateText("ALREADY_LOGGED_IN")}</h1>
          <p className={styles.note}>{translateText("ONCE_LOGIN_HERE")}</p>
        </div>
        {deviceName && (
          <dl className={styles.plate}>
            <dt className={styles.note}>{translateText("DEVICE")}</dt>
            <dd className={styles.device}>{deviceName}</dd>
          </dl>
        )}
      </ScrollArea>
      <div className={styles.footer}>
        <CheckRow
          label={translateText("DELETE_ALL_MY_MESSAGES")}
          isOn={isDeleteData}
          onChange={setDeleteData}
        />
        <AppButton onClick={() => callBack({ action: "CONFIRM", isDeleteData })}>
          {translateText("CONFIRM")}
        </AppButton>
      </div>
    </Screen>
  );
}
