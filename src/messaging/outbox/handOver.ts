/** The ways an envelope gets to the server, and what follows its acknowledgement. */

import { withDeadline } from "@/core/async/deadline";
import { isHeldForPin } from "@/core/changedPin";
import { isWrittenSince } from "@/core/erasedSince";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { endWithAccount, socketService } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import { EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import type { MessageKey } from "@/wire/records/message";
import type { ChatConfigEnvelope } from "@/wire/socket/chatConfig";
import {
  awaitsOthers,
  type ChatConfigReply,
  chatConfigReplyShape,
  isKeyChanged,
  isPutOff,
  needsAnswerFirst,
} from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import { assertSignedIn } from "../friends/store";
import type { Sealed } from "./sealer";

const ACKNOWLEDGEMENT_DEADLINE_MS = 15_000;

/** This one message was not taken. Unlike a dead connection, it says nothing about the next. */
export class MessageRefusedError extends ExpectedError {
  override readonly name = "MessageRefusedError";
}

/** The receiver hasn't answered yet, and takes no more messages until then. */
export class UnansweredError extends MessageRefusedError {}

/**
 * The chat is closed to the account. A message that went on waiting would leave by itself on the day that this ends, so
 * it counts as refused.
 */
export class ClosedChatError extends MessageRefusedError {}

/** The friend has blocked the account. What waits leaves once he takes that back. */
export class BlockedError extends MessageRefusedError {}

/** The account is no longer in the group. */
export class NoMemberError extends ClosedChatError {}

/** The message goes later, by `oncePinHolds`. */
export class HeldForPinError extends ExpectedError {}

/** The message waits until others have fetched what the server keeps for them, or until somebody has joined the group. */
export class AwaitingOthersError extends ExpectedError {}

/** The friend has another key since, and couldn't read the message. */
export class KeyChangedError extends ExpectedError {}

/** What was written before the account's chats were given up leaves no more, though they may take a while to go. */
export function assertNotGivenUp(account: string, created: string): void {
  if (!prefs.ERASURE_OWED.of(account).get() || isWrittenSince(created, account)) return;
  throw new MessageRefusedError("The chats are being erased");
}

function acceptance(reply: unknown): ChatConfigReply {
  if (awaitsOthers(reply)) throw new AwaitingOthersError("The message has to wait for others");
  if (isPutOff(reply)) throw new ExpectedError("The server can't take the message now");
  if (needsAnswerFirst(reply)) throw new UnansweredError("The friend has to answer first");
  if (isKeyChanged(reply)) throw new KeyChangedError("The friend's key has changed");
  const accepted = checked(chatConfigReplyShape, reply);
  if (!accepted) throw new MessageRefusedError("The server refused the message");
  return accepted;
}

/** For a stored row, which is its own queue: now or not at all. */
export async function sendNow(
  { eventName, envelope }: Sealed,
  account: string,
): Promise<ChatConfigReply> {
  assertSignedIn(account);
  if (isHeldForPin()) throw new HeldForPinError("The message waits for the PIN");
  return acceptance(await socketService.askServer(eventName, envelope));
}

/** For a message that has no row and that nobody waits for. */
export function emitSealed({ eventName, envelope }: Sealed, account: string): void {
  assertSignedIn(account);
  socketService.emitSocketEvent(eventName, envelope);
}

/** For a message that has no row. The caller's wait ends; the envelope and `onAccepted` outlast it. */
export async function sendEventually(
  envelope: ChatConfigEnvelope,
  onAccepted?: () => Promise<void>,
): Promise<ChatConfigReply> {
  assertSignedIn(envelope.from);
  const answer = new Promise((resolve) =>
    socketService.emitSocketEvent(EScoketEvents.chatConfig, envelope, resolve),
  );
  const accepted = answer.then(async (reply) => {
    const result = acceptance(reply);
    await onAccepted?.();
    return result;
  });
  return endWithAccount(withDeadline(accepted, ACKNOWLEDGEMENT_DEADLINE_MS, "Sending a message"));
}

export function confirmAcknowledgement({ created }: MessageKey): void {
  socketService.emitSocketEvent(EScoketEvents.DELIVERY_ACKNOWLEDGEMENT, { created });
}

export async function markSent(key: MessageKey, account: string): Promise<void> {
  const { created, conversationId } = key;
  await Promise.all([
    dbService.updateMessgeSentTime(key, account),
    dbService.updateOnlyOneMessageByCreated(key, account),
  ]);
  assertSignedIn(account);
  confirmAcknowledgement(key);
  if (!isOneToOne(conversationId)) return;
  socketService.emitSocketEvent(EScoketEvents.UPDATE_SENT_STATUS, {
    messageId: created,
    chatId: conversationId,
  });
}
