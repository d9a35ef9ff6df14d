import { apiService } from "@/api";
import { currentUserNumber } from "@/core/account";
import type { DeviceChange } from "@/core/channels/socket";
import { tolerate, writeLogToFile } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { noteErasureOwed } from "../erasing/erase";
import { leaveUnlinkedDevice, signoutProcess } from "./signOut";

/**
 * The account was signed in on another device, as the server or a push says. A notice for anybody else is left
 * alone.
 */
export async function handleDeviceChange({ clearData, to, udid }: DeviceChange): Promise<void> {
  const userNumber = currentUserNumber();
  const deviceUDID = device.info.uniqueId;
  if (!userNumber || to !== userNumber || udid === deviceUDID) return;
  writeLogToFile("Device change listener started");
  const isLinked = prefs.IS_LINKED_DEVICE.of(userNumber).get();
  // The server forgets the order with the acknowledgement, and another sign-out may be under way.
  if (clearData) await noteErasureOwed(userNumber, "secrets");
  const acknowledged = apiService.deleteNodeDeviceChangeData({ userNumber, deviceUDID });
  await Promise.all([
    tolerate("Deleting the device change", acknowledged),
    isLinked
      ? leaveUnlinkedDevice(userNumber, isLinked)
      : signoutProcess({ account: userNumber, isDeleteData: clearData, isDeviceChange: true }),
  ]);
}
