/** What the chat of two people knows beyond what every chat does. */
import type { ChatScreenParams } from "@/services/chat/routes";
import { isBlocked } from "@/wire/records/friend";
import type { PersonPeer } from "../session/peer";
import { type ChatState, initialState } from "../session/state";
import type { ChatSession } from "../session/types";
import { type ChatLimits, isStrangerToPartner, limitsOf } from "./limits";

export interface PairState extends ChatState {
  peer: PersonPeer;
  /** The server knows the chat. */
  isChatExist: boolean;
  /** The chat waits among my requests. */
  isSpamChat: boolean;
  /** The chat waits among the partner's requests. */
  isInFriendsSpam: boolean;
  limits: ChatLimits;
}

export type PairSession = ChatSession<PairState>;

export function initialPairState(params: ChatScreenParams): PairState {
  const { chat, conv } = params;
  const person = conv.otherUser;
  const opening = { ...params, messages: chat.messages, peer: { kind: "person", person } } as const;
  const state = {
    ...initialState(opening),
    isChatExist: false,
    isSpamChat: params.isSpam || chat.isSpam,
    isInFriendsSpam: conv.isSpam[person.userNumber] ?? false,
  };
  return { ...state, limits: limitsOf(state, isStrangerToPartner(state) ? params.written : null) };
}

/** A screenshot has locked the partner out. */
export function isLockedForPartner({ chat, peer }: PairState): boolean {
  return chat.chatLockedFor[peer.person.userNumber] === true;
}

/** Whether something was written in the chat. Without a connection, only the stored row can tell. */
export function hasBegun({ chat, isChatExist }: PairState): boolean {
  return isChatExist || chat.id > 0;
}

export function isPartnerBlocked({ peer }: PairState): boolean {
  return isBlocked(peer.person);
}
