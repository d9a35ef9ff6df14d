import { useEffect, useState } from "react";
import { getBiometricSupportData, UNKNOWN_BIOMETRIC_SUPPORT } from "@/services/security/biometrics";

const SWITCHES = { forLogin: "isEnabledForLogin", forUnlock: "isEnbaledForUnlock" } as const;

/** What the device supports and which switches are on, read once when the holder first shows. */
export function useTouchID() {
  const [support, setSupport] = useState(UNKNOWN_BIOMETRIC_SUPPORT);
  const [isLoading, setisLoading] = useState(true);

  useEffect(() => {
    void getBiometricSupportData().then((answer) => {
      setSupport(answer);
      setisLoading(false);
    });
  }, []);

  /** Changes the holder's copy only; storing a switch is the settings screen's job. */
  function toggleDeviceBioMetricSettings(mode: keyof typeof SWITCHES, value: boolean): void {
    setSupport((held) => ({
      ...held,
      deviceBiometricSettings: { ...held.deviceBiometricSettings, [SWITCHES[mode]]: value },
    }));
  }

  return {
    ...support,
    isLoading,
    setisLoading,
    toggleDeviceBioMetricSettings,
    getBiometricSupportData,
  };
}
