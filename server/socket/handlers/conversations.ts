import { z } from "zod";
import { EConvoType, EScoketEvents } from "@/wire/enums";
import { memberFlagsFrom } from "@/wire/records/conversation";
import { locksSetBy } from "@/wire/socket/chatLocks";
import { muteBegun } from "@/wire/time";
import * as field from "../../http/fields";
import { optional } from "../../http/fields";
import { refuse } from "../../refusal";
import type { Chat } from "../../store/conversations";
import { flatConversation } from "../connecting/greeting";
import { seatIn } from "../groups/rights";
import type { Hub } from "../hub";
import type { Connection } from "../line/connections";
import { type Router, WHILE_LEAVING } from "../line/router";
import {
  announceChat,
  capturersIn,
  chatIdOf,
  openChat,
  pairOf,
  partnerIn,
  showChat,
} from "../messages/chats";
import { eraseForBoth, eraseForSelf } from "../messages/erasure";
import { createdField, repeatOnOwnDevices } from "../messages/messages";
import { chosenLast, inForce, unlessOverruled } from "../messages/moments";
import { admit, findPair, otherDevicesOf, ownDevicesOf, type Pair } from "../post/gate";
import { mayFollow } from "../post/pace";
import { hasBegun, leftUntilAnswer } from "../post/rules";

const chatId = field.text().min(1);
const to = field.userNumber;
const flags = z.unknown().optional().transform(memberFlagsFrom);
const lockMaps = z.object({ enableChatLock: flags, chatLockedFor: flags, blockUponSsFor: flags });
const duration = optional(z.coerce.number().min(0).max(Number.MAX_SAFE_INTEGER));
/** In seconds. With a fraction, messages would say that they disappear, and stay. */
const timer = optional(z.coerce.number().int().min(0).max(Number.MAX_SAFE_INTEGER));
/** Of two choices the later one holds, whichever comes last. Earlier releases don't say when it was made. */
const moment = optional(z.coerce.number().int().positive());
const named = z.object({ chatId });
/** A chat that is begun, or begun anew: not if it has been erased since. */
const begun = named.extend({ created: moment });
const timerChoice = named.extend({
  bubbleMessageTimer: timer,
  timerChosenAt: moment,
});

const lockChoice = named.extend({ lockChosenAt: moment });
/** When each of the two has last chosen something. */
const choiceTimes = z.record(z.string(), z.number()).default({});

const creation = z.object({
  type: z.literal(EConvoType.CREATE),
  to,
  conversation: lockMaps.extend({
    ...begun.shape,
    isSpam: flags,
    pushId: optional(field.text()),
    bubbleMessageTimer: timer,
  }),
});

const revival = z.object({
  type: z.literal(EConvoType.FETCH_ALL_CHATS),
  to,
  conversation: begun,
});

const locksChoice = lockMaps.extend({
  type: z.literal(EConvoType.UPDATE_CHAT_LOCK),
  to,
  chatId,
  chosenAt: moment,
});

const change = z.discriminatedUnion("type", [
  z.object({
    type: z.literal([EConvoType.OFFLINELOCK, EConvoType.OFFLINEUNLOCK]),
    to,
    conversation: lockChoice,
  }),
  z.object({
    type: z.literal(EConvoType.UPDATE_BUBBLE_TIMER),
    to,
    conversation: timerChoice,
  }),
  locksChoice,
]);

const muting = z.object({
  type: z.literal([EConvoType.MUTE, EConvoType.UNMUTE]),
  chatId,
  muteFor: duration,
  chosenAt: moment,
});

const erasure = z.object({
  type: z.literal([EConvoType.DELETEFOREVEYONE, EConvoType.DELETE_FOR_ME]),
  conversation: named,
  upTo: optional(z.number().int().positive()),
  keptOutUpTo: optional(z.number().int().nonnegative()),
  had: optional(z.array(z.tuple([field.userNumber, createdField])).max(1000)),
});

const convoConfig = z.discriminatedUnion("type", [creation, revival, change, muting, erasure]);

type LockMaps = z.infer<typeof lockMaps>;

/** Somebody who has captured nothing is never locked out: he couldn't lift that lock. */
function mergeLocks(stored: LockMaps, given: LockMaps, { from, to, chat }: Pair): LockMaps {
  const mayBeLocked = stored.chatLockedFor[to] || capturersIn(chat)[to];
  const isClaim = given.chatLockedFor[to] && !mayBeLocked;
  const allowed = locksSetBy(from.account, to, {
    enableChatLockObj: given.enableChatLock,
    chatLockedForObj: isClaim ? {} : given.chatLockedFor,
    blockUponSsForObj: given.blockUponSsFor,
  });
  return {
    enableChatLock: { ...stored.enableChatLock, ...allowed.enableChatLockObj },
    chatLockedFor: { ...stored.chatLockedFor, ...allowed.chatLockedForObj },
    blockUponSsFor: { ...stored.blockUponSsFor, ...allowed.blockUponSsForObj },
  };
}

/** The app repeats this for chats that exist: then it only brings back one that was deleted. */
function create(hub: Hub, input: z.infer<typeof creation>, caller: Connection): void {
  const { conversations } = hub.store;
  const { conversation } = input;
  const id = chatIdOf(caller.account, input.to, conversation.chatId);
  if (input.to === caller.account) return;
  const pair = pairOf(hub, caller, input.to);
  const partner = admit(pair, "opening");
  if (!partner) return;

  const { isSpam, pushId = "", bubbleMessageTimer = 0, created: begunAt } = conversation;
  const claims = { mine: isSpam[caller.account], theirs: isSpam[input.to], begunAt };
  openChat(hub, pair, { ...claims, isAhead: true });
  if (!pair.chat) {
    const locks = mergeLocks(lockMaps.parse({}), conversation, pair);
    conversations.setDetails(id, { bubbleMessageTimer, offlineLockedBy: "", ...locks });
    conversations.setPushId(id, pushId);
  }
  announceChat(hub, pair, partner);
}

function laterTimer(stored: Record<string, unknown>, given: z.infer<typeof timerChoice>) {
  const { bubbleMessageTimer = 0, timerChosenAt } = given;
  const chosenAt = unlessOverruled(timerChosenAt, Number(stored.timerChosenAt ?? 0));
  return chosenAt === null
    ? { bubbleMessageTimer: stored.bubbleMessageTimer, timerChosenAt: stored.timerChosenAt }
    : { bubbleMessageTimer, timerChosenAt: chosenAt };
}

/**
 * Only the one who set an offline lock can lift it or take it over. A phone that was away has to hear that, or it
 * would believe in its own.
 */
function lockedBy(
  offlineLockedBy: string,
  { from: { account }, to: partner, chat }: Pair,
  { lockChosenAt }: z.infer<typeof lockChoice>,
) {
  if (chat?.details.offlineLockedBy === partner) refuse("not_allowed");
  const times = choiceTimes.parse(chat?.details.lockTimes);
  const chosenAt = chosenLast(lockChosenAt, times[account]);
  return { offlineLockedBy, lockTimes: { ...times, [account]: chosenAt } };
}

/** A repeat, for want of an answer, would let somebody in who has been locked out again since. */
function locksAfter({ chosenAt, ...given }: z.infer<typeof locksChoice>, pair: Pair) {
  const { account } = pair.from;
  const details = pair.chat?.details;
  const times = choiceTimes.parse(details?.locksChosenAt);
  const isRepeat = chosenAt !== undefined && chosenAt <= inForce(times[account] ?? 0);
  const locks = isRepeat ? { ...given, chatLockedFor: {} } : given;
  return {
    ...mergeLocks(lockMaps.parse(details), locks, pair),
    ...(chosenAt && !isRepeat && { locksChosenAt: { ...times, [account]: chosenAt } }),
  };
}

function detailsAfter(input: z.infer<typeof change>, pair: Pair): Record<string, unknown> {
  switch (input.type) {
    case EConvoType.UPDATE_BUBBLE_TIMER:
      return laterTimer(pair.chat?.details ?? {}, input.conversation);
    case EConvoType.OFFLINELOCK:
      return lockedBy(pair.from.account, pair, input.conversation);
    case EConvoType.OFFLINEUNLOCK:
      return lockedBy("", pair, input.conversation);
    case EConvoType.UPDATE_CHAT_LOCK:
      return locksAfter(input, pair);
  }
}

/** Forgets the captures of a member who is let in again, so that it takes another to lock him out. */
function forgivingWhoIsLetIn(before: Chat, details: Chat["details"]): Chat["details"] {
  const isLocked = memberFlagsFrom(details.chatLockedFor);
  const wasLocked = Object.entries(memberFlagsFrom(before.details.chatLockedFor));
  const letIn = wasLocked.filter(([member, was]) => was && !isLocked[member]);
  if (letIn.length === 0) return details;
  const forgiven = Object.fromEntries(letIn.map(([member]) => [member, false]));
  return { ...details, hasCaptured: { ...capturersIn(before), ...forgiven } };
}

/**
 * What of a change only lifts the caller's own locks. They close the chat to him too, so he may do that while the
 * partner wants to hear nothing of him.
 */
function liftingOf(input: z.infer<typeof change>): typeof input | null {
  if (input.type === EConvoType.OFFLINEUNLOCK) return input;
  if (input.type !== EConvoType.UPDATE_CHAT_LOCK) return null;
  const letIn = Object.entries(input.chatLockedFor).filter(([, isLocked]) => !isLocked);
  if (letIn.length === 0) return null;
  return { ...input, ...lockMaps.parse({}), chatLockedFor: Object.fromEntries(letIn) };
}

/** Whoever is away learns of it from the next `INIT`. */
function apply(hub: Hub, given: z.infer<typeof change>, caller: Connection): void {
  const { type, to } = given;
  const claimed = "chatId" in given ? given.chatId : given.conversation.chatId;
  const id = chatIdOf(caller.account, to, claimed);
  if (to === caller.account) return;
  const pair = pairOf(hub, caller, to);
  const partner = admit(pair, "upkeep");
  const input = partner ? given : liftingOf(given);
  if (!pair.chat || !input) return;

  const changes = detailsAfter(input, pair);
  const details = { ...pair.chat.details, ...changes };
  hub.store.conversations.setDetails(id, forgivingWhoIsLetIn(pair.chat, details));
  const asTexts = Object.entries(changes).map(([name, map]) => [name, JSON.stringify(map)]);
  const news =
    type === EConvoType.UPDATE_CHAT_LOCK
      ? { chatId: id, ...Object.fromEntries(asTexts) }
      : { conversation: { chatId: id, ...changes } };
  const event = { type, from: caller.account, to, ...news };
  // Whoever chose at the same moment as the other, or earlier, hears which choice holds.
  const own = type === EConvoType.UPDATE_BUBBLE_TIMER ? ownDevicesOf : otherDevicesOf;
  for (const audience of [partner, own(caller)]) {
    if (audience) hub.post.tell(audience, EScoketEvents.convoConfig, event);
  }
}

/** Brings a deleted chat back for the two, but for who has erased it since it was begun anew. */
function revive(hub: Hub, input: z.infer<typeof revival>, caller: Connection): void {
  const { type, to, conversation } = input;
  const { conversations } = hub.store;
  const id = chatIdOf(caller.account, to, conversation.chatId);
  if (to === caller.account) return;
  const pair = pairOf(hub, caller, to);
  const partner = admit(pair, "opening");
  if (!pair.chat || !partner) return;

  openChat(hub, pair, { begunAt: conversation.created });
  if (conversations.member(id, to)?.isDeleted) return;
  const event = { type, from: caller.account, to, conversation: { chatId: id } };
  hub.post.tell(partner, EScoketEvents.convoConfig, event);
  const revived = conversations.find(caller.account, id);
  if (revived) showChat(hub, otherDevicesOf(caller), revived, to);
}

function setMute(hub: Hub, input: z.infer<typeof muting>, caller: Connection): void {
  const { type, chatId: id, muteFor = 0 } = input;
  const { account } = caller;
  const inGroup = seatIn(hub, id, account)?.own;
  if (!inGroup) partnerIn(id, account);
  const known = inGroup ?? hub.store.conversations.member(id, account);
  const isMuted = type === EConvoType.MUTE;
  const muteChosenAt = chosenLast(input.chosenAt, known?.muteChosenAt);
  const mute = {
    mutedAt: isMuted ? muteBegun(muteChosenAt, muteFor, Date.now()) : null,
    mutedMinutes: isMuted ? muteFor : null,
    muteChosenAt,
  };
  if (inGroup) hub.store.groups.setMember(id, account, mute);
  else hub.store.conversations.updateMember(id, account, mute);
  const { mutedAt } = mute;
  repeatOnOwnDevices(hub, caller, { type, chatId: id, muteFor, mutedAt, chosenAt: muteChosenAt });
}

function erase(
  hub: Hub,
  { type, conversation, upTo, keptOutUpTo, had }: z.infer<typeof erasure>,
  caller: Connection,
): void {
  const partner = partnerIn(conversation.chatId, caller.account);
  if (type === EConvoType.DELETEFOREVEYONE) eraseForBoth(hub, caller, partner, upTo);
  else eraseForSelf(hub, caller, conversation.chatId, { upTo, seenUpTo: keptOutUpTo, had });
}

export function conversationHandlers(router: Router, hub: Hub): void {
  router.on(
    EScoketEvents.convoConfig,
    convoConfig,
    (input, caller) => {
      if ("to" in input && !mayFollow(hub, caller, input.to, input)) refuse("inbox_full");
      switch (input.type) {
        case EConvoType.CREATE:
          return create(hub, input, caller);
        case EConvoType.FETCH_ALL_CHATS:
          return revive(hub, input, caller);
        case EConvoType.MUTE:
        case EConvoType.UNMUTE:
          return setMute(hub, input, caller);
        case EConvoType.DELETEFOREVEYONE:
        case EConvoType.DELETE_FOR_ME:
          return erase(hub, input, caller);
        default:
          return apply(hub, input, caller);
      }
    },
    {
      ...WHILE_LEAVING,
      isFarewell: ({ type }) =>
        type === EConvoType.DELETEFOREVEYONE || type === EConvoType.DELETE_FOR_ME,
    },
  );

  router.on(
    EScoketEvents.checkConversationExists,
    z.object({ conversationId: chatId }),
    ({ conversationId }, caller) => {
      const { account } = caller;
      const partner = partnerIn(conversationId, account);
      // The note to self lives on the phones alone.
      if (partner === account) refuse("not_possible");
      const chat = hub.store.conversations.find(account, conversationId);
      const pair = chat && findPair(hub.store, caller, partner);
      const isUnseen = pair?.sides?.sender.isDeleted && !hasBegun(pair);
      const known = chat && {
        ...flatConversation(chat, account),
        // A phone accepts a deleted request once its chat is looked at. One that has never shown can't be meant.
        ...(isUnseen && { isSpam: JSON.stringify({ [partner]: pair.sides?.receiver.isSpam }) }),
        ...(pair && { leftUntilAnswer: leftUntilAnswer(pair) }),
      };
      const message = {
        isExist: chat !== null,
        bubbleMessageTimer: 0,
        offlineLockedBy: "",
        ...known,
      };
      return { status: "ok", message };
    },
  );
}
