import { createHash } from "node:crypto";

/**
 * Names a device to one that replaces it or was replaced by it. The id stays secret: with it, whoever
 * knows the password could pose as a device that has already passed the second step.
 */
export function handleOf(udid: string): string {
  return createHash("sha256").update(`device ${udid}`).digest("hex");
}
