import { createHash } from "node:crypto";
import type { Device } from "../store/devices";

/**
 * The same as the app's `deviceHandle`, but synchronous: how a device is named to the others that
 * have, or had, its account.
 */
export function handleOf(udid: string): string {
  return createHash("sha256").update(`device ${udid}`).digest("hex");
}

/** The phone signs its linked devices out by their ids, and has those from linking them. */
export const idFor = (viewer: Pick<Device, "role" | "udid">, udid: string) =>
  viewer.role === "primary" || viewer.udid === udid ? udid : handleOf(udid);
