import { getAccurateTime } from "@/core/clock";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { orElse } from "../engine/execute";
import { DISAPPEARING } from "../schema/tables/messageIndexes";
import { ALIVE, and, byKey, IN_GROUP, inChat, MINE, ofAccount, where } from "./filter";
import { markReplies } from "./replies";
import {
  BLANKED,
  findMessage,
  jsonColumn,
  listMessages,
  selectMessages,
  setColumns,
  setColumnsQuietly,
} from "./rows";

/** Starts the timer of an own message that the friend has seen. A repeated report adds no time. */
export async function updateBubbleMessageSeen(
  { conversationId, created }: MessageKey,
  seenAt: string,
  account = currentAccount(),
): Promise<MessageRecord[]> {
  const own = and(byKey(account, { conversationId, created }), MINE);
  const started = { isBubbleMsgSeen: true, bubbleMessageAddedTime: seenAt };
  await setColumns(started, and(own, "isBubbleMsgSeen IS NOT 1"));
  const seen = await selectMessages(own);
  if (seen.length > 0) {
    await markReplies(inChat(account, conversationId), [created], {
      isRepliedBubbleMessageSeen: true,
    });
  }
  return seen;
}

export function setBubbleMessageStartTime(key: MessageKey, startedAt: string): Promise<void> {
  return setColumnsQuietly({ bubbleMessageAddedTime: startedAt }, byKey(currentAccount(), key));
}

/** Also while the time of such a message has passed and nobody has cleared it yet. */
export async function hasActiveBubbleMessages(chatId: string): Promise<boolean> {
  const active = and(inChat(currentAccount(), chatId), DISAPPEARING, ALIVE);
  return (await findMessage(active, { index: "disappearing" })) !== null;
}

const RAN_OUT = `bubbleMessageAddedTime <> '' AND CAST(duration AS INTEGER) > 0
  AND CAST(bubbleMessageAddedTime AS INTEGER) + CAST(duration AS INTEGER) * 1000 < ?`;

/** The messages that ran out in one chat, or without one in every group. */
export function getExpiredGroupBubbleMessages(chatId?: string): Promise<MessageRecord[]> {
  const account = currentAccount();
  const chats = chatId ? inChat(account, chatId) : and(ofAccount(account), IN_GROUP);
  const expired = and(chats, DISAPPEARING, where(RAN_OUT, getAccurateTime()));
  return listMessages(expired, { index: "disappearing" });
}

/** Blanks a disappearing message that has run out. */
export function updateMessageIsSeenBit(key: MessageKey): Promise<void> {
  const finished = { ...BLANKED, isMsgSent: true, isBubbleTimerFinished: true };
  return setColumnsQuietly(finished, byKey(currentAccount(), key));
}

async function markOpened(key: MessageKey, account: string): Promise<MessageRecord | null> {
  const [message] = await selectMessages(byKey(account, key));
  if (!message || message.metaData.viewOnceViewed || message.isMsgDeleted) return message ?? null;

  const metaData = { ...message.metaData, viewOnceViewed: true };
  await setColumns(
    { metaData: jsonColumn(metaData), forceCalculateMessageHeightFlag: true },
    and(byKey(account, message), ALIVE),
  );
  return { ...message, metaData, forceCalculateMessageHeightFlag: true };
}

/** Records that a view-once message was opened; null when there is none or that failed. */
export function updateViewOnceOpened(
  key: MessageKey,
  account = currentAccount(),
): Promise<MessageRecord | null> {
  return orElse(markOpened(key, account), null);
}
