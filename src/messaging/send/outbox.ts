/**
 * Unsent rows are the queue. Each chat has one sender at a time, which reads a row afresh just
 * before it goes: so a chat's messages leave in order, none twice, and none that was erased.
 */
import { RefusalError } from "@/api/errors";
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure } from "@/core/debugLog";
import { dbService } from "@/db";
import { hasTrait } from "@/wire/messageTypes";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { FriendRecord } from "@/wire/records/friend";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import type { ChatConfigReply } from "@/wire/socket/replies";
import { requireKeyedFriend } from "../friends/lookup";
import { assertSignedIn } from "../friends/store";
import { createRetries } from "../retries";
import { controlEnvelope, type EnvelopeOptions, sealedEnvelope, wireMessageOf } from "./envelope";
import { ensureConversation, getEstablishedConversation } from "./establish";
import { MessageRefusedError, markRefused, markSent, sendNow } from "./handOver";

const SENT_EARLIER: ChatConfigReply = { status: "ok", type: "msg_saved" };

export interface Route {
  account: string;
  chatId: string;
  to: string;
}

export interface RowOptions extends EnvelopeOptions {
  /** Sends it although it counts as sent. */
  isResend?: boolean;
}

interface Recipient {
  friend: FriendRecord;
  conversation: ConversationRecord | null;
}

const inTurn = createKeyedQueue();
const retries = createRetries("Sending what waits");

export function needsUpload({ type }: Pick<MessageRecord, "type">): boolean {
  return hasTrait(type, "uploaded");
}

/** Null when it has gone meanwhile. */
async function readUnsent(
  key: MessageKey & { user: string },
  { isResend }: RowOptions,
): Promise<MessageRecord | null> {
  const row = await dbService.getMessagebyCreated(key, key.user);
  if (!row?.content || row.isDeleted) throw new MessageRefusedError("The message was erased");
  assertSignedIn(key.user);
  return row.isMsgSent && !isResend ? null : row;
}

const isBlocked = (friend: FriendRecord) => friend.isBlockedByMe || friend.isBlockedByFriend;

/** `row` has just been read. */
async function transmit(
  row: MessageRecord,
  recipient: Recipient,
  options: RowOptions,
): Promise<ChatConfigReply> {
  const { conversationId, created, user: account } = row;
  assertSignedIn(account);
  const envelope = hasTrait(row.type, "unencrypted")
    ? controlEnvelope(recipient.friend.userNumber, wireMessageOf(row, account))
    : await sealedEnvelope(row, recipient, options);
  const key = { conversationId, created, user: account };
  try {
    const reply = await sendNow(envelope);
    await markSent(key, account);
    return reply;
  } catch (error) {
    if (error instanceof MessageRefusedError) await markRefused(key, account);
    throw error;
  }
}

async function sendRow(
  { account, chatId, to }: Route,
  { created, type }: MessageKey & { type: string },
  options: RowOptions,
): Promise<ChatConfigReply> {
  const key = { conversationId: chatId, created, user: account };
  // Before the chat is looked for too: a message that went with its chat must not bring it back.
  if (!(await readUnsent(key, options))) return SENT_EARLIER;

  const conversation = hasTrait(type, "unencrypted") ? null : await ensureConversation(to, account);
  const friend = await requireKeyedFriend(to, account);
  if (isBlocked(friend)) throw new MessageRefusedError("One of the two has blocked the other");

  const row = await readUnsent(key, options);
  return row ? transmit(row, { friend, conversation }, options) : SENT_EARLIER;
}

/** Null when something must be asked or refused before a message can go. */
async function readyRecipient({ account, chatId, to }: Route): Promise<Recipient | null> {
  const conversation = await getEstablishedConversation(chatId, account);
  const friend = await dbService.getFriendByNumber(to, account);
  return conversation && friend?.secretKey && !isBlocked(friend) ? { friend, conversation } : null;
}

async function readBacklog({ account, chatId }: Route): Promise<MessageRecord[]> {
  assertSignedIn(account);
  return (await dbService.getPendingMessagesByGroupId(chatId)) ?? [];
}

/** Stops at the first failure that would let a later message overtake an earlier one. */
async function sendBacklog(route: Route, unsent: readonly MessageRecord[]): Promise<void> {
  for (const row of unsent) {
    // One that shows as failed waits for its author, who may have said it otherwise since.
    if (needsUpload(row) || !row.isMessageDelivered) continue;
    try {
      await sendRow(route, row, { isPendingMessage: true });
    } catch (error) {
      if (!(error instanceof MessageRefusedError)) throw error;
      logFailure("Sending a waiting message", error);
    }
  }
}

/** The chat's one sender. Unless the server has said no, what it leaves unsent is tried again. */
async function inChatTurn<Result>(route: Route, send: () => Promise<Result>): Promise<Result> {
  const key = `${route.account}:${route.chatId}`;
  try {
    const result = await inTurn(key, send);
    retries.reset(key);
    return result;
  } catch (error) {
    const isRefused = error instanceof MessageRefusedError || error instanceof RefusalError;
    if (!isRefused) retries.schedule(route.account, key, () => flushChat(route));
    throw error;
  }
}

/** Sends what waits in a chat, uploads aside. */
export function flushChat(route: Route): Promise<void> {
  return inChatTurn(route, async () => sendBacklog(route, await readBacklog(route)));
}

/** Sends one stored row, after those of its chat that were written before it. */
export function sendInOrder(
  route: Route,
  message: MessageKey & { type: string },
  options: RowOptions = {},
): Promise<ChatConfigReply> {
  return inChatTurn(route, async () => {
    const recipient = await readyRecipient(route);
    const unsent = await readBacklog(route);
    const [next] = unsent;
    // The usual case, and one read is enough: nothing has to happen between it and the sending.
    if (recipient && next?.created === message.created) return transmit(next, recipient, options);

    const earlier = unsent.filter(({ created }) => Number(created) < Number(message.created));
    await sendBacklog(route, earlier);
    return sendRow(route, message, options);
  });
}
