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
