/** What waited for the account's groups while the phone was away. */
import { currentUserNumber } from "@/core/account";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { isSocketConnected } from "@/core/state/socket";
import {
  filterSocketGroupProcessedIds,
  updateSocketGroupProcessedIds,
  updateSocketGroupProcessedState,
} from "@/core/store";
import { dbService } from "@/db";
import { arrivalOf } from "@/messaging/arrivals/arrival";
import type { Arrival } from "@/messaging/arrivals/incoming";
import { inChatOrder } from "@/messaging/arrivals/order";
import { processIncomingChatIds } from "@/messaging/chats/updates";
import { checkGroupPendingMessages } from "@/messaging/outbox/pending";
import { createBatchProgress } from "@/messaging/receive/batch/progress";
import { settleBatch, takeInChat } from "@/messaging/receive/chatIntake";
import { conversationsMerged } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import { textFrom } from "@/wire/fields";
import { listFrom, recordFrom } from "@/wire/json";
import type { ConversationRecord } from "@/wire/records/conversation";
import { groupBatchItemShape, groupBatchShape } from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { emitGroupChangeAllkey, settleGroupKey } from "../keys/groupKeys";
import { isListedByServer, refreshGroup, removeGroup, storeGroupFields } from "../record/groups";
import { excluding, leaving } from "../record/lists";
import { type GroupStanding, groupStanding, hasOnlyAsked } from "../standing";
import { emitRemoveMessage } from "./acknowledge";
import { retryUnread } from "./retry";
import { findGroupSource } from "./source";

/** In all others a group may be missing from the server's list. Earlier releases kept it for the refused. */
const TO_BE_SETTLED: ReadonlySet<GroupStanding> = new Set([
  "admin",
  "member",
  "invited",
  "asking",
  "refused",
]);

interface Waiting {
  chatId: string;
  account: string;
  arrivals: Arrival[];
}

const { openBatch, closeBatchIfDone, countChat } = createBatchProgress(
  {},
  {
    setProcessed: updateSocketGroupProcessedState,
    setIds: updateSocketGroupProcessedIds,
    dropId: filterSocketGroupProcessedIds,
  },
);

function arrivalFrom(item: unknown, account: string): Arrival | null {
  const given = recordFrom(item);
  const groupId = textFrom(given.groupId || given.chatId || given.conversationId);
  const message = checked(groupBatchItemShape, { ...given, groupId });
  if (!message || isOneToOne(groupId)) return null;
  return arrivalOf(message, { author: message.user, chatId: groupId, account });
}

/**
 * Sorts what waited by group, each in the order in which the server took its messages. What is no
 * message is dropped.
 */
function sortBatch(batch: readonly unknown[], account: string): Waiting[] {
  const groups = new Map<string, Waiting>();
  for (const item of batch) {
    const arrival = arrivalFrom(item, account);
    if (!arrival) {
      const { created, user, groupId } = recordFrom(item);
      writeLogToFile(`Dropped a malformed message of group ${textFrom(groupId)}`);
      const stray = { created: textFrom(created), user: textFrom(user) };
      emitRemoveMessage({ ...stray, conversationId: textFrom(groupId) }, account);
      continue;
    }
    const { chatId } = arrival;
    const group = groups.get(chatId) ?? { chatId, account, arrivals: [] };
    groups.set(chatId, group);
    group.arrivals.push(arrival);
  }
  return [...groups.values()];
}

function catchUp(group: Waiting): Promise<void> {
  // A sequel, since the connection's first page of pairs has already forgotten the stalls of the
  // connection before.
  const chat = { ...group, findSource: () => findGroupSource(group), isSequel: true };
  return inChatOrder(group.chatId, () => takeInChat(chat, "batch"));
}

/**
 * Counts a group however taking it in has ended. Its own unsent messages go only after those that
 * waited for it.
 */
async function catchUpAndCount(group: Waiting): Promise<void> {
  await tolerate("Processing a group's waiting messages", catchUp(group));
  countChat(group.chatId);
  closeBatchIfDone();
  if (currentUserNumber() !== group.account) return;
  inBackground("Sending what waits", checkGroupPendingMessages(group.chatId));
}

/**
 * Somebody who was out of a group before it ended isn't told of the end, and the server's lists no
 * longer name the group to him. His phone may have been away since he was in it.
 */
async function leaveIfEnded({ chatId }: ConversationRecord, account: string): Promise<void> {
  if (isListedByServer(chatId)) return;
  await inChatOrder(chatId, async () => {
    const group = await dbService.getConversationsbyId(chatId, account);
    const standing = group && groupStanding(group, account);
    if (!standing || !TO_BE_SETTLED.has(standing)) return;
    const hadOnlyAsked = hasOnlyAsked(group, account);
    const found = await refreshGroup(chatId, account);
    if (found && groupStanding(found, account) === "asking") return;
    // An admin has refused him, or he has withdrawn his request: on another device, or here, and the answer was lost.
    const hasAskedInVain = hadOnlyAsked && hasOnlyAsked(found ?? group, account);
    if (hasAskedInVain) return removeGroup(chatId, account);
    if (found) return;
    const pendingRequests = excluding(group.pendingRequests, account);
    await storeGroupFields(group, { ...leaving(group, account), pendingRequests }, account);
  });
}

/** A group about which the server can't answer now must not hold up the others. */
async function settleGroups(account: string): Promise<void> {
  // From the cache: this runs at each connection, and hardly ever finds anything to settle.
  for (const group of await dbService.getConversations(account)) {
    if (!group.isGroup) continue;
    // The next connection looks again.
    if (currentUserNumber() !== account || !isSocketConnected()) return;
    await tolerate("Looking for an ended group", leaveIfEnded(group, account));
    // The message that told of the account's leaving may have been erased with the rest of the chat.
    await tolerate("Settling a group's key", settleGroupKey(group.chatId, account));
  }
}

/** To be called once all has been taken in: tries again what could not be done before. */
async function tidyUp(account: string): Promise<void> {
  await conversationsMerged();
  await settleGroups(account);
  await retryUnread(account);
}

/**
 * Takes in one page of what waited for groups, of which some may come ahead of what waited for pairs. Groups
 * run side by side. Never rejects: what fails stays on the server.
 */
export async function processGroupMessages(payload: unknown): Promise<void> {
  const account = currentUserNumber();
  const page = checked(groupBatchShape, payload);
  if (!account || !page) return;
  if (globalState.emitGroupKeyChange) {
    globalState.emitGroupKeyChange = false;
    emitGroupChangeAllkey();
  }
  const groups = sortBatch(page.data, account);
  const messagesOf = ({ arrivals }: Waiting) => arrivals.map(({ message }) => message);
  processIncomingChatIds(
    Object.fromEntries(groups.map((group) => [group.chatId, messagesOf(group)])),
    true,
  );
  openBatch(groups.length);
  if (groups.length === 0) closeBatchIfDone();
  await Promise.all(groups.map(catchUpAndCount));
  if (page.hasMore) return;
  inBackground("Settling what has come", settleBatch(account));
  inBackground("Looking for groups' keys", tidyUp(account));
}

/** The same for messages of one group that the caller has at hand. */
export async function processSingleChatAndFriend(messages: unknown): Promise<true> {
  const account = currentUserNumber();
  const [group] = sortBatch(listFrom(messages), account);
  if (!group) throw new TypeError("There is no group to catch up with");
  await catchUp(group);
  return true;
}
