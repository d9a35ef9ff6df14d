import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { APP_VERSION } from "@/wire/version";
import type { Store } from "../store";

/** Chats with these are not encrypted end to end: nobody else may ever be on this list. */
export const OFFICIAL_ACCOUNTS = [
  { userNumber: OFFICIAL_NUMBERS.marketing, name: "YarvoTeams" },
  { userNumber: OFFICIAL_NUMBERS.support, name: "Yarvo Support" },
  { userNumber: OFFICIAL_NUMBERS.limitedSupport, name: "Yarvo Help" },
];

/** They have no PIN and no password, so nobody can sign in as one of them. */
export function addOfficialAccounts({ accounts }: Store): void {
  for (const { userNumber, name } of OFFICIAL_ACCOUNTS) {
    if (accounts.find(userNumber)) continue;
    accounts.create(userNumber, "", {
      userName: name,
      appVersion: APP_VERSION,
      allowCalls: "DISABLED",
      allowVideoCalls: "DISABLED",
      allowGroupsInvitation: "DISABLED",
      hideLastSeen: true,
    });
  }
}
