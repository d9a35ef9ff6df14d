import { type MemberFlags, memberFlagsFrom } from "../records/conversation";

/** A chat's three screenshot maps, decoded. */
export interface LockMaps {
  enableChatLockObj: MemberFlags;
  chatLockedForObj: MemberFlags;
  blockUponSsForObj: MemberFlags;
}

function entryOf(map: unknown, member: string): MemberFlags {
  const flag = memberFlagsFrom(map)[member];
  return flag === undefined ? {} : { [member]: flag };
}

/**
 * The entries that `author` may change: his own two switches, and whether `partner` is locked out.
 * The maps travel whole, so without this he could lift his own lock or the partner's protection.
 */
export function locksSetBy(
  author: string,
  partner: string,
  maps: { readonly [Name in keyof LockMaps]?: unknown },
): LockMaps {
  return {
    enableChatLockObj: entryOf(maps.enableChatLockObj, author),
    chatLockedForObj: entryOf(maps.chatLockedForObj, partner),
    blockUponSsForObj: entryOf(maps.blockUponSsForObj, author),
  };
}
