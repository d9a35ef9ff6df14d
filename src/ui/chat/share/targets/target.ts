/*
 * Builds the destinations that something can be sent to, and answers what to call one and whether
 * a list already holds it. Each builder settles the chat id up front, so two targets can be
 * compared without a look at their kind.
 */
import { currentUserNumber } from "@/core/account";
import { translateText } from "@/core/texts";
import { createChatID } from "@/wire/chatId";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { nameOf } from "../../bubbles/people/names";

export interface PersonTarget {
  kind: "person";
  chatId: string;
  friend: FriendProfile;
}

export interface GroupTarget {
  kind: "group";
  chatId: string;
  group: ChatDetails;
}

/** Somewhere to send to. Only its chat id tells one from another: names repeat. */
export type Target = PersonTarget | GroupTarget | { kind: "noteToSelf"; chatId: string };

export function personTarget(friend: FriendProfile): PersonTarget {
  return { kind: "person", chatId: createChatID(currentUserNumber(), friend.userNumber), friend };
}

export function groupTarget(group: ChatDetails): GroupTarget {
  return { kind: "group", chatId: group.chatId, group };
}

export function noteToSelfTarget(): Target {
  const me = currentUserNumber();
  // The account's own number stands on both sides of the id. A person target built from one's own
  // profile gets the same id, so `isAmong` takes the two for one.
  return { kind: "noteToSelf", chatId: createChatID(me, me) };
}

export function nameOfTarget(target: Target): string {
  if (target.kind === "person") return nameOf(target.friend);
  return target.kind === "group" ? target.group.groupName : translateText("NOTE_TO_SELF");
}

export function isAmong(targets: readonly Target[], { chatId }: Target): boolean {
  return targets.some((target) => target.chatId === chatId);
}
