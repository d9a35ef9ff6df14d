/** What becomes of a group's lists when somebody comes or goes. Each member stands once in each. */
import { type ConversationRecord, usersOf } from "@/wire/records/conversation";

export type Fields = Partial<ConversationRecord>;

export function including(list: readonly string[], ...numbers: readonly string[]): string[] {
  return [...new Set([...list, ...numbers])];
}

export function excluding(list: readonly string[], ...numbers: readonly string[]): string[] {
  return list.filter((number) => !numbers.includes(number));
}

/** The lists once these people take part. */
export function joining(group: ConversationRecord, ...numbers: readonly string[]): Fields {
  return {
    ...inviting(group, ...numbers),
    chatContainIDs: including(group.chatContainIDs, ...numbers),
  };
}

/** The lists once these people may join. */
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

/**
 * The lists once somebody has left or was removed. His rights went with him, and the list of
 * members goes on naming him.
 */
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

/** The lists with the admins whom the server names. An admin has no offer left to answer. */
export function ruling(group: ConversationRecord, admin: string[]): Fields {
  return { admin, invitedAdmins: excluding(group.invitedAdmins, ...admin) };
}
