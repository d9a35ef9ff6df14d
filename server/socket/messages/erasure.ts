/** An erasure takes what was written up to its stamp, so it is harmless when it comes twice or late. */
import { createChatID, partnerInChat } from "@/wire/chatId";
import { EConvoType, EScoketEvents, ESocketChatConfigEvents } from "@/wire/enums";
import { firstNamed, type NamedMessage } from "@/wire/socket/shapes";
import { CALL_TIMES_DIFFER_BY_MS } from "@/wire/time";
import type { Asker } from "../../security/lookups";
import type { Steps } from "../../steps";
import { inStretches } from "../../steps";
import type { Store } from "../../store";
import type { Member } from "../../store/conversations";
import type { Hub } from "../hub";
import {
  type Audience,
  otherDevicesOf,
  ownDevicesOf,
  type Pair,
  reach,
  type Sender,
} from "../post/gate";
import { CHAT_HISTORY, CONTENT, isCall, SHOWN_IN_CHAT } from "../post/rules";
import { showChat } from "./chats";
import { type Draft, envelopeOf, namedNotice, repeatOnOwnDevices, vouched } from "./messages";
import { erasedUpTo, inForce, writtenOf } from "./moments";

const CALLS = SHOWN_IN_CHAT.filter(isCall);
const ALL_BUT_CALLS = SHOWN_IN_CHAT.filter((type) => !isCall(type));

/** An erasure without a stamp, or with one that can't have come yet, takes all that is written by now. */
const stampOf = (claimed = Date.now()): number => erasedUpTo(claimed);

/** Whether the message belongs to a part of the chat that its receiver has done away with. */
export function wasErased({ sides }: Pair, message: Draft): boolean {
  const isHistory = CHAT_HISTORY.some((type) => type === message.type);
  return isHistory && writtenOf(message) <= (inForce(sides?.receiver.keptOutUpTo ?? 0) || -1);
}

interface Erasure {
  chatId: string;
  upTo: number;
  /** Messages from before the stamp that are still on their way are erased too. */
  keepsOut: boolean;
  /** How far the waiting messages had reached the device that erases. */
  seenUpTo?: number;
  /** The newest messages that it had, if it names them. */
  had?: readonly NamedMessage[] | undefined;
  /** Although nothing has been written since. */
  staysOpen?: boolean;
}

/** Of two erasures for oneself, the earlier one may arrive last, and have seen more messages. */
function isRepeat(member: Member, { upTo, keepsOut, seenUpTo = upTo }: Erasure): boolean {
  if (keepsOut) return upTo <= inForce(member.keptOutUpTo);
  return upTo <= inForce(member.erasedUpTo) && seenUpTo <= inForce(member.seenUpTo);
}

/** False for a repeat, after which there is nothing to withdraw either. */
function closeChat({ conversations }: Store, account: string, erasure: Erasure): boolean {
  const { chatId, upTo, keepsOut, seenUpTo = upTo, staysOpen } = erasure;
  const member = conversations.member(chatId, account);
  if (member && isRepeat(member, erasure)) return false;

  conversations.noteErasure(chatId, account, {
    erasedUpTo: upTo,
    keptOutUpTo: keepsOut ? upTo : 0,
    seenUpTo,
  });
  const goesOn = staysOpen || (conversations.find(account, chatId)?.lastWritten ?? 0) > upTo;
  if (!goesOn) conversations.updateMember(chatId, account, { isDeleted: true });
  return true;
}

/** False for a repeat. */
function dropChat({ store, post }: Hub, audience: Audience, erasure: Erasure): boolean {
  if (!closeChat(store, audience.account, erasure)) return false;
  const { chatId, upTo, seenUpTo = upTo, had } = erasure;
  post.withdraw(audience, [chatId], seenUpTo, had);
  return true;
}

/** Lists the chat again for a phone that dropped it before the newer messages had arrived there. */
function relistIfGoingOn(hub: Hub, audience: Audience, chatId: string): void {
  const chat = hub.store.conversations.find(audience.account, chatId);
  if (chat) showChat(hub, audience, chat);
}

/**
 * The erasing phone ignores news of its chats until its erasure has been acknowledged, so it is
 * told afterwards. After a repeat too: the first answer was lost, and the phone has ignored all
 * news since.
 */
function relistForCaller(hub: Hub, caller: Sender, chatId: string): void {
  hub.turns.run("Listing what goes on", () => relistIfGoingOn(hub, ownDevicesOf(caller), chatId));
}

/** The erasing device had seen what was written up to `seen`. Newer messages still reach it, and need the chat. */
export function eraseForSelf(
  hub: Hub,
  caller: Sender,
  chatId: string,
  told: Pick<Erasure, "had"> & { upTo?: number | undefined; seenUpTo?: number | undefined },
): void {
  const { account } = caller;
  const { had = [] } = told;
  const upTo = stampOf(told.upTo);
  const seenUpTo = Math.min(told.seenUpTo ?? Number.POSITIVE_INFINITY, upTo);
  const others = otherDevicesOf(caller);
  // The erasing device hasn't seen what still waits for it, so the erasure spares that.
  const callsSeenUpTo = Math.min(seenUpTo + CALL_TIMES_DIFFER_BY_MS, upTo);
  const staysOpen =
    hub.post.hasWaiting(caller, chatId, ALL_BUT_CALLS, seenUpTo) ||
    // A text from a tunnel may have been written long before.
    hub.post.hasWaiting(caller, chatId, CONTENT, firstNamed(had), had) ||
    hub.post.hasWaiting(caller, chatId, CALLS, callsSeenUpTo);
  relistForCaller(hub, caller, chatId);
  // The erasing device has all notes to self that wait for the others, unless some wait for it too.
  const hasAllNotes = chatId === createChatID(account, account) && !staysOpen;
  const erasure = { chatId, upTo, keepsOut: false, staysOpen, had: told.had };
  const isNews = dropChat(hub, others, { ...erasure, seenUpTo: hasAllNotes ? upTo : seenUpTo });
  // Of two devices that erase at once, the first may have had what the other has yet to receive.
  if (!isNews && !told.had) return;
  const type = EConvoType.DELETE_FOR_ME;
  const conversation = { chatId };
  const reach = { upTo, keptOutUpTo: seenUpTo, had: told.had };
  const event = { type, from: account, to: account, conversation, ...reach };
  const notice = namedNotice(hub, account, EScoketEvents.convoConfig, event);
  hub.post.notify(others, { ...notice, isErasure: true });
}

export function eraseForBoth(hub: Hub, caller: Sender, partner: string, stamp?: number): void {
  const { account } = caller;
  const chatId = createChatID(account, partner);
  const upTo = stampOf(stamp);
  // Nobody knows when an erasure without a stamp was made, so what arrives after it may be newer.
  const erasure = { chatId, upTo, keepsOut: stamp !== undefined };
  const conversation = { chatId };
  if (dropChat(hub, ownDevicesOf(caller), erasure)) {
    const update = { type: "deleteForEveryOne", conversation, upTo };
    repeatOnOwnDevices(hub, caller, update, { isErasure: true });
  }
  relistForCaller(hub, caller, chatId);
  eraseAt(hub, caller, partner, erasure);
}

function eraseAt(hub: Hub, from: Asker, partner: string, erasure: Erasure): void {
  const theirDevices = reach(hub.store, from, partner, "erasure");
  if (theirDevices) eraseForPartner(hub, theirDevices, erasure);
}

/** For an account that is closed, and has no chats itself any more. */
export function eraseAtPartner(hub: Hub, from: Asker, partner: string, upTo: number): void {
  eraseAt(hub, from, partner, {
    chatId: createChatID(from.account, partner),
    upTo,
    keepsOut: true,
  });
}

function eraseForPartner(hub: Hub, theirDevices: Audience, erasure: Erasure): void {
  if (!dropChat(hub, theirDevices, erasure)) return;
  const { chatId, upTo } = erasure;
  const { sender, account: to } = theirDevices;
  const type = EConvoType.DELETEFOREVEYONE;
  const event = { type, from: sender.account, to, conversation: { chatId }, upTo };
  const notice = namedNotice(hub, sender.account, EScoketEvents.convoConfig, event);
  hub.post.notify(theirDevices, { ...notice, isErasure: true });
  relistIfGoingOn(hub, theirDevices, chatId);
}

/** When the account's last reversed PIN was entered. */
export const wipedUpTo = ({ store }: Hub, account: string): number =>
  inForce(store.accounts.get(account).profile.wipedUpTo);

/**
 * The reversed PIN: all of the caller's chats go, on the other side too. Whose they are, the server alone knows for sure: a
 * phone that has just taken the account hasn't had its lists yet.
 */
export function* eraseEverything(hub: Hub, caller: Sender, draft: Draft): Steps {
  const { account } = caller;
  const message = vouched(hub, account, draft);
  const upTo = writtenOf(message);
  const own = ownDevicesOf(caller);
  const { accounts, backups, contacts, conversations } = hub.store;
  accounts.update(account, { wipedUpTo: Math.max(wipedUpTo(hub, account), upTo) });
  // The phone deletes the files. If it is ended for good before that, the sweeper does.
  backups.snapshotWiped(account, upTo);
  const update = { type: "reversePinTriggered", upTo };
  const notice = repeatOnOwnDevices(hub, caller, update, { isErasure: true, topic: update.type });
  hub.pushes.clearShown(otherDevicesOf(caller), notice);
  const chatIds = conversations.idsOf(account);
  yield* inStretches(chatIds, (chatId) => {
    closeChat(hub.store, account, { chatId, upTo, keepsOut: true });
  });
  // After a repeat too: the first time may have ended half-way.
  hub.post.withdraw(own, chatIds, upTo);
  hub.store.calls.removeAll(account, upTo);

  const partners = chatIds.flatMap((chatId) => partnerInChat(chatId, account) ?? []);
  // Friends first: strangers can begin any number of chats.
  yield* inStretches(new Set([...contacts.friendNumbersOf(account), ...partners]), (friend) => {
    const theirDevices = reach(hub.store, caller, friend, "erasure");
    if (!theirDevices) return;
    const envelope = envelopeOf(account, friend, message);
    const { conversationId: chatId } = envelope;
    const erasure = { chatId, upTo, keepsOut: true };
    const { createdAt = contacts.between(account, friend).friendSince } =
      conversations.chat(account, chatId) ?? {};
    // A phone announces this notice under its sender's name, which a stranger may word as he likes. Nor does it concern
    // whoever came later: an entry without a line may be told weeks after.
    if (theirDevices.closeness !== "friend" || createdAt > upTo) {
      eraseForPartner(hub, theirDevices, erasure);
      return;
    }
    if (!dropChat(hub, theirDevices, erasure)) return;
    hub.post.notify(theirDevices, {
      event: EScoketEvents.chatConfig,
      payload: { ...envelope, type: ESocketChatConfigEvents.REVERSE_PIN_TRIGGERED },
      sender: account,
      conversationId: chatId,
      created: message.created,
      isErasure: true,
    });
    relistIfGoingOn(hub, theirDevices, chatId);
  });
  // Meanwhile others may have begun a chat.
  hub.errands.run(caller, "Listing what goes on", () =>
    inStretches(conversations.listedFor(account), (chatId) => relistIfGoingOn(hub, own, chatId)),
  );
}
