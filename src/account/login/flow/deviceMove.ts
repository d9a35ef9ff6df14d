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
  storedAt: z.optional(z.number()),
});

/** The device that loses the account or, if it is a linked one, its chats. The server names it. */
export interface OtherDevice {
  deviceName: string;
  deviceUdid: string;
  isLinked?: boolean | undefined;
}

/** A confirmed move, of which the other device has still to be told. */
export interface DeviceMove extends OtherDevice {
  isDeleteData: boolean;
  /** When its owner decided, if the backup had all that is there. */
  storedAt?: number | undefined;
}

/** Whether the other device is to be erased because all was stored once, which may not be all by now. */
export const hasLapsed = ({ storedAt, isDeleteData }: DeviceMove): boolean =>
  isDeleteData && storedAt !== undefined && storedAt < getAccurateTime() - STAYS_STORED_MS;

export const spareNews = (move: DeviceMove): DeviceMove =>
  hasLapsed(move) ? { ...move, isDeleteData: false } : move;

export function rememberMove(
  userNumber: string,
  { deviceName, deviceUdid, isDeleteData, storedAt }: DeviceMove,
): void {
  const record = {
    confirmLoginData: { isDeleteData },
    previousDeviceToken: null,
    deviceName,
    deviceUdid,
    ...(storedAt !== undefined && { storedAt }),
  };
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
  const { deviceName = "", deviceUdid, confirmLoginData, storedAt } = note;
  const isDeleteData = isOn(confirmLoginData?.isDeleteData);
  return spareNews({ deviceName, deviceUdid, isDeleteData, storedAt });
}

/** The note stays until the server knows of the move, so a failure is made up for at the next start. */
export async function reportMove(userNumber: string, move: DeviceMove): Promise<void> {
  await apiService.nodeChangeDevice({
    userNumber,
    deviceUDID: move.deviceUdid,
    currentDeviceUDID: device.info.uniqueId,
    clearData: move.isDeleteData,
    isAllStored: move.storedAt !== undefined,
  });
  forgetMove(userNumber);
}
