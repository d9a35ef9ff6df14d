import * as z from "zod/mini";
import { apiService } from "@/api";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { isOn } from "@/wire/json";
import { checked } from "@/wire/socket/shapes";

const noteShape = z.object({
  deviceName: z.optional(z.string()),
  deviceUdid: z.string(),
  confirmLoginData: z.optional(z.object({ isDeleteData: z.optional(z.unknown()) })),
});

/** The device that holds the account, as the server names it. */
export interface OtherDevice {
  deviceName: string;
  deviceUdid: string;
}

/** A confirmed move, of which the other device has still to be told. */
export interface DeviceMove extends OtherDevice {
  isDeleteData: boolean;
  /** The backup had all that is there when its owner decided. */
  isAllStored?: boolean;
}

export function rememberMove(userNumber: string, { isDeleteData, ...other }: DeviceMove): void {
  const record = { confirmLoginData: { isDeleteData }, previousDeviceToken: null, ...other };
  prefs.PREV_DEVICE_DATA.of(userNumber).set(record);
  prefs.IS_LINKED_DEVICE.of(userNumber).remove();
}

export function forgetMove(userNumber: string): void {
  prefs.PREV_DEVICE_DATA.of(userNumber).remove();
}

/** A move of which the other device has not been told yet. */
export function untoldMove(userNumber: string): DeviceMove | undefined {
  const note = checked(noteShape, prefs.PREV_DEVICE_DATA.of(userNumber).get());
  if (!note) return undefined;
  const { deviceName = "", deviceUdid, confirmLoginData } = note;
  return { deviceName, deviceUdid, isDeleteData: isOn(confirmLoginData?.isDeleteData) };
}

/** The note stays until the server knows of the move, so a failure is made up for at the next start. */
export async function reportMove(userNumber: string, move: DeviceMove): Promise<void> {
  await apiService.nodeChangeDevice({
    userNumber,
    deviceUDID: move.deviceUdid,
    currentDeviceUDID: device.info.uniqueId,
    clearData: move.isDeleteData,
    isAllStored: move.isAllStored ?? false,
  });
  forgetMove(userNumber);
}
