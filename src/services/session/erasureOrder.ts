import { apiService } from "@/api";
import { device } from "@/device";

/** Whether the account's owner has had this device erase it, as he signed in on another one. */
export async function isErasureOrdered(userNumber: string): Promise<boolean> {
  const deviceUDID = device.info.uniqueId;
  const { data: move } = await apiService.checkNodeDeviceChange({ userNumber, deviceUDID });
  return typeof move === "object" && move.clearData;
}
