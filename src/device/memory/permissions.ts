import type { PermissionName, Permissions } from "../types";

export interface MemoryPermissions extends Permissions {
  /** What the person refuses when asked; everything else they grant. */
  readonly refused: Set<PermissionName>;
  /** Every request so far, in order. */
  readonly asked: PermissionName[];
}

export function createMemoryPermissions(): MemoryPermissions {
  const refused = new Set<PermissionName>();
  const asked: PermissionName[] = [];
  const check: Permissions["check"] = async (name) =>
    asked.includes(name) && !refused.has(name) ? "granted" : "denied";
  return {
    refused,
    asked,
    check,
    request(name) {
      asked.push(name);
      return check(name);
    },
  };
}
