/** Everything that waited on the server while the phone was away. */

import { currentUserNumber } from "@/core/account";
import { paced } from "@/core/async/paced";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { conversationsMerged } from "@/transport";
import { listFrom, recordFrom } from "@/wire/json";
import { hasTrait } from "@/wire/messageTypes";
import type { FriendRecord } from "@/wire/records/friend";
import { type WireMessage, wireMessageShape } from "@/wire/socket/chatConfig";
import { checked } from "@/wire/socket/shapes";
import type { Arrival } from "../../arrivals/incoming";
import { inChatOrder } from "../../arrivals/order";
import { processIncomingChatIds } from "../../chats/updates";
import { releaseServerCopy } from "../../control/serverCopy";
import { checkPendingInSentStateMessageAndStartSendingThem as resendPending } from "../../outbox/pending";
import { forgetStalls, takeInChat } from "../chatIntake";
import { processAdminNotice } from "../effects/adminBlock";
import { admit, isAdminNotice } from "../pair/admit";
import { findPairSource, pairSource, releaseMessage } from "../pair/source";
import { closeBatchIfDone, countChat, openBatch } from "./progress";

const SPEAK_UP_MS = 100;

interface Chat {
  chatId: string;
  partner: string;
  account: string;
  arrivals: Arrival[];
  /** The partner's record, when the caller has it at hand. */
  friend?: FriendRecord;
  isSequel?: boolean;
}

interface SortedBatch {
  chats: Chat[];
  adminNotices: WireMessage[];
  /** Malformed, or from somebody who isn't in the chat. */
  strays: Record<string, unknown>[];
}

/**
 * Orders by time, but an edit, reaction or erasure never passes what reached the server before it.
 * A text is dated as it leaves, so one that had to wait is younger than the edit, reaction or
 * erasure that waited for it.
 */
function inTimeOrder(arrivals: readonly Arrival[]): Arrival[] {
  let latest = 0;
  return arrivals
    .map((arrival) => {
      const { time, type } = arrival.message;
      latest = Math.max(latest, Number(time));
      return { arrival, place: hasTrait(type, "amendment") ? latest : Number(time) };
    })
    .sort((one, other) => one.place - other.place)
    .map(({ arrival }) => arrival);
}

export function sortBatch(batch: unknown, account: string): SortedBatch {
  const chats = new Map<string, Chat>();
  const adminNotices: WireMessage[] = [];
  const strays: SortedBatch["strays"] = [];
  for (const item of listFrom(batch).map(recordFrom)) {
    const conversationId = item.conversationId || item.chatId;
    const message = checked(wireMessageShape, { ...item, conversationId });
    const arrival = message && admit(message, account);
    if (arrival) {
      const { chatId, partner } = arrival;
      const chat = chats.get(chatId) ?? { chatId, partner, account, arrivals: [] };
      chats.set(chatId, chat);
      chat.arrivals.push(arrival);
    } else if (message && isAdminNotice(message, account)) adminNotices.push(message);
    else strays.push({ ...item, conversationId });
  }
  for (const chat of chats.values()) chat.arrivals = inTimeOrder(chat.arrivals);
  return { chats: [...chats.values()], adminNotices, strays };
}

async function catchUp(chat: Chat): Promise<void> {
  const findSource = async () =>
    chat.friend ? pairSource(chat.friend, chat.account) : findPairSource(chat);
  await takeInChat({ ...chat, findSource }, "batch");
}

/** Sends what this phone has waiting, once it has taken in a batch: for these chats, or for all. */
function speakUp(chatIds?: readonly string[]): void {
  // A backup engine that isn't at work yet has nothing to send.
  const uploaded = backupEngine
    .ifLoaded()
    ?.uploadPendingChangesNow(currentUserNumber(), "offline batch processed");
  if (uploaded) inBackground("Uploading the backup journal", uploaded);
  void resendPending(chatIds);
}

/** Chats end in quick succession, and one look at what is unsent serves them together. */
const caughtUp = new Set<string>();
const speakingUp = paced(
  "Speaking up after a batch",
  () => {
    if (currentUserNumber()) speakUp([...caughtUp]);
    caughtUp.clear();
  },
  { delayMs: SPEAK_UP_MS },
);

/**
 * The account whose batch came last. That batch is over only once the chats which an earlier
 * account left under way have ended too.
 */
let latestOwner = "";

/**
 * However a chat's batch ends, the chat is counted. Its own unsent messages leave only after it has
 * received its messages.
 */
export async function processSingleChatAndFriend(chat: Chat): Promise<void> {
  const work = inChatOrder(chat.chatId, () => catchUp(chat));
  await tolerate("Processing a chat's waiting messages", work);
  countChat(chat.chatId);
  const wasLast = closeBatchIfDone();
  const current = currentUserNumber();
  if (wasLast && current && (current === chat.account || current === latestOwner)) return speakUp();
  if (current !== chat.account) return;
  caughtUp.add(chat.chatId);
  speakingUp.request();
}

/** Chats run side by side, each in the order of its times. Resolves when all have ended. */
export async function processAllMessages(batch: unknown, isSequel = false): Promise<void> {
  const account = currentUserNumber();
  if (!account) return;
  latestOwner = account;
  writeLogToFile("Start processing single chat messages");
  const { chats, adminNotices, strays } = sortBatch(batch, account);
  if (isSequel) for (const chat of chats) chat.isSequel = true;
  else forgetStalls();

  for (const notice of adminNotices) {
    releaseMessage(notice);
    inBackground("Obeying a block", processAdminNotice(notice.content, account, "batch"));
  }
  for (const stray of strays) releaseServerCopy(stray, account);

  const messagesOf = ({ arrivals }: Chat) => arrivals.map(({ message }) => message);
  processIncomingChatIds(Object.fromEntries(chats.map((chat) => [chat.chatId, messagesOf(chat)])));
  openBatch(chats.length);
  if (chats.length > 0) await Promise.all(chats.map(processSingleChatAndFriend));
  else if (closeBatchIfDone()) {
    await conversationsMerged();
    speakUp();
  }
}
