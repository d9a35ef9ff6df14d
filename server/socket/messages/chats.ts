import { createChatID, partnerInChat } from "@/wire/chatId";
import { ECALLSTATES, EConvoType, EScoketEvents } from "@/wire/enums";
import { numberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { memberFlagsFrom } from "@/wire/records/conversation";
import { refuse } from "../../refusal";
import type { Chat, Conversation } from "../../store/conversations";
import { conversationRecord } from "../../views/conversation";
import type { Hub } from "../hub";
import {
  type Audience,
  findPair,
  memberIn,
  otherDevicesOf,
  ownDevicesOf,
  type Pair,
  type Sender,
} from "../post/gate";
import { spendStored } from "../post/space";
import { inForce } from "./moments";

/** The id of the chat of the two. A client that names another one is up to something. */
export function chatIdOf(from: string, to: string, ...claimed: (string | undefined)[]): string {
  const chatId = createChatID(from, to);
  if (claimed.some((id) => id && id !== chatId)) refuse("not_allowed");
  return chatId;
}

/** The other one in a chat of two that the caller names. Refuses one that isn't his. */
export const partnerIn = (chatId: string, account: string): string =>
  partnerInChat(chatId, account) ?? refuse("not_allowed");

/** For two different people. Refuses when `to` has no account, or none any more and no chat with the caller. */
export function pairOf({ store, lookups }: Hub, from: Sender, to: string): Pair {
  const pair = findPair(store, from, to);
  if (!pair?.chat) lookups.person(from, to);
  return pair ?? refuse("not_possible");
}

/** In the words of the one who starts the chat. */
export interface OpeningClaims {
  /** Which of the two is to hold a new chat as a request. */
  mine?: boolean | undefined;
  theirs?: boolean | undefined;
  /** When the chat was begun. Whoever has erased it since doesn't get it back. */
  begunAt?: number | undefined;
  /** Its first message is still to come, and may be refused. Only with that does the other's list show a new chat. */
  isAhead?: boolean;
}

/** What the database takes for it, for good. */
const KB_PER_CHAT = 1;

/** Makes the chat, or brings it back for whoever had deleted it. What it holds stays as it is. */
export function openChat(hub: Hub, pair: Pair, claims: OpeningClaims = {}): void {
  const { conversations, contacts, links } = hub.store;
  const { from, to, chatId, isFriend } = pair;
  if (pair.chat) {
    const { begunAt = Number.POSITIVE_INFINITY } = claims;
    for (const { account, erasedUpTo } of pair.chat.members) {
      if (begunAt <= inForce(erasedUpTo)) continue;
      conversations.updateMember(chatId, account, { isDeleted: false });
    }
    return;
  }

  if (!spendStored(hub, from, KB_PER_CHAT)) refuse("inbox_full");
  const isInvited = isFriend || links.visitedLately(from.account, to).length > 0;
  const wantsRequests = pair.receiver.allowMessages === ECALLSTATES.ALLOW_CONTACT_REQ;
  const isTheirRequest = !isInvited && (wantsRequests || claims.theirs === true);
  // Somebody's link that was opened and put aside waits as a request from them.
  const isMyRequest = claims.mine === true && isInvited;
  if (isMyRequest) conversations.open(to, from.account);
  else conversations.open(from.account, to);
  const isUnasked = !isInvited && !isTheirRequest;
  const isDeleted = claims.isAhead === true;
  conversations.updateMember(chatId, to, {
    isSpam: isTheirRequest,
    isUnasked,
    isFriend,
    isDeleted,
  });
  conversations.updateMember(chatId, from.account, {
    isSpam: isMyRequest,
    isFriend: contacts.between(from.account, to).isFriend,
  });
}

/**
 * Shows the chat as it is stored now, unless it stays deleted there. `to` is the partner, whoever of the
 * two is shown it.
 */
export function showChat(
  { post }: Hub,
  audience: Audience,
  chat: Conversation,
  to = audience.account,
): void {
  if (memberIn(chat, audience.account).isDeleted) return;
  post.tell(audience, EScoketEvents.convoConfig, {
    type: EConvoType.CREATE,
    from: audience.sender.account,
    to,
    conversation: { ...conversationRecord(chat, audience.account), isGroup: false },
  });
}

/** Who has captured the chat since he was last let in, and so may be locked out of it. */
export const capturersIn = (chat: Pick<Chat, "details"> | null) =>
  memberFlagsFrom(chat?.details.hasCaptured);

/**
 * Whoever captures a chat is locked out of it, if the partner has asked for that. The partner's phone would do it,
 * but may be away, and meanwhile the sender's next connection, or another device of his, would let him in.
 */
export function lockOutUponCapture(
  { store, post }: Hub,
  { from, to, chatId, chat }: Pair,
  partner: Audience | null,
  { created }: { created: string },
): void {
  if (!chat) return;
  const last = recordFrom(chat.details.capturedAt);
  // A repeat, for want of an answer, may come after the lock has been lifted.
  if (Number(created) <= numberFrom(last[from.account])) return;

  const lock = { [from.account]: true };
  const isLocked = memberFlagsFrom(chat.details.blockUponSsFor)[to] === true;
  store.conversations.setDetails(chatId, {
    ...chat.details,
    capturedAt: { ...last, [from.account]: Number(created) },
    hasCaptured: { ...capturersIn(chat), ...lock },
    ...(isLocked && {
      chatLockedFor: { ...memberFlagsFrom(chat.details.chatLockedFor), ...lock },
    }),
  });
  if (!isLocked) return;
  const type = EConvoType.UPDATE_CHAT_LOCK;
  const event = { type, from: to, to: from.account, chatId, chatLockedFor: JSON.stringify(lock) };
  for (const audience of [ownDevicesOf(from), partner]) {
    if (audience) post.tell(audience, EScoketEvents.convoConfig, event);
  }
}

/** To the partner, and to the sender's other devices. */
export function announceChat(
  hub: Hub,
  { from, to, chatId }: Pair,
  partner: Audience,
  own = otherDevicesOf(from),
): void {
  const chat = hub.store.conversations.find(from.account, chatId);
  if (!chat) return;
  for (const audience of [partner, own]) showChat(hub, audience, chat, to);
}
