/*
 * Gathers the lock's separate modules into one object, so that callers reach PIN checks, lockout
 * texts, biometrics and screen capture through a single import. It holds no state and adds no
 * logic of its own.
 */
import { chatsErased } from "../erasing/erase";
import {
  authenticate,
  getBiometricSupportData,
  getDeviceBiometricSettingFromPreferences,
} from "./biometrics";
import {
  getReversePinApplied,
  removeReversePinApplied,
  setReversePinApplied,
  verifyPinHashed,
} from "./concealment";
import * as lockouts from "./lockouts";
import { checkPassword } from "./ownPin";
import * as reversePin from "./reversePin";
import * as screenCapture from "./screenCapture";
import { checkIfSkipPinVerification, isUnlockWaived } from "./skipWindow";
import * as verifyPin from "./verifyPin";

/**
 * The spreads come last, so a module that exports a name already listed above them replaces that
 * entry without an error.
 */
export const securityOperations = {
  chatsErased,
  checkIfSkipPinVerification,
  isUnlockWaived,
  checkPassword,
  getReversePinApplied,
  removeReversePinApplied,
  setReversePinApplied,
  verifyPinHashed,
  authenticate,
  getBiometricSupportData,
  getDeviceBiometricSettingFromPreferences,
  ...verifyPin,
  ...reversePin,
  ...lockouts,
  ...screenCapture,
};
