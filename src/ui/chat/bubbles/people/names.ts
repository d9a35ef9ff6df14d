import { currentUserNumber } from "@/core/account";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";

export type Named = Pick<FriendProfile, "userNumber" | "userName" | "userAlias" | "isInMyContacts">;

type Member = Named & Pick<FriendProfile, "imHisFriend">;

/** Whether the user saved the name. Names that strangers chose stand in italics. */
export function hasSavedName({ isInMyContacts, userNumber }: Named): boolean {
  return isInMyContacts || userNumber === currentUserNumber();
}

export function nameOf(person: Named): string {
  const name = hasSavedName(person) ? person.userName : person.userAlias;
  return name || formatNumber(person.userNumber);
}

/**
 * In a group's chat a saved name counts only between people who have added each other. The group's
 * page names every contact as saved.
 */
export function asMember(member: Member): Named {
  return { ...member, isInMyContacts: member.isInMyContacts && member.imHisFriend };
}

export function memberNameOf(member: Member): string {
  return nameOf(asMember(member));
}
