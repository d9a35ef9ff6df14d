import { logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { ExpectedError } from "@/wire/expected";

export interface BiometricSettings {
  isEnbaledForUnlock: boolean;
  isEnabledForLogin: boolean;
}

export interface BiometricSupportData {
  touchIdData: {
    isSupported: boolean;
    supportedType: "FaceID" | "TouchID";
    isNotEnrolled: boolean;
  };
  deviceBiometricSettings: BiometricSettings;
}

/** What holds until the device has answered. */
export const UNKNOWN_BIOMETRIC_SUPPORT: BiometricSupportData = {
  touchIdData: { isSupported: false, supportedType: "TouchID", isNotEnrolled: false },
  deviceBiometricSettings: { isEnbaledForUnlock: false, isEnabledForLogin: false },
};

class BiometricError extends ExpectedError {
  override readonly name = "BiometricError";
}

/** A browser doesn't tell a face from a finger, and all that isn't a face counts as touch. */
export async function isSupported(): Promise<"TouchID"> {
  const { available } = await device.biometrics.isSupported();
  if (!available) throw new BiometricError("This device can't recognise its owner");
  return "TouchID";
}

let lastPrompt = 0;

/** Resolves when the person passed. The phone words its own prompt, and only the last one counts. */
export async function authenticate(): Promise<void> {
  const prompt = ++lastPrompt;
  const { status } = await device.biometrics.authenticateBiometric();
  if (prompt !== lastPrompt) throw new BiometricError("A later prompt took this one's place");
  if (status !== "ok") throw new BiometricError("The prompt failed or was cancelled");
}

export function getDeviceBiometricSettingFromPreferences(): BiometricSettings {
  return {
    isEnbaledForUnlock: prefs.isBiometricEnabledForUnlock.get(),
    isEnabledForLogin: prefs.isBiometricEnabledForLogin.get(),
  };
}

/** Never rejects. */
export async function getBiometricSupportData(): Promise<BiometricSupportData> {
  const touchIdData = { ...UNKNOWN_BIOMETRIC_SUPPORT.touchIdData };
  try {
    touchIdData.supportedType = await isSupported();
    touchIdData.isSupported = true;
  } catch (error) {
    logFailure("Asking for biometrics", error);
    touchIdData.isNotEnrolled = true;
  }
  return { touchIdData, deviceBiometricSettings: getDeviceBiometricSettingFromPreferences() };
}
