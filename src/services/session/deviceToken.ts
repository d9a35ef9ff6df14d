/** The device's own token, which serves while nobody is signed in. */
import { apiService } from "@/api";
import { refusalCode } from "@/api/errors";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { initAppMetaData } from "../server/settings";

export function navigateToDeviceBlocked(userNumber?: string): void {
  navigationEmit({ type: "reset", routeName: Screens.deviceBlocked, params: { userNumber } });
}

async function adoptDeviceToken(): Promise<void> {
  const isSameAccount = watchAccount();
  const reply = await apiService.requestDeviceToken();
  if (reply.status === "error") {
    if (refusalCode(reply.data) === "device_blocked") navigateToDeviceBlocked();
    return;
  }
  // Somebody signed in meanwhile, and the record holds that account's own token.
  if (!isSameAccount()) return;
  await corvelService.set({ authToken: reply.data });
  await apiService.setAPIInstance();
  await initAppMetaData();
}

/** While nobody is signed in: lets the usual clients speak for the device. Never rejects. */
export function getAuthToken(): Promise<void> {
  return tolerate("Getting a device token", adoptDeviceToken());
}
