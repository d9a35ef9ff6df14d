import { device } from "@/device";
import { createCallService } from "@/device/callService";

/** The device's call service, kept out of what every start of the app has to load. */
export const deviceCalls = createCallService(device.callMedia, device.settings);
