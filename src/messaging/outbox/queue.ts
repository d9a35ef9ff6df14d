/**
 * Unsent rows are the queue. Each chat has one sender at a time, which reads a row afresh just
 * before it goes: so a chat's messages leave in order, none twice, and none that was erased. Only
 * uploads run beside it, and their rows join the queue when they are done.
 */

import { isRefused } from "@/api/errors";
import { createKeyedQueue } from "@/core/async/serial";
import { oncePinHolds } from "@/core/changedPin";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import type { IfRefused } from "@/db/messages/ifRefused";
import type { Hold } from "@/db/pendingEvents";
import { isTransferError } from "@/device/transfer/types";
import { commitAndTell, sendReleased } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import { hasTrait, type TypeWith } from "@/wire/messageTypes";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { groupEngine } from "../engines";
import { getChangedFriend } from "../friends/lookup";
import { assertSignedIn } from "../friends/store";
import { createRetries } from "../retries";
import {
  assertNotGivenUp,
  BlockedError,
  ClosedChatError,
  HeldForPinError,
  KeyChangedError,
  MessageRefusedError,
} from "./handOver";
import { pairSealer, partnerOf } from "./pairSealer";
import type { Recipient, Route, Sealed, Sealer, SealOptions } from "./sealer";
import { transmit, UploadOutdatedError } from "./transmit";
import { isUploaded, markMediaUploadFailed, mayPass, prepare } from "./uploads";

type Stored = MessageKey & { type: string };

const inTurn = createKeyedQueue();
const retries = createRetries("Sending what waits");

const keyOf = ({ account, chatId }: Route) => `${account}:${chatId}`;

export function needsUpload({ type }: Pick<MessageRecord, "type">): boolean {
  return hasTrait(type, "uploaded");
}

const groupSealer: Sealer = {
  atHand: async (route) => (await groupEngine.load()).atHand(route),
  reach: async (route, type) => (await groupEngine.load()).reach(route, type),
};

export function sealerOf({ chatId }: Route): Sealer {
  return isOneToOne(chatId) ? pairSealer : groupSealer;
}

/**
 * Has `seal` seal a change to a message. Null where the chat is closed to the account, by a block or since it has left
 * the group: the change stays on this phone then.
 */
export async function sealChange(
  route: Route,
  type: TypeWith<"amendment">,
  seal: (readers: Recipient) => Promise<Sealed>,
): Promise<Sealed | null> {
  try {
    return await seal(await sealerOf(route).reach(route, type));
  } catch (error) {
    if (error instanceof ClosedChatError || error instanceof BlockedError) return null;
    throw error;
  }
}

/** Null when the row is no longer unsent. */
async function readUnsent(
  { account, chatId }: Route,
  { created }: Stored,
): Promise<MessageRecord | null> {
  const key = { conversationId: chatId, created, user: account };
  const row = await dbService.getMessagebyCreated(key, account);
  if (!row?.content || row.isDeleted) throw new MessageRefusedError("The message was erased");
  assertSignedIn(account);
  assertNotGivenUp(account, created);
  if (row.isMsgSent) return null;
  // Its author queues it again if it is still to go.
  if (!row.isMessageDelivered) throw new MessageRefusedError("The message was given up");
  return row;
}

async function reach(route: Route, message: Stored): Promise<Recipient> {
  try {
    return await sealerOf(route).reach(route, message.type);
  } catch (error) {
    if (error instanceof ClosedChatError) {
      await dbService.updateMessageRefused(message, route.account);
    }
    throw error;
  }
}

/**
 * The friend's key may change before anything says so. The server compares it, and what it refuses is
 * sealed anew.
 */
async function sealAndSend(
  route: Route,
  row: MessageRecord,
  recipient: Recipient,
  options: SealOptions,
): Promise<void> {
  try {
    await transmit(row, recipient, { ...options, isKeyCompared: true });
  } catch (error) {
    if (!(error instanceof KeyChangedError)) throw error;
    await getChangedFriend(partnerOf(route), route.account);
    await sendRow(route, row, { ...options, refusedKey: recipient.publicKey });
  }
}

async function sendRow(route: Route, message: Stored, options: SealOptions): Promise<void> {
  // Checked before the chat is looked for: a message that was erased with its chat must not bring it back.
  if (!(await readUnsent(route, message))) return;
  const recipient = await reach(route, message);
  const row = await readUnsent(route, message);
  if (row) await sealAndSend(route, row, recipient, options);
}

async function readBacklog(route: Route): Promise<MessageRecord[]> {
  assertSignedIn(route.account);
  return (await dbService.getPendingMessagesByGroupId(route.chatId)) ?? [];
}

/** Stops at the first failure that would let a later message overtake an earlier one. */
async function sendBacklog(route: Route, unsent: readonly MessageRecord[]): Promise<void> {
  const options = { isPendingMessage: true };
  for (const row of unsent) {
    // A message that shows as failed waits for its author, who may have said it otherwise since.
    if (!row.isMessageDelivered || (needsUpload(row) && !isUploaded(row))) continue;
    try {
      await sendRow(route, row, options);
    } catch (error) {
      if (!(error instanceof MessageRefusedError)) throw error;
      logFailure("Sending a waiting message", error);
      if (error instanceof UploadOutdatedError) {
        inBackground("Uploading again", sendInOrder(route, row, options));
      }
    }
  }
}

/** For what the server may take by now, or will never: a friend is back, or the account leaves the group. */
export function sendSoon(route: Route): void {
  retries.hurry(keyOf(route));
}

/** Runs the chat's one sender. Unless the server has said no, messages that stay unsent are tried again. */
async function inChatTurn<Result>(route: Route, send: () => Promise<Result>): Promise<Result> {
  const key = keyOf(route);
  try {
    const result = await inTurn(key, send);
    retries.reset(key);
    return result;
  } catch (error) {
    const isFinal = error instanceof MessageRefusedError || isRefused(error);
    if (error instanceof HeldForPinError) {
      oncePinHolds(key, () => inBackground("Sending what waits", flushChat(route)));
    } else if (!isFinal) retries.schedule(route.account, key, () => flushChat(route));
    throw error;
  }
}

/** Sends the waiting messages of a chat. Starts no upload. */
export async function flushChat(route: Route): Promise<void> {
  await inChatTurn(route, async () => sendBacklog(route, await readBacklog(route)));
  // Events are also released when the friend reports the message, or when it is erased.
  await releaseHeld(route);
}

function sendAfterEarlier(route: Route, message: Stored, options: SealOptions): Promise<void> {
  return inChatTurn(route, async () => {
    const recipient = await sealerOf(route).atHand(route);
    const unsent = await readBacklog(route);
    const [next] = unsent;
    // The usual case, and one read is enough: nothing has to happen between it and the sending.
    if (recipient && next?.created === message.created && next.isMessageDelivered) {
      assertNotGivenUp(route.account, next.created);
      return sealAndSend(route, next, recipient, options);
    }

    const earlier = unsent.filter(({ created }) => Number(created) < Number(message.created));
    await sendBacklog(route, earlier);
    return sendRow(route, message, options);
  });
}

async function uploadAndSend(route: Route, message: Stored, options: SealOptions): Promise<void> {
  const row = await readUnsent(route, message);
  if (!row) return;
  const key = `${keyOf(route)}:${message.created}`;
  try {
    const recipient = await reach(route, row);
    await prepare(row, await recipient.fileKey(row));
    retries.reset(key);
  } catch (error) {
    // Only a server that was put back, or has crashed, is sent a file again, and this one isn't here any more.
    if (row.sentTime !== null && isTransferError(error, "missing")) {
      return dbService.updateMessageSentStatusByMessageId(row);
    }
    // On a full disk the mark can't be stored, and the retry mustn't depend on it.
    await tolerate("Marking a failed upload", markMediaUploadFailed(row, error));
    if (mayPass(error)) {
      const again = { ...options, isPendingMessage: true };
      retries.schedule(route.account, key, () => sendInOrder(route, message, again));
    }
    throw error;
  }
  try {
    await sendAfterEarlier(route, message, options);
  } catch (error) {
    if (!(error instanceof UploadOutdatedError)) throw error;
    await uploadAndSend(route, message, options);
  }
}

/**
 * Sends one stored row of a pair or a group, its files first. Older messages of its chat that are
 * ready go before it. When this rejects the row stays unsent.
 */
export function sendInOrder(
  route: Route,
  message: Stored,
  options: SealOptions = {},
): Promise<void> {
  const send = needsUpload(message) ? uploadAndSend : sendAfterEarlier;
  const sending = send(route, message, options);
  // What waits for a file's message goes too if that is refused.
  sending.catch(() => inBackground("Telling of a change", releaseHeld(route)));
  return sending;
}

/** Does `work` in the chat's turn, when none of its messages is half way out. */
export function betweenMessages<Result>(
  route: Route,
  work: () => Promise<Result>,
): Promise<Result> {
  return inTurn(keyOf(route), work);
}

/** An erasure must not pass the message that it is about. */
export function releaseHeld(route: Route): Promise<void> {
  return betweenMessages(route, async () =>
    sendReleased(await dbService.releaseHeldEvents(route.chatId, route.account)),
  );
}

/**
 * The message behind which news of a chat has to wait: if the news left before a waiting message
 * creates the chat, it would be lost.
 */
async function lastToLeave(chatId: string): Promise<string | undefined> {
  const unsent = (await dbService.getPendingMessagesByGroupId(chatId)) ?? [];
  // The notice of a lock creates none, and goes on waiting after a refusal.
  return unsent.findLast(
    (row) => row.isMessageDelivered && !needsUpload(row) && !hasTrait(row.type, "unencrypted"),
  )?.created;
}

/**
 * Like `commitAndTell`, for events about messages that may not have left yet. The events wait for
 * the message that is on its way and, across restarts, for the one `about` until it is sent or
 * gone. `ifRefused` says how the change is undone if the server refuses them.
 */
export async function commitAndTellChat<Result>(
  route: Route,
  {
    change,
    tell,
    about,
    ifRefused,
  }: {
    change(): Promise<Result>;
    tell(): void;
    about?: Hold["created"];
    ifRefused?: IfRefused | undefined;
  },
): Promise<Result> {
  const { account, chatId } = route;
  assertSignedIn(account);
  const hold = { conversationId: chatId, created: about };
  const result = await commitAndTell(change, tell, { hold, ifRefused });
  inBackground("Telling of a change", releaseHeld(route));
  return result;
}

/** Stores a setting of a pair's chat together with its notice. */
export async function commitWithNotice(
  route: Route,
  notice: MessageRecord,
  { change, tell }: { change(): Promise<unknown>; tell(): void },
): Promise<void> {
  const about = await lastToLeave(route.chatId);
  const store = () =>
    Promise.all([dbService.addMessage(notice, { account: route.account }), change()]);
  await commitAndTellChat(route, { change: store, tell, about });
}
