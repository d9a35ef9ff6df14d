import { alertService } from "@/core/alerts";
import { cameraPermission, checkPermissions, openSettings } from "@/core/permissions";
import { translateText } from "@/core/texts";
import type { PermissionName } from "@/device";

/** Camera and microphone are asked for when they are first used. */
const ASKED_AFTER_SIGN_IN: readonly PermissionName[] = ["notifications"];

export async function permissionValidatorAndroid() {
  const answers = await checkPermissions(ASKED_AFTER_SIGN_IN);
  const permissionsToTake = ASKED_AFTER_SIGN_IN.filter((name) => answers[name] !== "granted");
  return { grantedFlag: permissionsToTake.length === 0, permissionsToTake };
}

/** Whether the camera may be used; if not, the person is told how to allow it. */
export async function validateChatCameraPermisson(): Promise<boolean> {
  if ((await cameraPermission()) === "OK") return true;
  alertService.show(translateText("CAMERA_NOT_ALLOWED"), {
    buttonText: translateText("GO_TO_SETTINGS"),
    onPress: openSettings,
  });
  return false;
}
