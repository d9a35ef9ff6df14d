import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { APP_VERSION } from "@/wire/version";
import type { Store } from "../store";

type OfficialNumber = (typeof OFFICIAL_NUMBERS)[keyof typeof OFFICIAL_NUMBERS];

const NAMES: Record<OfficialNumber, string> = {
  [OFFICIAL_NUMBERS.marketing]: "YarvoTeams",
  [OFFICIAL_NUMBERS.support]: "Yarvo Support",
  [OFFICIAL_NUMBERS.supportInChina]: "Yarvo Support",
  [OFFICIAL_NUMBERS.limitedSupport]: "Yarvo Help",
};

/** Chats with these are not encrypted end to end: nobody else may ever be on this list. */
export const OFFICIAL_ACCOUNTS = Object.entries(NAMES).map(([userNumber, name]) => ({
  userNumber,
  name,
}));

const SETTINGS = {
  allowCalls: "DISABLED",
  allowVideoCalls: "DISABLED",
  allowGroupsInvitation: "DISABLED",
  hideLastSeen: true,
  hideNameInPush: false,
} as const;

/** They have no PIN and no password, so nobody can sign in as one of them. */
export function addOfficialAccounts({ accounts }: Store): void {
  for (const { userNumber, name } of OFFICIAL_ACCOUNTS) {
    if (!accounts.find(userNumber)) {
      accounts.create(userNumber, "", { userName: name, appVersion: APP_VERSION });
    }
    // Official accounts that an earlier release made may lack a setting.
    accounts.update(userNumber, SETTINGS);
  }
}
