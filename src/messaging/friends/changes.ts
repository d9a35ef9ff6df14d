import { isMemberOf } from "@/wire/enumeration";
import { ECALLSTATES } from "@/wire/enums";

export const PERMISSIONS = [
  "allowMessages",
  "allowCalls",
  "allowVideoCalls",
  "allowGroupsInvitation",
  "allowVoiceNotes",
] as const;

export type Permissions = { [Name in (typeof PERMISSIONS)[number]]?: ECALLSTATES };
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
