/** The one way to another person. The post takes nothing but an `Audience`, and only this makes one. */
import { createChatID, partnerInChat } from "@/wire/chatId";
import type { Asker } from "../../security/lookups";
import type { Store } from "../../store";
import type { Chat, Member } from "../../store/conversations";
import type { DeviceRef } from "../../store/devices";
import { APPROACHES, type Approach, leftUntilAnswer, type Relation } from "./rules";

export type Sender = DeviceRef & Asker;

/** What the sender is to the receiver, which decides how much of his may wait there. */
export type Closeness = "self" | "friend" | "stranger" | "blocked";

/** All devices of an account, or all but one. */
class Audience {
  /** Keeps a record of the same shape from passing for an `Audience`. */
  declare private readonly isAdmitted: true;
  readonly sender: Asker;
  readonly account: string;
  readonly closeness: Closeness;
  readonly except: string | undefined;

  constructor(sender: Asker, account: string, closeness: Closeness, except?: string) {
    this.sender = sender;
    this.account = account;
    this.closeness = closeness;
    this.except = except;
  }
}

export type { Audience };

export const ownDevicesOf = (sender: Asker) => new Audience(sender, sender.account, "self");

export const otherDevicesOf = (sender: Sender) =>
  new Audience(sender, sender.account, "self", sender.udid);

/** A sender, a receiver, and what stands between them. */
export interface Pair<From extends Asker = Sender> extends Relation {
  from: From;
  to: string;
  chatId: string;
  chat: Chat | null;
  /** The receiver has closed his account. Nothing reaches him, but the sender may still have their chat. */
  isGone: boolean;
}

export function memberIn({ members }: Chat, account: string): Member {
  const member = members.find((candidate) => candidate.account === account);
  if (!member) throw new Error("A chat lacks one of its two members");
  return member;
}

/**
 * Whether he has ever written to somebody, who may be himself. A public link makes anybody a friend, but no link has its
 * owner answer.
 */
export const hasAnswered = (
  { conversations }: Pick<Store, "conversations">,
  from: string,
  by: string,
) => from === by || conversations.member(createChatID(from, by), by)?.hasWritten === true;

/** The same for a chat. Groups count as answered. */
export const hasAnsweredIn = (
  store: Pick<Store, "conversations">,
  chatId: string,
  account: string,
) => hasAnswered(store, partnerInChat(chatId, account) ?? account, account);

/** Null when `to` is the sender himself, or has no account, or none any more and no chat with him. */
export function findPair<From extends Asker>(
  { accounts, contacts, conversations }: Store,
  from: From,
  to: string,
): Pair<From> | null {
  const person = to === from.account ? null : accounts.find(to);
  if (!person) return null;
  const isGone = person.state === "closed";
  const chatId = createChatID(from.account, to);
  const chat = conversations.chat(from.account, chatId);
  if (isGone && !chat) return null;
  const sides = chat && { sender: memberIn(chat, from.account), receiver: memberIn(chat, to) };
  const { isFriend, isBlocked } = contacts.between(to, from.account);
  return {
    from,
    to,
    chatId,
    chat,
    isGone,
    sides,
    receiver: person.profile,
    isFriend,
    isKnown: isFriend || chat?.creator === to || sides?.receiver.hasWritten === true,
    haveMet: () => contacts.haveMet(from.account, to),
    isBlocked,
    isBlocking: contacts.between(from.account, to).isBlocked,
  };
}

/** Null when the receiver doesn't want this of the sender, who is not to be told so. */
export function admit(pair: Pair<Asker>, approach: Approach): Audience | null {
  if (pair.isGone || !APPROACHES[approach](pair)) return null;
  // A sender who may write without limit has been accepted.
  const isKnown = pair.isKnown || (pair.sides !== null && leftUntilAnswer(pair) === null);
  const closeness = pair.isBlocked ? "blocked" : isKnown ? "friend" : "stranger";
  return new Audience(pair.from, pair.to, closeness);
}

/** For an official account's messages. The receiver's settings are only for people, but his block holds for all. */
export const hearsOfficial = ({ from, to, isGone, isBlocked }: Pair<Asker>): Audience | null =>
  isGone || isBlocked ? null : new Audience(from, to, "friend");

/** Says nothing of whether `to` has an account. */
export function reach(store: Store, from: Asker, to: string, approach: Approach): Audience | null {
  const pair = findPair(store, from, to);
  return pair && admit(pair, approach);
}

/** To be asked as a call is placed, and again as it rings: its caller may have been blocked in between. */
export const reachByCall = (store: Store, from: Asker, to: string, isAudioCall: boolean) =>
  reach(store, from, to, isAudioCall ? "call" : "videoCall");
