/** What becomes of a group's lists when somebody comes or goes. Each member stands once in each. */
import { type ConversationRecord, usersOf } from "@/wire/records/conversation";

export type Fields = Partial<ConversationRecord>;

export function including(list: readonly string[], ...numbers: readonly string[]): string[] {
  return [...new Set([...list, ...numbers])];
}

export function excluding(list: readonly string[], ...numbers: readonly string[]): string[] {
  return list.filter((number) => !numbers.includes(number));
}

/** They take part from now on. */
export function joining(group: ConversationRecord, ...numbers: readonly string[]): Fields {
  return {
    ...inviting(group, ...numbers),
    chatContainIDs: including(group.chatContainIDs, ...numbers),
  };
}

/** They may join. */
export function inviting(group: ConversationRecord, ...numbers: readonly string[]): Fields {
  return {
    users: including(usersOf(group), ...numbers),
    leftUsers: excluding(group.leftUsers, ...numbers),
    rejectedUsers: excluding(group.rejectedUsers, ...numbers),
    pendingRequests: excluding(group.pendingRequests, ...numbers),
    rejectedRequests: excluding(group.rejectedRequests, ...numbers),
    removedRequests: excluding(group.removedRequests, ...numbers),
  };
}

/** He left or was removed, and his rights went with him. The list of members goes on naming him. */
export function leaving(group: ConversationRecord, number: string): Fields {
  return {
    chatContainIDs: excluding(group.chatContainIDs, number),
    leftUsers: including(group.leftUsers, number),
    admin: excluding(group.admin, number),
    invitedAdmins: excluding(group.invitedAdmins, number),
  };
}

export function declining(group: ConversationRecord, number: string): Fields {
  return {
    users: excluding(usersOf(group), number),
    rejectedUsers: including(group.rejectedUsers, number),
  };
}

/** The server names all its admins. Whoever is one has no offer left to answer. */
export function ruling(group: ConversationRecord, admin: string[]): Fields {
  return { admin, invitedAdmins: excluding(group.invitedAdmins, ...admin) };
}

/** He was asked whether he wants to be an admin, and there is nothing left to answer. */
export function settlesOffer(
  { invitedAdmins: asked }: ConversationRecord,
  { invitedAdmins = asked }: Fields,
  member: string,
): boolean {
  return asked.includes(member) && !invitedAdmins.includes(member);
}
