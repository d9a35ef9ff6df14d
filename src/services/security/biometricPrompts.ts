import { plainAlerts } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { authenticate } from "./biometrics";

export type BiometricOutcome = { status: "ok" } | { status: "error"; message: string };

/** The browser words its own prompt, the same for unlocking and for signing in. */
export async function checkFaceIDPermission(skip = false): Promise<BiometricOutcome> {
  try {
    if (!skip) await authenticate();
    return { status: "ok" };
  } catch (error) {
    return { status: "error", message: String(error) };
  }
}

/** No page can open the phone's settings, so it only says where to go. */
export function showTouchIdNotConfiguredPrompt({
  supportedType,
}: {
  supportedType?: string;
}): void {
  const method = translateText(supportedType === "FaceID" ? "FACE_ID" : "TOUCH_ID");
  plainAlerts.show(translateText("BIOMETRIC_NOT_ENROLLED", method));
}
