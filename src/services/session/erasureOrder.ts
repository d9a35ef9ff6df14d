import { apiService } from "@/api";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { device } from "@/device";

/** Whether the account's owner has had this device erase it, as he signed in on another one. */
export const isErasureOrdered = (userNumber: string): Promise<boolean> =>
  apiService.checkNodeDeviceChange({ userNumber, deviceUDID: device.info.uniqueId });

/** For a phone that has asked for the order. One that is connected gets it from the server, as the same event. */
export const followErasureOrder = (to: string): void =>
  emitLocalEvent(EListners.DEVICE_CHANGE_EVENT, { clearData: true, to, udid: "" });
