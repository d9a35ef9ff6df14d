/*
 * Builds the record by which a device makes itself known during a link, and gives the shape that
 * such a record is parsed with.
 */
import * as z from "zod/mini";
import { deviceFields } from "@/api/deviceFields";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { textShape } from "@/wire/socket/shapes";

/** How a device that is being linked introduces itself, and how the phone notes itself down. */
export function describeDevice(publicKey: string, isPrimary: boolean) {
  const { udid, deviceModel, ...fields } = deviceFields();
  const now = String(getAccurateTime());
  // The spread comes first, so a named value wins over a field of the same name.
  return {
    ...fields,
    deviceModal: deviceModel,
    deviceUdid: udid,
    deviceToken: "",
    deviceName: device.info.deviceName,
    loginTime: now,
    dateAdded: now,
    dateUpdated: now,
    publicKey,
    isPrimary,
  };
}

/**
 * An empty id or key is refused. Keys that aren't listed, such as isPrimary, are dropped from the
 * parsed result.
 */
export const deviceInfoShape = z.object({
  deviceUdid: z.string().check(z.minLength(1)),
  publicKey: z.string().check(z.minLength(1)),
  deviceModal: textShape,
  deviceName: textShape,
  deviceToken: textShape,
  deviceChannel: textShape,
  osVersion: textShape,
  buildVersion: textShape,
  appVersion: textShape,
});
export type LinkDeviceInfo = z.output<typeof deviceInfoShape>;
