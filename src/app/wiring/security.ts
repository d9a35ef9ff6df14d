/*
 * Starts the listeners and watchers around locking: lock requests, the next lock, the biometric
 * gate, stealth checks, unsent protections, server time and reverse PIN dates. They are started
 * one after another, and nothing they return is kept here.
 */
import { listenForBiometricGate } from "@/account/overlays/biometricGate";
import { listenForStealthChecks } from "@/account/overlays/stealthCheck";
import { listenForLockRequests } from "@/services/lock/lock";
import { watchNextLock } from "@/services/security/nextLock";
import { listenForUnsentProtections } from "@/services/security/protections";
import { listenForReversePinDates } from "@/services/security/reversePinDate";
import { listenForServerTime } from "@/services/security/skipWindow";

export function wireSecurity(): void {
  listenForLockRequests();
  watchNextLock();
  listenForBiometricGate();
  listenForStealthChecks();
  listenForUnsentProtections();
  listenForServerTime();
  listenForReversePinDates();
}
