import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { device } from "@/device";

/** A browser knows only that it is offline; anything else counts as connected. */
export async function hasInternetConnection(): Promise<boolean> {
  return device.network.isConnected();
}

/** True when offline: the person has been told, and the caller stops what it was doing. */
export async function showAlertIfOffline(onPress?: () => void): Promise<boolean> {
  if (await hasInternetConnection()) return false;
  alertService.show(translateText("NO_NETWORK_CONNECTION"), { onPress });
  return true;
}
