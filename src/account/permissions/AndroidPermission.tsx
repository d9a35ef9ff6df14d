/*
 * Shows a switch for each missing permission and asks the system for those left on when the
 * header's button is pressed. The rules for the choices live in `permissionChoices`; this page
 * holds their state and acts on the system's answers. A press either stays on the page with a
 * warning or leaves it for the avatar page or the messages. Leaving is possible without every
 * permission, but not before the user was told what is missing.
 */
import { useEffect, useState } from "react";
import { alertService } from "@/core/alerts";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { openSettings, takePermissions } from "@/core/permissions";
import { translateText } from "@/core/texts";
import type { PermissionName } from "@/device";
import { addScreenLogToServer } from "@/services/server/activity";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Screen, ScrollArea } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { Block, SettingSwitch } from "@/ui/kit/rows/SettingListItem";
import type { ScreenProps } from "@/ui/shell/navigation/screenProps";
import { firstChoices, needsWarning, switched, toAskFor, warnedOf } from "./permissionChoices";
import styles from "./permissions.module.css";

/**
 * Adds this route to the shared map of route parameters, which is how
 * `ScreenProps<"androidPermissions">` gets its type.
 */
declare module "@/core/navigation" {
  interface RouteParams {
    androidPermissions:
      | { permissionsToTake?: readonly PermissionName[] | null; isFromRegister?: boolean }
      | undefined;
  }
}

/**
 * The keys are the permission names that the list is drawn from. A name without an entry here
 * would break the page, as its row is read without a check.
 */
const ROWS = {
  camera: { icon: "Cam", title: "CAMERA", text: "CAMERA_PERMISSIONS_TEXT" },
  microphone: { icon: "Mic", title: "MICROPHONE", text: "MICROPHONE_PERMISSIONS_TEXT" },
  storage: { icon: "Image-01", title: "FILES_MEDIA", text: "FILES_MEDIA_PERMISSIONS_TEXT" },
  notifications: {
    icon: "Notification",
    title: "ALLOW_NOTIFICATION",
    text: "ALLOW_NOTIFICATION_PERMISSION",
  },
} as const;

/**
 * For a permission that the system won't ask about again: only its settings can still grant it.
 * Declining the dialog does nothing.
 */
async function offerSettings(): Promise<void> {
  const wantsSettings = await alertService.ask({
    title: "Yarvo",
    message: translateText("MIC_CAMERA_FILES_PERMISSION_TEXT"),
    confirmText: translateText("GO_TO_SETTINGS"),
  });
  if (wantsSettings) openSettings();
}

/** Lists the permissions that are still missing, and asks for those that are switched on. */
export function AndroidPermission({ params = {} }: ScreenProps<"androidPermissions">) {
  // The parameters are read for the first render only; from then on the choices are the user's.
  const [choices, setChoices] = useState(() => firstChoices(params.permissionsToTake ?? []));
  const [isAsking, setAsking] = useState(false);
  // `void` drops the promise, because an effect may return nothing but a cleanup function.
  useEffect(() => void addScreenLogToServer("ANDROID_NOTIFICATION_PERMISSION_SCREEN"), []);

  async function goOn(): Promise<void> {
    // The first press with a permission switched off only brings the warning and asks nothing. The
    // button then reads SKIP, and the next press goes on.
    if (needsWarning(choices)) return setChoices(warnedOf(choices, choices.switchedOff));
    globalState.isFromStart = true;
    const asked = toAskFor(choices);
    setAsking(true);
    // The button comes back even if asking fails; otherwise the page could not be left by it.
    const answers = await takePermissions(asked).finally(() => setAsking(false));
    // If camera and microphone were asked for and only the camera was granted, this is the
    // microphone alone. Permissions that were switched off aren't in it, as nobody asked for them.
    const refused = asked.filter((name) => answers[name] !== "granted");

    // One "never_ask_again" is enough to offer the settings, and the page is then left whatever
    // the user chooses. Plain refusals keep the page open with a warning, since asking once more
    // may still help.
    if (refused.some((name) => answers[name] === "never_ask_again")) await offerSettings();
    else if (refused.length > 0) return setChoices(warnedOf(choices, refused));
    const routeName = params.isFromRegister ? Screens.AvatarScreen : Screens.messages;
    navigationEmit({ type: "reset", routeName });
  }

  return (
    <Screen>
      <SettingHeaderComponent title={translateText("PERMISSIONS")}>
        <TextButton disabled={isAsking} onClick={() => void goOn()}>
          {translateText(choices.isWarned ? "SKIP" : "NEXT")}
        </TextButton>
      </SettingHeaderComponent>
      <ScrollArea>
        {choices.isWarned && (
          <p role="alert" className={styles.notice}>
            {translateText("PERMISSIONS_DENIED")}
          </p>
        )}
        {choices.shown.length > 0 && (
          <Block>
            {choices.shown.map((name) => (
              <SettingSwitch
                key={name}
                controlled
                iconName={ROWS[name].icon}
                text={translateText(ROWS[name].title)}
                detail={translateText(ROWS[name].text)}
                defaultValue={!choices.switchedOff.includes(name)}
                callback={(isOn) => setChoices(switched(choices, name, isOn))}
              />
            ))}
          </Block>
        )}
      </ScrollArea>
    </Screen>
  );
}
