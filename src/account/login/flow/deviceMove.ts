import { apiService } from "@/api";
import { prefService } from "@/core/prefs";
import { device } from "@/device";
import { recordFrom } from "@/wire/json";

/** The device that holds the account, as the server names it. */
export interface OtherDevice {
  deviceName: string;
  deviceUdid: string;
}

/** A confirmed move, of which the other device has still to be told. */
export interface DeviceMove extends OtherDevice {
  isDeleteData: boolean;
}

const recordKey = (userNumber: string) => `${userNumber}_PREV_DEVICE_DATA`;

export function rememberMove(userNumber: string, { isDeleteData, ...other }: DeviceMove): void {
  const record = { confirmLoginData: { isDeleteData }, previousDeviceToken: null, ...other };
  prefService.setSetting(recordKey(userNumber), JSON.stringify(record));
}

export function forgetMove(userNumber: string): void {
  prefService.setSetting(recordKey(userNumber), "");
}

/** A move that an earlier sign-in left unfinished. Nobody is asked again, so it erases nothing. */
export function interruptedMove(userNumber: string): DeviceMove | undefined {
  const { deviceName, deviceUdid } = recordFrom(prefService.getSetting(recordKey(userNumber)));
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
