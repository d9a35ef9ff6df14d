import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";

export interface PersonPeer {
  kind: "person";
  person: FriendProfile;
}

/** The group's name, members and rights are in the chat's own row. */
export interface GroupPeer {
  kind: "group";
}

/** Whom a chat is with. */
export type Peer = PersonPeer | GroupPeer;

export function isInGroup({ peer }: { peer: Peer }): boolean {
  return peer.kind === "group";
}

/** For a part that both kinds have. A part of a pair's alone reads `peer.person`. */
export function partnerOf({ peer }: { peer: Peer }): FriendProfile | undefined {
  return peer.kind === "person" ? peer.person : undefined;
}

export function savedNameOrAlias(person: FriendProfile): string {
  return person.isInMyContacts ? person.userName : person.userAlias;
}

/** What notices call the partner, or the group. */
export function peerName({ peer, chat }: { peer: Peer; chat: ChatDetails }): string {
  return peer.kind === "person" ? savedNameOrAlias(peer.person) : chat.groupName;
}
