/** Tells the server which screens are visited. */
import { apiService } from "@/api";
import { tolerate } from "@/core/debugLog";
import { enumeration, type ValueOf } from "@/wire/enumeration";

export const ESCREENACTIVITIES = enumeration(
  "HOME_SCREEN",
  "LANDING_SCREEN",
  "SELECTION_SCREEN",
  "REGISTER_SCREEN",
  "PIN_SCREEN",
  "CONFIRM_PIN_SCREEN",
  "QUON_SCREEN",
  "IOS_NOTIFICATION_PERMISSION_SCREEN",
  "ANDROID_NOTIFICATION_PERMISSION_SCREEN",
  "LOGIN_SCREEN",
  "PASSWORD_SCREEN",
  "EDIT_PROFILE_SCREEN",
  "GUIDE_SCREEN",
  "ONBOARD_SCREEN",
);
export type ESCREENACTIVITIES = ValueOf<typeof ESCREENACTIVITIES>;

/** Reports a screen's visit. Never rejects: nothing depends on it. */
export async function addScreenLogToServer(activity: ESCREENACTIVITIES): Promise<void> {
  await tolerate("Reporting a screen", apiService.screenActivity(activity));
}
