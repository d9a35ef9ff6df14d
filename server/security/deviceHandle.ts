import { createHash } from "node:crypto";
import type { Store } from "../store";
import type { DeviceRef } from "../store/devices";

export const isHandle = (name: string) => /^[0-9a-f]{64}$/.test(name);

/**
 * The same as the app's `deviceHandle`, but synchronous: how a device is named to everybody else, also to
 * those that have, or had, its account. A handle stays as it is.
 */
export function handleOf(udid: string): string {
  return isHandle(udid) ? udid : createHash("sha256").update(`device ${udid}`).digest("hex");
}

export const idFor = (viewer: Pick<DeviceRef, "udid">, udid: string) =>
  viewer.udid === udid ? udid : handleOf(udid);

/** The account's device of that name, which is its handle or, in earlier releases, its id. */
export function namedDevice(store: Store, account: string, name: string): DeviceRef {
  const device = store.devices
    .all(account)
    .find(({ udid }) => [udid, handleOf(udid)].includes(name));
  return { account, udid: device?.udid ?? name };
}

/**
 * The phone registers a device that it links by a handle, since anybody can play the phone. The device itself
 * comes with its id.
 */
export function claimHandle(store: Store, { account, udid }: DeviceRef): void {
  const handle = handleOf(udid);
  const isRegistered = store.devices.find({ account, udid: handle }) !== null;
  if (isRegistered && !store.devices.find({ account, udid })) {
    store.devices.rename({ account, udid: handle }, udid);
  }
}
