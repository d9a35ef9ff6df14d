import type { Device } from "./types";

export type * from "./types";

/** Everything the phone gives. Boot installs it before any higher floor is loaded. */
export let device: Device;

export function installDevice(installed: Device): void {
  device = installed;
}
