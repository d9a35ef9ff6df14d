/** Which messages somebody may send to whom, and how many. */
import { hash } from "node:crypto";
import { ECALLSTATES, EMsgTypes } from "@/wire/enums";
import { isOn, recordFrom } from "@/wire/json";
import { hasTrait, type TypeWith, typesWith } from "@/wire/messageTypes";
import type { Member } from "../../store/conversations";
import type { Profile } from "../../store/profile";

const MESSAGES_INTO_A_REQUEST = 2;
export const MESSAGES_TO_A_STRANGER = 3;

/** What a person writes. It opens a chat, and counts towards the limits. */
export const CONTENT = typesWith("content");

/** All that a client may send. Every other type is the server's own word. */
export const CLIENT_TYPES = typesWith("relayed");

export const isContent = (type: EMsgTypes) => hasTrait(type, "content");

/** Content, and the lines that the app writes into a chat about something that happened. */
export const isShownInChat = (type: EMsgTypes) =>
  hasTrait(type, "content", "call", "capture", "invitation");

export const SHOWN_IN_CHAT = CLIENT_TYPES.filter(isShownInChat);

/** The line of a call, which each phone writes for itself as well. */
export const isCall = (type: EMsgTypes) => hasTrait(type, "call");

/** What goes when its chat is erased. */
export const CHAT_HISTORY = CLIENT_TYPES.filter(
  (type) => isShownInChat(type) || hasTrait(type, "amendment"),
);

/** Of that, what somebody wrote, and what he changed in it later. */
export const MISSABLE = CHAT_HISTORY.filter(
  (type) => hasTrait(type, "content") || hasTrait(type, "amendment"),
);

/** How a receiver stands towards a sender. */
export interface Relation {
  receiver: Pick<
    Profile,
    | "allowCalls"
    | "allowGroupsInvitation"
    | "allowMessages"
    | "allowVideoCalls"
    | "allowVoiceNotes"
    | "hideDS"
    | "hideLastSeen"
  >;
  /** The receiver has added the sender. */
  isFriend: boolean;
  /** By the receiver's own doing: he has added the sender, begun their chat, or written in it. */
  isKnown: boolean;
  /** One of the two has added or blocked the other, which any stranger can do. */
  haveMet(): boolean;
  /** The receiver has blocked the sender. */
  isBlocked: boolean;
  /** The sender has blocked the receiver. */
  isBlocking: boolean;
  /** Each one's side of their chat, if they have one. */
  sides: { sender: Member; receiver: Member } | null;
}

type Rule = (relation: Relation) => boolean;

const settingsAdmit: Rule = ({ receiver, isFriend, sides }) => {
  if (receiver.allowMessages === ECALLSTATES.DISABLED) return false;
  if (isFriend || receiver.allowMessages !== ECALLSTATES.FRIENDS) return true;
  // "Friends only" keeps new people out; it doesn't end the chats that stand.
  return sides !== null && !sides.receiver.isDeleted;
};

const noBlock: Rule = (it) => !it.isBlocked && !it.isBlocking;
const haveTie: Rule = (it) => it.isKnown || it.sides !== null;
const mayWrite: Rule = (it) => noBlock(it) && settingsAdmit(it);
const mayRemark: Rule = (it) => mayWrite(it) && haveTie(it);
const isHeard: Rule = (it) => !it.isBlocked && (it.isKnown || mayRemark(it));
const haveDealt: Rule = (it) => haveTie(it) || (settingsAdmit(it) && it.haveMet());
const mayBefriend: Rule = (it) => isHeard(it) || (mayWrite(it) && it.haveMet());

/** Somebody has seen something in their chat. */
export const hasBegun: Rule = ({ sides }) =>
  sides !== null && [sides.sender, sides.receiver].some((it) => it.firstMessages.length > 0);

const takesVoice: Rule = ({ receiver: { allowVoiceNotes }, isFriend }) =>
  allowVoiceNotes === ECALLSTATES.FRIENDS ? isFriend : allowVoiceNotes !== ECALLSTATES.DISABLED;

const takesGroups: Rule = ({ receiver: { allowGroupsInvitation }, isFriend }) =>
  allowGroupsInvitation === ECALLSTATES.FRIENDS
    ? isFriend
    : allowGroupsInvitation !== ECALLSTATES.DISABLED;

const takesCalls =
  (kind: "allowCalls" | "allowVideoCalls"): Rule =>
  (it) =>
    noBlock(it) &&
    (it.receiver[kind] === ECALLSTATES.ALLOW_EVERYONE ||
      (it.receiver[kind] !== ECALLSTATES.DISABLED && it.isFriend));

/** Every way in which one person reaches another, and when it is open. */
export const APPROACHES = {
  /** Starts a chat, brings it back, or goes on with it. */
  writing: mayWrite,
  /**
   * Opens a chat ahead of its first message. Where that message would be refused, the chat would
   * stay empty. So the receiver's list shows a new one, and one that a stranger began and the receiver has deleted, only
   * with the sender's words.
   */
  opening: (it) =>
    mayWrite(it) &&
    !isOverLimit("", it) &&
    ((it.isKnown && hasBegun(it)) || !it.sides?.receiver.isDeleted),
  voice: (it) => mayWrite(it) && takesVoice(it),
  /** Shows in a chat, but can't start one: a banner, a reaction, an edit, typing. */
  remark: mayRemark,
  /** Keeps a chat in step: timers and locks. */
  upkeep: isHeard,
  /** What the sender's phone says by itself, as he reads. Whoever is blocked by him would see by it when he is here. */
  report: (it) => isHeard(it) && !it.isBlocking,
  /** What has reached the sender. The receiver may have blocked him since she wrote that. */
  receipt: (it) => !it.isBlocking && (isHeard(it) || (it.isBlocked && haveTie(it))),
  friendship: mayBefriend,
  /** The sender's name, picture, key and permissions. */
  profile: (it) => noBlock(it) && mayBefriend(it),
  /** What was written can always be taken back, but whoever has blocked its author keeps it. */
  erasure: (it) => !it.isBlocked && haveTie(it),
  /** The sender has blocked or unblocked the receiver. It passes a block. */
  parting: (it) => it.isBlocked || haveDealt(it),
  /** The sender has closed his account, and what he wrote goes with him. Whoever has blocked him keeps it. */
  farewell: (it) => !it.isBlocked && haveDealt(it),
  /** Into a group. */
  groupInvitation: (it) => noBlock(it) && takesGroups(it),
  call: takesCalls("allowCalls"),
  videoCall: takesCalls("allowVideoCalls"),
  /** The receiver has asked to see the sender's presence. */
  presence: noBlock,
} satisfies Record<string, Rule>;

export type Approach = keyof typeof APPROACHES;

/** A change to another message has no family to go by: some show in the chat, as a reaction does. */
const APPROACH_BY_TYPE: Partial<Record<EMsgTypes, Approach>> &
  Record<TypeWith<"amendment">, Approach> = {
  [EMsgTypes.voice]: "voice",
  [EMsgTypes.reaction]: "remark",
  [EMsgTypes.editMessage]: "remark",
  [EMsgTypes.deleteMessages]: "erasure",
  [EMsgTypes.delivery]: "receipt",
  [EMsgTypes.deleteMessageForMe]: "report",
  [EMsgTypes.bubbleMessageSeen]: "report",
  [EMsgTypes.viewOnceOpened]: "report",
  [EMsgTypes.ssUnblockRequest]: "upkeep",
  [EMsgTypes.conversationDeleted]: "upkeep",
  [EMsgTypes.userPrivacy]: "profile",
  [EMsgTypes.friendAction]: "friendship",
};

export function approachOf(type: EMsgTypes): Approach {
  const ownWay = APPROACH_BY_TYPE[type];
  if (ownWay) return ownWay;
  if (isContent(type) || isCall(type)) return "writing";
  if (isShownInChat(type)) return "remark";
  return hasTrait(type, "setting") ? "upkeep" : "report";
}

interface Countable {
  type: EMsgTypes;
  created: string;
  time?: unknown;
  content?: unknown;
}

/** The name under which a message counts towards a stranger's limit; null for what nobody sees. */
export function countedAs({ type, created, time, content }: Countable): string | null {
  if (isContent(type)) return created;
  // A phone knows a call again by its time and its entry, whatever the message is called.
  if (hasTrait(type, "call")) return `${type} ${hash("sha256", `${created} ${time} ${content}`)}`;
  const isUnseen = type === EMsgTypes.chatLockOnSSMsg && isOn(recordFrom(content).messageNotAdded);
  const isNotice =
    isShownInChat(type) || hasTrait(type, "setting") || type === EMsgTypes.conversationDeleted;
  return isNotice && !isUnseen ? `${type} ${created}` : null;
}

function limitOf({ receiver, isFriend, sides }: Relation): number {
  if (isFriend || !sides || sides.receiver.hasWritten) return Infinity;
  if (sides.receiver.isSpam) return MESSAGES_INTO_A_REQUEST;
  // Under the other settings a chat that is no request has been accepted, unless it is from before.
  const isUnasked =
    receiver.allowMessages === ECALLSTATES.ALLOW_EVERYONE || sides.receiver.isUnasked;
  return isUnasked ? MESSAGES_TO_A_STRANGER : Infinity;
}

/** How many more may follow before the receiver has answered. Null where nothing limits them. */
export function leftUntilAnswer(relation: Relation): number | null {
  const limit = limitOf(relation);
  if (limit === Infinity) return null;
  return Math.max(0, limit - (relation.sides?.sender.firstMessages.length ?? 0));
}

/** A repeat of a message that was let through is let through again. */
export function isOverLimit(name: string, relation: Relation): boolean {
  const sent = relation.sides?.sender.firstMessages ?? [];
  return sent.length >= limitOf(relation) && !sent.includes(name);
}
