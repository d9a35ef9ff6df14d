import { z } from "zod";
import { EMsgTypes, EScoketEvents, ESocketChatConfigEvents as Kind } from "@/wire/enums";
import { numberFrom } from "@/wire/fields";
import { hasTrait, isCopiedToOwnDevices, isSealedChange } from "@/wire/messageTypes";
import { pushTypeInPair } from "@/wire/push";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { listIn } from "../../input";
import { refuse } from "../../refusal";
import { byMember } from "../../views/conversation";
import { showsDelivery } from "../../views/referral";
import { shareReadMark as shareReadMarkInGroup } from "../groups/reporting";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import { type Router, WHILE_LEAVING } from "../line/router";
import {
  announceChat,
  chatIdOf,
  lockOutUponCapture,
  openChat,
  pairOf,
  partnerIn,
} from "../messages/chats";
import { wasErased } from "../messages/erasure";
import {
  controlMessage,
  createdsIn,
  type Draft,
  envelopeOf,
  messageOf,
  plainProfile,
  vouched,
} from "../messages/messages";
import { inForce, writtenOf } from "../messages/moments";
import {
  type Audience,
  admit,
  findPair,
  otherDevicesOf,
  ownDevicesOf,
  type Pair,
} from "../post/gate";
import { isNextInOrder } from "../post/order";
import { mayFollow } from "../post/pace";
import {
  approachOf,
  CLIENT_TYPES,
  countedAs,
  hasBegun,
  isCall,
  isContent,
  isOverLimit,
  isShownInChat,
  leftUntilAnswer,
  MESSAGES_TO_A_STRANGER,
} from "../post/rules";
import { isFromStranger, leaveDiskToReaders, spendStored } from "../post/space";

const sending = z.object({
  type: z.literal([Kind.CREATE, Kind.SPAM_MESSAGE, Kind.RESEND_MESSAGE]),
  to: field.userNumber,
  id: optional(field.textOrNumber()),
  conversationId: optional(field.text()),
  pushToken: optional(field.text()),
  syncPushToken: optional(field.flag),
  isPendingMessage: optional(field.flag),
  /** The receiver's public key, as the sender knows it. */
  sealedFor: optional(field.publicKey),
  /** Absent where nobody is to be notified. What it says is the sender's word, and never passed on. */
  pushData: z.unknown().optional(),
  message: messageOf(CLIENT_TYPES).refine(
    ({ type, content }) => !isContent(type) || (typeof content === "string" && content !== ""),
    "expected content",
  ),
});

const acceptance = z.object({
  type: z.literal(Kind.ALLOW_COMMUNICATION),
  to: field.userNumber,
  conversationId: optional(field.text()),
});

const readMark = z.object({
  type: z.literal(EMsgTypes.messageSeen),
  to: optional(field.userNumber),
  conversationId: field.text().min(1),
  lastCreated: optional(field.textOrNumber()),
  // The caller's phone has chosen it. At any length, the time still says how far was read.
  callId: optional(field.text()).catch(undefined),
});

const withoutEffect = z.object({ type: z.literal([Kind.RECEIVED_ACK, Kind.UNMOUNT_CHAT]) });

const chatConfig = z.discriminatedUnion("type", [sending, acceptance, readMark, withoutEffect]);

type Sending = z.infer<typeof sending>;

const ERASURES: readonly EMsgTypes[] = [EMsgTypes.conversationDeleted, EMsgTypes.deleteMessages];

const SAVED = { status: "ok", type: "msg_saved" };
const RELAYED = { status: "ok", type: "other_user_online" };

/** Such as a timer that is chosen ahead of all words: the first line of a chat that has been opened for it. */
const isFirstLine = (pair: Pair, message: Sending["message"]) =>
  pair.chat !== null &&
  !hasBegun(pair) &&
  hasTrait(message.type, "shown") &&
  countedAs(message) !== null;

/** The message's place in its chat: what a person writes, and a call, must find a chat to appear in. */
function enterInChat(hub: Hub, pair: Pair, partner: Audience, input: Sending): void {
  const { message, pushToken, syncPushToken } = input;
  const { conversations } = hub.store;
  const { chatId, chat, sides } = pair;
  // Each phone notes a call by itself: whoever has erased the chat since needs none for the notice.
  const begunAt = isContent(message.type) ? Number.POSITIVE_INFINITY : writtenOf(message);
  const lacksChat =
    !chat || chat.members.some((it) => it.isDeleted && begunAt > inForce(it.erasedUpTo));
  const opens =
    lacksChat && (isContent(message.type) || isCall(message.type) || isFirstLine(pair, message));
  if (opens) openChat(hub, pair, { begunAt });
  if (pushToken && (syncPushToken || !chat?.pushId)) conversations.setPushId(chatId, pushToken);
  if (isShownInChat(message.type)) conversations.touch(chatId, writtenOf(message));
  else if (hasTrait(message.type, "shown")) conversations.countEntry(chatId);
  // A sender who begins a deleted chat anew doesn't know what was set in it.
  if (opens) {
    announceChat(hub, pair, partner, sides?.sender.isDeleted ? ownDevicesOf(pair.from) : undefined);
  }
}

function countTowardsLimit({ store }: Hub, pair: Pair, type: EMsgTypes, name: string): void {
  const { firstMessages: sent = [], hasWritten = false } = pair.sides?.sender ?? {};
  const isNew = !sent.includes(name) && sent.length < MESSAGES_TO_A_STRANGER;
  const writes = isContent(type) && !hasWritten;
  if (!isNew && !writes) return;
  store.conversations.updateMember(pair.chatId, pair.from.account, {
    firstMessages: isNew ? [...sent, name] : sent,
    hasWritten: hasWritten || writes,
  });
}

/** The phones go by the server's count. The caller's own takes it from the answer, if it awaits one. */
function tellWhatIsLeft({ store, post }: Hub, { from, to, chatId }: Pair, type: EMsgTypes) {
  const pair = findPair(store, from, to);
  const left = pair && leftUntilAnswer(pair);
  if (left === null) return {};
  const event = { type: Kind.LEFT_UNTIL_ANSWER, from: from.account, conversationId: chatId, left };
  const audience = isContent(type) ? otherDevicesOf(from) : ownDevicesOf(from);
  post.tell(audience, EScoketEvents.chatConfig, event);
  return { leftUntilAnswer: left };
}

/** A discarded message never reached the partner, so only the sender's own devices hear of its chat. */
function shareDiscard({ post }: Hub, { message }: Sending, caller: Connection) {
  const { account } = caller;
  const partner = partnerIn(message.conversationId ?? "", account);
  post.deliver(otherDevicesOf(caller), asOwnCopy(envelopeOf(account, partner, message)));
  return SAVED;
}

function asOwnCopy<Sent extends { from: string; message: object }>(envelope: Sent): Sent {
  return { ...envelope, message: { ...envelope.message, receiver: envelope.from } };
}

/** What the database takes for each name, for each of the two. */
const KB_PER_NAME = 0.2;

/** Notes that the author has taken messages back. A partner who has blocked him keeps them. */
function noteTakenBack(
  hub: Hub,
  { chat, from }: Pair,
  partner: Audience | null,
  { content }: Sending["message"],
): void {
  const { store, limiter } = hub;
  if (!chat || !limiter.hasLeft("takenBack", from.account)) return;
  const ids = createdsIn(listIn(content));
  const accounts = partner ? [from.account, partner.account] : [from.account];
  if (!spendStored(hub, from, ids.length * accounts.length * KB_PER_NAME)) return;
  limiter.count("takenBack", from.account, ids.length);
  for (const account of accounts) {
    store.conversations.noteTakenBack(chat.chatId, account, { by: from.account, ids });
  }
}

/**
 * A change to a message waits without a line, and has no row from which it could be sealed anew. The author's phone repeats
 * it once it hears that nobody can read it, which somebody who hides what reaches him doesn't say.
 */
function askForChangeAgain(hub: Hub, caller: Connection, from: string, { created }: Draft): void {
  const report = { ...controlMessage(hub, EMsgTypes.messageNotDelivered, {}), content: created };
  hub.post.deliver(ownDevicesOf(caller), envelopeOf(from, caller.account, report));
}

/** Whoever has kept the chat with a closed account still changes it on all his devices. New words would reach nobody. */
function changeWithoutPartner(hub: Hub, pair: Pair, message: Sending["message"]) {
  if (isContent(message.type)) hub.lookups.person(pair.from, pair.to);
  if (message.type === EMsgTypes.deleteMessages) noteTakenBack(hub, pair, null, message);
  return SAVED;
}

function relay(hub: Hub, input: Sending, caller: Connection) {
  const { post, pushes } = hub;
  const { type, to, message: given, conversationId, pushData, sealedFor, ...details } = input;
  const { account } = caller;
  const message = vouched(hub, account, given, to);
  if (isContent(message.type)) leaveDiskToReaders(hub);
  if (to === account && message.type === EMsgTypes.deleteMessageForMe) {
    return shareDiscard(hub, input, caller);
  }
  chatIdOf(account, to, conversationId, message.conversationId);
  const envelope = envelopeOf(account, to, message, details);

  // A refusal further down undoes this too.
  if (isCopiedToOwnDevices(message.type)) post.deliver(otherDevicesOf(caller), asOwnCopy(envelope));
  if (to === account) return SAVED;
  const mayGo = () => mayFollow(hub, caller, to, message);
  if (!isNextInOrder(caller, to, message, mayGo)) refuse("inbox_full");

  if (message.type === EMsgTypes.delivery && !showsDelivery(hub.store, account, to)) return SAVED;

  const pair = pairOf(hub, caller, to);
  if (pair.isGone) return changeWithoutPartner(hub, pair, message);
  const { publicKey } = hub.store.accounts.get(to);
  // By his setting alone: whoever is blocked is answered as if the other were away.
  const isHiding = !pair.receiver.hideDS;
  // Whoever may ask for the key, wanted or not, may hear that it is another one. Earlier releases name none for an edit.
  if (isSealedChange(message.type)) {
    if (isHiding && sealedFor !== publicKey) askForChangeAgain(hub, caller, to, message);
  } else if (sealedFor && sealedFor !== publicKey) refuse("key_changed");
  // An unwanted sender hears what he would hear if the other were away.
  const partner = admit(pair, approachOf(message.type));
  if (hasTrait(message.type, "capture")) lockOutUponCapture(hub, pair, partner, message);
  if (message.type === EMsgTypes.deleteMessages) noteTakenBack(hub, pair, partner, message);
  if (!partner) return SAVED;
  // Nobody will ever read it, so it mustn't show as sent, should its author not hear of the erasure.
  if (wasErased(pair, message)) return isContent(message.type) ? refuse("expired") : SAVED;
  const name = countedAs(message);
  // The support team is limited in requests alone, and its own apps count the same way.
  const isSupport = hub.settings.supportTeam.includes(account) && !pair.sides?.receiver.isSpam;
  if (name !== null && !isSupport && isOverLimit(name, pair)) {
    // `conversationDeleted` only announces an erasure, which has already been carried out.
    return message.type === EMsgTypes.conversationDeleted ? SAVED : refuse("not_answered_yet");
  }

  enterInChat(hub, pair, partner, { ...input, message });
  if (name !== null) countTowardsLimit(hub, pair, message.type, name);
  if (isContent(message.type) && pair.sides?.sender.isSpam) acceptByWriting(hub, pair, caller);
  const sent =
    message.type === EMsgTypes.userPrivacy && isFromStranger(partner)
      ? envelopeOf(account, to, plainProfile(hub, account, to, message))
      : envelope;
  if (isHiding) {
    const sealedBy = hub.store.accounts.get(account).publicKey;
    Object.assign(sent.message, { sealedFor: publicKey, sealedBy });
  }
  // The app ignores a resend by that name, and for a request it takes neither a setting nor a call.
  const isRequest =
    type === Kind.SPAM_MESSAGE && isShownInChat(message.type) && !isCall(message.type);
  const outcome = post.deliver(partner, isRequest ? { ...sent, type } : sent);
  // What doesn't count towards a stranger's limit would make a phone ring without end.
  const isLoud = pair.isKnown || name !== null;
  if (pushData && isLoud && !hasTrait(message.type, "unpushed")) {
    pushes.ofMessage(partner, { type: pushTypeInPair(message.type), created: message.created });
  }
  if (outcome === "noDevice" && isContent(message.type)) {
    refuse("not_possible", { message: "Nobody reads this account's messages." });
  }
  const showsPresence = !pair.receiver.hideLastSeen && !pair.isBlocked;
  const reply = outcome === "sent" && showsPresence ? RELAYED : SAVED;
  if (name === null || pair.isFriend || pair.sides?.receiver.hasWritten) return reply;
  return { ...reply, ...tellWhatIsLeft(hub, pair, message.type) };
}

/** Only the one who holds a request can accept it, so the partner's flag stays as it is. */
function accept({ store, post }: Hub, input: z.infer<typeof acceptance>, caller: Connection) {
  const { type, to } = input;
  const { account } = caller;
  const conversationId = chatIdOf(account, to, input.conversationId);
  store.conversations.updateMember(conversationId, account, { isSpam: false });
  const event = { type, from: account, to, conversationId };
  post.tell(otherDevicesOf(caller), EScoketEvents.chatConfig, event);
  const pair = findPair(store, caller, to);
  const partner = pair && admit(pair, "upkeep");
  if (!partner || !pair.chat) return;
  const data = byMember(pair.chat, (member) => member.isSpam);
  post.tell(partner, EScoketEvents.chatConfig, { ...event, data });
}

/**
 * When both begin at once, the phone of the second knows of no request that it could accept, and takes the chat for
 * one of the other's.
 */
function acceptByWriting(hub: Hub, { to, chatId: conversationId }: Pair, caller: Connection): void {
  const type = Kind.ALLOW_COMMUNICATION;
  accept(hub, { type, to }, caller);
  const event = { type, from: to, to: caller.account, conversationId };
  hub.post.tell(ownDevicesOf(caller), EScoketEvents.chatConfig, event);
}

function shareReadMark(hub: Hub, mark: z.infer<typeof readMark>, caller: Connection): void {
  const { post, store } = hub;
  const { account } = caller;
  const { conversationId } = mark;
  if (mark.to && mark.to !== account) refuse("not_allowed");
  shareReadMarkInGroup(hub, caller, conversationId, mark.lastCreated ?? "");
  const event = EScoketEvents.chatConfig;
  const created = hub.nextCreated();
  const payload = { ...mark, from: account, to: account, created };
  const others = otherDevicesOf(caller);
  // A group's mark waits among its posts, and one for a chat that isn't there would wait for nothing.
  const isKept = store.conversations.chat(account, conversationId) !== null;
  if (isKept) {
    const name = { sender: account, conversationId, created, topic: mark.type };
    const readUpTo = numberFrom(mark.lastCreated) || Number.POSITIVE_INFINITY;
    post.notifyRead(others, { event, payload, ...name }, readUpTo);
  } else post.tell(others, event, payload);
}

export function chatHandlers(router: Router, hub: Hub): void {
  router.on(
    EScoketEvents.chatConfig,
    chatConfig,
    (input, caller) => {
      if ("message" in input) return relay(hub, input, caller);
      if (input.type === Kind.ALLOW_COMMUNICATION) {
        if (!mayFollow(hub, caller, input.to, input)) refuse("inbox_full");
        accept(hub, input, caller);
      }
      if (input.type === EMsgTypes.messageSeen) shareReadMark(hub, input, caller);
      return SAVED;
    },
    {
      ...WHILE_LEAVING,
      isFarewell: (input) => "message" in input && ERASURES.includes(input.message.type),
    },
  );
}
