import { apiService } from "@/api";
import { prefs } from "@/core/prefs";
import { device } from "@/device";

/** The device that holds the account, as the server names it. */
export interface OtherDevice {
  deviceName: string;
  deviceUdid: string;
}

/** A confirmed move, of which the other device has still to be told. */
export interface DeviceMove extends OtherDevice {
  isDeleteData: boolean;
}

export function rememberMove(userNumber: string, { isDeleteData, ...other }: DeviceMove): void {
  const record = { confirmLoginData: { isDeleteData }, previousDeviceToken: null, ...other };
  prefs.PREV_DEVICE_DATA.of(userNumber).set(record);
  prefs.IS_LINKED_DEVICE.of(userNumber).remove();
}

export function forgetMove(userNumber: string): void {
  prefs.PREV_DEVICE_DATA.of(userNumber).remove();
}

/** A move that an earlier sign-in left unfinished. Nobody is asked again, so it erases nothing. */
export function interruptedMove(userNumber: string): DeviceMove | undefined {
  const { deviceName, deviceUdid } = prefs.PREV_DEVICE_DATA.of(userNumber).get();
  if (typeof deviceUdid !== "string") return undefined;
  return { deviceName: String(deviceName ?? ""), deviceUdid, isDeleteData: false };
}

export async function reportMove(userNumber: string, move: DeviceMove): Promise<void> {
  await apiService.nodeChangeDevice({
    userNumber,
    deviceUDID: move.deviceUdid,
    currentDeviceUDID: device.info.uniqueId,
    clearData: move.isDeleteData,
  });
}
