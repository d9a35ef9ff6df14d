import { isMemberOf } from "@/wire/enumeration";
import { ECALLSTATES } from "@/wire/enums";
import { SETTINGS } from "@/wire/settings";

type Settings = typeof SETTINGS;
type PermissionName = {
  [Name in keyof Settings]: Settings[Name]["kind"] extends "permission" ? Name : never;
}[keyof Settings];

const PERMISSIONS = (Object.keys(SETTINGS) as (keyof Settings)[]).filter(
  (name): name is PermissionName => SETTINGS[name].kind === "permission",
);

export type Permissions = { [Name in PermissionName]?: ECALLSTATES };
export type PermissionSource = { readonly [Name in keyof Permissions]?: unknown };

/** The permissions that `source` sets; one that is missing or unknown is left out. */
export function permissionsIn(source: PermissionSource): Permissions {
  const permissions: Permissions = {};
  for (const name of PERMISSIONS) {
    const value = source[name];
    if (isMemberOf(ECALLSTATES, value)) permissions[name] = value;
  }
  return permissions;
}

/** The entries of `fields` that hold text: an empty one never clears what is stored. */
export function filledIn(fields: Record<string, unknown>): Record<string, string> {
  const filled: Record<string, string> = {};
  for (const [name, value] of Object.entries(fields)) {
    if (typeof value === "string" && value) filled[name] = value;
  }
  return filled;
}
