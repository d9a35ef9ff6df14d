import { apiService } from "@/api";
import { device } from "@/device";

/** Whether the account's owner has had this device erase it, as he signed in on another one. */
export const isErasureOrdered = (userNumber: string): Promise<boolean> =>
  apiService.checkNodeDeviceChange({ userNumber, deviceUDID: device.info.uniqueId });
