/*
 * Explains notifications and offers one button, which asks the system for permission while that is
 * still possible and otherwise opens its settings. The prompt keeps the status it last read and
 * reports to its parent through `onPress`. The screen around it serves the route, passing neither
 * `onPress` nor the skip button.
 */
import { type ReactNode, useEffect, useState } from "react";
import { openSettings } from "@/core/permissions";
import { translateText } from "@/core/texts";
import {
  NotificationPermissions,
  PushNotificationService,
} from "@/services/push/pushNotificationService";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Engraving } from "@/ui/kit/marks/Engraving";
import { useLeave } from "@/ui/shell/navigation/place";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { InfoPage } from "../widgets/InfoPage";
import styles from "./permissions.module.css";

declare module "@/core/navigation" {
  interface RouteParams {
    notification: { isFromSetting?: boolean } | undefined;
  }
}

interface PromptProps {
  /** Offers to skip. */
  isFromLogin?: boolean;
  /** "ALLOW" follows the system's question, whatever the answer was. */
  onPress?: (action: "ALLOW" | "SKIP") => void;
  header?: ReactNode;
}

export function NotificationComponent({ isFromLogin, onPress, header }: PromptProps) {
  // Until the real status has arrived the button reads ENABLE, as if the system had not been asked
  // yet.
  const [status, setStatus] = useState<number>(NotificationPermissions.NOT_DETERMINED);
  useEffect(() => void PushNotificationService.hasPermissions().then(setStatus), []);
  // Any other status, granted or refused, sends the button to the settings.
  const canAsk = status === NotificationPermissions.NOT_DETERMINED;

  // The status is read anew after the system's question, so a refusal turns the button into the
  // way to the settings. The parent is told last and learns only that the question was put, not
  // its answer.
  async function enable(): Promise<void> {
    await PushNotificationService.init();
    setStatus(await PushNotificationService.hasPermissions());
    onPress?.("ALLOW");
  }

  const skip = <TextButton onClick={() => onPress?.("SKIP")}>{translateText("SKIP")}</TextButton>;
  return (
    <InfoPage header={header} foot={isFromLogin && skip}>
      <Engraving icon="Notification" />
      <h1>{translateText("NOTIFICATIONS_PERMISSION")}</h1>
      <p>{translateText("NOTIFICATION_TEXT")}</p>
      <AppButton className={styles.enable} onClick={canAsk ? () => void enable() : openSettings}>
        {translateText(canAsk ? "ENABLE" : "GO_TO_SETTINGS")}
      </AppButton>
    </InfoPage>
  );
}

export function NotificationScreen({ params }: ScreenProps<"notification">) {
  const leave = useLeave();
  const header = <SettingHeaderComponent title={translateText("NOTIFICATIONS")} onBack={leave} />;
  // Without `isFromSetting` no header is drawn, and with it the page has no back button of its
  // own.
  return <NotificationComponent header={params?.isFromSetting && header} />;
}
