/** A group as a source of messages. */
import { currentUserNumber } from "@/core/account";
import { dbService } from "@/db";
import type { Arrival, Decrypted, Source } from "@/messaging/arrivals/incoming";
import { initInAppNotification } from "@/messaging/control/notices/banner";
import { cryptoService } from "@/transport";
import { EGroupTypes } from "@/wire/enums";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { MessageDraft } from "@/wire/records/message";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { fetchGroupKey, getAllGroupKeys } from "../keys/groupKeys";
import { keyOfReceived } from "../keys/messageKeys";
import { refreshGroup } from "../record/groups";
import { emitRemoveMessage } from "./acknowledge";
import { asGroupMessage } from "./items";
import { noteAwaited } from "./reports";
import { groupRuleFor } from "./rules";

async function open(payload: string, keys: readonly string[]): Promise<Decrypted | null> {
  for (const key of keys) {
    // A payload that brings its own key isn't opened: anybody could make one.
    const text = await cryptoService.generateDecryptedMessage(payload, key);
    if (text !== null) return { text, key };
  }
  return null;
}

/**
 * A group's key hardly ever changes. Asked for at each message that it doesn't open, it would let one
 * member hold up all others, on every phone.
 */
const KEY_HOLDS_FOR_MS = 60_000;
const givenAt = new Map<string, number>();

/** Tries the keys at hand, and asks the server once for one that isn't. */
function opener(groupId: string, account: string) {
  let atHand: Promise<string[]> | undefined;
  let fetched: Promise<string[]> | undefined;

  async function fetchKeys(): Promise<string[]> {
    const known = new Set(await atHand);
    const name = `${account}:${groupId}`;
    const age = performance.now() - (givenAt.get(name) ?? Number.NEGATIVE_INFINITY);
    if (known.size > 0 && age < KEY_HOLDS_FOR_MS) return [];
    if (await fetchGroupKey(groupId, account)) givenAt.set(name, performance.now());
    return (await getAllGroupKeys(groupId, account)).filter((key) => !known.has(key));
  }

  return async (payload: string): Promise<Decrypted | null> => {
    atHand ??= getAllGroupKeys(groupId, account);
    const opened = await open(payload, await atHand);
    if (opened) return opened;
    fetched ??= fetchKeys();
    return open(payload, await fetched);
  };
}

export function groupSource(groupId: string, account: string): Source {
  const openPrivate = opener(groupId, account);

  async function decrypt(message: WireMessage): Promise<Decrypted | null> {
    const group = await dbService.getConversationsbyId(groupId, account);
    if (!group?.isPublicGroup) return openPrivate(message.content);
    return open(message.content, [await keyOfReceived(asGroupMessage(message))]);
  }

  return {
    ruleFor: groupRuleFor,
    decrypt,
    acknowledge: (message) => emitRemoveMessage(message, account),
    noteOwnCopies: (copies) => noteAwaited(groupId, copies, account),
    // The server tells a message's author of each acknowledgement, and a fetched file tells of itself.
    reportDelivered() {},
    // What no key opened is stored, and asked for from there.
    reportUnreadable() {},
    showBanner(message: MessageDraft) {
      const mentionUsers = message.metaData?.mentionedUsers;
      initInAppNotification({ ...message, mentionUsers }, null, { chatId: groupId });
    },
  };
}

const OPENING: ReadonlySet<string> = new Set([
  EGroupTypes.REQUEST_ADD_USER,
  EGroupTypes.ON_ACCEPT_INVITE,
]);

interface GroupArrivals {
  chatId: string;
  account: string;
  arrivals: readonly Arrival[];
}

async function isHere({ chatId, account, arrivals }: GroupArrivals): Promise<boolean> {
  const group: ConversationRecord | null = await dbService.getConversationsbyId(chatId, account);
  if (group || OPENING.has(arrivals[0]?.message.type ?? "")) return true;
  return (await refreshGroup(chatId, account)) !== null;
}

/**
 * Null when the account is in no such group, and its messages are let go. Rejects when the server
 * can't say, and they come again.
 */
export async function findGroupSource(chat: GroupArrivals): Promise<Source | null> {
  const { chatId, account, arrivals } = chat;
  if (await isHere(chat)) return groupSource(chatId, account);
  if (currentUserNumber() === account) {
    for (const { message } of arrivals) emitRemoveMessage(message, account);
  }
  return null;
}
