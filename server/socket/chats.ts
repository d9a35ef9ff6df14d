import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EConvoType, EScoketEvents } from "@/wire/enums";
import { refuse } from "../refusal";
import type { Claim } from "../security/guard";
import type { Asker } from "../security/lookups";
import type { Conversation, Member } from "../store/conversations";
import { conversationRecord } from "../views/conversation";
import type { Hub } from "./hub";
import { otherDevicesOf } from "./post";
import type { Relation } from "./rules";

/** A sender, a receiver, and what stands between them. */
export interface Pair extends Relation {
  from: Claim;
  to: string;
  chatId: string;
  chat: Conversation | null;
}

export function memberIn({ members }: Conversation, account: string): Member {
  const member = members.find((candidate) => candidate.account === account);
  if (!member) throw new Error("A chat lacks one of its two members");
  return member;
}

/** The id of the chat of the two. A client that names another one is up to something. */
export function chatIdOf(from: string, to: string, ...claimed: (string | undefined)[]): string {
  const chatId = createChatID(from, to);
  if (claimed.some((id) => id && id !== chatId)) refuse("not_allowed");
  return chatId;
}

/** Refuses when `to` has no account, or none any more. */
export function pairOf({ store, lookups }: Hub, from: Claim & Asker, to: string): Pair {
  const chatId = createChatID(from.account, to);
  const chat = store.conversations.find(from.account, chatId);
  const person = (chat && store.accounts.findOpen(to)) ?? lookups.person(from, to);
  const { isFriend, isBlocked } = store.contacts.between(to, from.account);
  return {
    from,
    to,
    chatId,
    chat,
    receiver: person.profile,
    isFriend,
    isBlocked,
    isBlocking: store.contacts.between(from.account, to).isBlocked,
    sides: chat && { sender: memberIn(chat, from.account), receiver: memberIn(chat, to) },
  };
}

/** Who of the two is to hold a new chat as a request, in the words of the one who starts it. */
export interface RequestClaims {
  mine?: boolean | undefined;
  theirs?: boolean | undefined;
}

/** Makes the chat, or brings it back for whoever had deleted it. What it holds stays as it is. */
export function openChat({ store }: Hub, pair: Pair, claims: RequestClaims = {}): void {
  const { conversations, contacts, links } = store;
  const { from, to, chatId, isFriend } = pair;
  if (pair.chat) {
    for (const account of [from.account, to]) {
      conversations.updateMember(chatId, account, { isDeleted: false });
    }
    return;
  }

  const isInvited = isFriend || links.visitedLately(from.account, to).length > 0;
  const wantsRequests = pair.receiver.allowMessages === ECALLSTATES.ALLOW_CONTACT_REQ;
  const isTheirRequest = !isInvited && (wantsRequests || claims.theirs === true);
  // Somebody's link that was opened and put aside waits as a request from them.
  const isMyRequest = claims.mine === true && !isTheirRequest;
  if (isMyRequest) conversations.open(to, from.account);
  else conversations.open(from.account, to);
  conversations.updateMember(chatId, to, { isSpam: isTheirRequest, isFriend });
  conversations.updateMember(chatId, from.account, {
    isSpam: isMyRequest,
    isFriend: contacts.between(from.account, to).isFriend,
  });
}

/** Shows the chat, as it is stored now, to the partner and to the sender's other devices. */
export function announceChat({ store, post }: Hub, { from, to, chatId }: Pair): void {
  const chat = store.conversations.find(from.account, chatId);
  if (!chat) return;
  for (const audience of [{ account: to }, otherDevicesOf(from)]) {
    post.tell(audience, EScoketEvents.convoConfig, {
      type: EConvoType.CREATE,
      from: from.account,
      to,
      conversation: { ...conversationRecord(chat, audience.account), isGroup: false },
    });
  }
}
