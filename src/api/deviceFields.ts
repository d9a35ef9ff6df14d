import { device } from "@/device";
import { APP_BUILD, APP_VERSION } from "@/wire/version";

/** The one channel that the servers know phones by. */
export const DEVICE_CHANNEL = "android";

/** This device, as registration and the device-token request describe it. */
export function deviceFields() {
  return {
    udid: device.info.uniqueId,
    appVersion: APP_VERSION,
    osVersion: device.info.osVersion,
    deviceChannel: DEVICE_CHANNEL,
    buildVersion: APP_BUILD,
    deviceModel: device.info.model,
  };
}
export type DeviceFields = ReturnType<typeof deviceFields>;

/** This device, under the names of the sign-in requests. */
export function signInDeviceFields() {
  return {
    DeviceUdid: device.info.uniqueId,
    DeviceModel: device.info.model,
    OsVersion: device.info.osVersion,
    AppVersion: APP_VERSION,
    AppBuildVersion: APP_BUILD,
    DeviceChannel: DEVICE_CHANNEL,
    DeviceToken: null,
  };
}
export type SignInDeviceFields = ReturnType<typeof signInDeviceFields>;
