import { alertService } from "@/core/alerts";
import { cameraPermission, MicroPhonePermissions, openSettings } from "@/core/permissions";
import { whileAway } from "@/core/state/away";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { CameraError } from "@/device/errors";
import { UnreachableError } from "@/wire/expected";

const TRIAL = { side: "front", shortSide: 720, withSound: true } as const;

export function explainCamera(error: unknown): void {
  // What reads its pictures comes at first use.
  if (error instanceof UnreachableError) {
    alertService.show(translateText("NO_NETWORK_CONNECTION"));
    return;
  }
  const reason = error instanceof CameraError ? error.reason : "busy";
  if (reason === "refused") {
    alertService.show(translateText("CAMERA_NOT_ALLOWED"), {
      buttonText: translateText("GO_TO_SETTINGS"),
      onPress: openSettings,
    });
  } else alertService.show(translateText(reason === "busy" ? "CAMERA_BUSY" : "CAMERA_MISSING"));
}

/**
 * Whether the camera may be used; if not, the person is told why, and how to allow it. The microphone
 * is asked for with it, but whoever refuses that can still take photos.
 */
export async function validateChatCameraPermisson(): Promise<boolean> {
  try {
    if ((await cameraPermission(true)) !== "OK") {
      // Opened rather than asked for: only so does a browser say what is wrong.
      (await whileAway("prompt", () => device.camera.open(TRIAL, () => {}))).close();
    }
    await MicroPhonePermissions();
    return true;
  } catch (error) {
    explainCamera(error);
    return false;
  }
}
