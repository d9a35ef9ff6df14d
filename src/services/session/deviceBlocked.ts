/*
 * Resets navigation to the blocked-device screen, passing along the account's number if the caller
 * has one.
 */
import { navigationEmit, Screens } from "@/core/navigation";

export function navigateToDeviceBlocked(userNumber?: string): void {
  navigationEmit({ type: "reset", routeName: Screens.deviceBlocked, params: { userNumber } });
}
