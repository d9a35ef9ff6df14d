import { navigationEmit, Screens } from "@/core/navigation";

/**
 * Has the PIN typed on a page of its own, for a step of the open app that isn't for whoever holds the phone. The step
 * takes that page away when it is done: should it fail, it can be tried once more.
 */
export function askForPin(step: () => void): void {
  const params = { isLocalPinVerification: true, localPinVerificationCallback: step };
  navigationEmit({ type: "navigate", routeName: Screens.verifyPin, params });
}
