import * as z from "zod/mini";
import { apiService } from "@/api";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { isOn } from "@/wire/json";
import { checked } from "@/wire/socket/shapes";

/** Whoever is kept from signing in to the end may go on for days with the phone that he wanted erased. */
const STAYS_STORED_MS = 15 * 60_000;

const noteShape = z.object({
  deviceName: z.optional(z.string()),
  deviceUdid: z.string(),
  confirmLoginData: z.optional(z.object({ isDeleteData: z.optional(z.unknown()) })),
  /** When all that is there was stored, if it was. */
  storedAt: z.optional(z.number()),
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

export function rememberMove(
  userNumber: string,
  { deviceName, deviceUdid, isDeleteData, isAllStored }: DeviceMove,
): void {
  const record = {
    confirmLoginData: { isDeleteData },
    previousDeviceToken: null,
    deviceName,
    deviceUdid,
    ...(isAllStored && { storedAt: getAccurateTime() }),
  };
  prefs.PREV_DEVICE_DATA.of(userNumber).set(record);
  prefs.IS_LINKED_DEVICE.of(userNumber).remove();
}

export function forgetMove(userNumber: string): void {
  prefs.PREV_DEVICE_DATA.of(userNumber).remove();
}

/** A move of which the other device has not been told yet. What was stored once may not be all by now. */
export function untoldMove(userNumber: string): DeviceMove | undefined {
  const note = checked(noteShape, prefs.PREV_DEVICE_DATA.of(userNumber).get());
  if (!note) return undefined;
  const { deviceName = "", deviceUdid, confirmLoginData, storedAt } = note;
  const isOutdated = storedAt !== undefined && storedAt < getAccurateTime() - STAYS_STORED_MS;
  const isDeleteData = isOn(confirmLoginData?.isDeleteData) && !isOutdated;
  return { deviceName, deviceUdid, isDeleteData, isAllStored: storedAt !== undefined };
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
