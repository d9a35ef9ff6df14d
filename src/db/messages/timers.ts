import { EListners } from "@/core/channels";
import { tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { getAccurateTime } from "@/core/time/clock";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { readRow } from "../engine/execute";
import { DISAPPEARING } from "../schema/tables/messageIndexes";
import { ALIVE, and, byKey, ifFleeting, inChat, MINE, typeHas, where } from "./filter";
import { markReplies } from "./replies";
import {
  BLANKED,
  findMessage,
  jsonColumn,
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
    emitLocalEvent(EListners.bubbleClockStarted);
    await markReplies(inChat(account, conversationId), [created], {
      isRepliedBubbleMessageSeen: true,
    });
  }
  return seen;
}

/**
 * Starts the timers of own messages once one of the two has blocked the other, as word that they were seen can't come any
 * more. They don't count as seen, so their reader keeps them until he has looked.
 */
export async function startUnseenTimers(chatId: string, account: string): Promise<void> {
  const sent = and(inChat(account, chatId), DISAPPEARING, MINE, "isMsgSent = 1");
  const started = { bubbleMessageAddedTime: String(getAccurateTime()) };
  await setColumns(started, and(sent, "bubbleMessageAddedTime = ''"), "disappearing");
  emitLocalEvent(EListners.bubbleClockStarted);
}

export async function setBubbleMessageStartTime(
  key: MessageKey,
  startedAt: string,
  account = currentAccount(),
): Promise<void> {
  const started = { isBubbleMsgSeen: true, bubbleMessageAddedTime: startedAt };
  await setColumnsQuietly(started, byKey(account, key));
  emitLocalEvent(EListners.bubbleClockStarted);
}

/** Counts a message even if its time has passed and nobody has cleared it yet. */
export async function hasActiveBubbleMessages(chatId: string): Promise<boolean> {
  const active = and(inChat(currentAccount(), chatId), DISAPPEARING, ALIVE);
  return (await findMessage(active, { index: "disappearing" })) !== null;
}

const RUNNING = "bubbleMessageAddedTime <> '' AND CAST(duration AS INTEGER) > 0";
const DEADLINE = "CAST(bubbleMessageAddedTime AS INTEGER) + CAST(duration AS INTEGER) * 1000";
export const RAN_OUT = `${RUNNING} AND ${DEADLINE} < ?`;

/** A capture notice carries the chat's timer but stays, or it could go before the partner saw it. */
const DUE = `${DISAPPEARING} AND isMsgDeleted IS NOT 1 AND NOT ${typeHas("capture")}`;

interface ExpiredInChat {
  account: string;
  chatId: string;
  messages: MessageRecord[];
}

/** What has run out on the phone, for all its accounts, chat by chat. */
export async function getExpiredMessages(now: number): Promise<ExpiredInChat[]> {
  const expired = and(DUE, where(RAN_OUT, now));
  const chats = new Map<string, ExpiredInChat>();
  for (const message of await selectMessages(expired, { index: "disappearing" })) {
    const { isMessageFor: account, conversationId: chatId } = message;
    const chat = chats.get(`${account}:${chatId}`) ?? { account, chatId, messages: [] };
    chat.messages.push(message);
    chats.set(`${account}:${chatId}`, chat);
  }
  return [...chats.values()];
}

/** When the next message runs out at the latest; null while no clock runs. */
export async function getNextDeadline(): Promise<number | null> {
  const next = await readRow<{ deadline: number | null }>(
    `SELECT min(${DEADLINE}) AS deadline FROM messages INDEXED BY messages_disappearing
     WHERE ${DUE} AND ${RUNNING}`,
  );
  return next?.deadline ?? null;
}

async function markOpened(key: MessageKey, account: string): Promise<MessageRecord | null> {
  const [message] = await selectMessages(byKey(account, key));
  if (!message || message.metaData.viewOnceViewed || message.isMsgDeleted) return message ?? null;

  const metaData = { ...message.metaData, viewOnceViewed: true };
  await setColumns(
    { metaData: jsonColumn(metaData), forceCalculateMessageHeightFlag: true },
    and(byKey(account, message), ALIVE, ifFleeting(message)),
  );
  return { ...message, metaData, forceCalculateMessageHeightFlag: true };
}

/** The reader's row of a view-once message keeps nothing by which its file could be had again. */
export function emptyViewOnce(message: MessageRecord, account: string): Promise<void> {
  const emptied = {
    ...BLANKED,
    content: JSON.stringify({ path: "", text: "" }),
    metaData: jsonColumn({ ...message.metaData, viewOnceViewed: true }),
    imageMetaData: "",
    // A phone that hadn't fetched the file yet has nothing to fetch any more, also if it has found that out.
    isMediaDownloaded: true,
    isMediaAvailable: true,
  };
  return setColumns(emptied, and(byKey(account, message), ALIVE, ifFleeting(message)));
}

/** Records that a view-once message was opened; null when there is none or that failed. */
export function updateViewOnceOpened(
  key: MessageKey,
  account = currentAccount(),
): Promise<MessageRecord | null> {
  return tolerate("Marking what can be opened once", markOpened(key, account), null);
}
