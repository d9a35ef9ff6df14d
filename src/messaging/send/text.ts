import { requireCurrentUser } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure, tolerate } from "@/core/debugLog";
import { type ErasedSince, hasGone, unlessErased, watchErasures } from "@/core/erasedSince";
import { dbService } from "@/db";
import { commitAndTell, cryptoService } from "@/transport";
import { createChatID, isOneToOne } from "@/wire/chatId";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { MessageMetaData, MessageRecord } from "@/wire/records/message";
import { requireKeyedFriend } from "../friends/lookup";
import { controlEnvelope, wireMessageOf } from "../outbox/envelope";
import { ensureLocalConversation } from "../outbox/establish";
import { emitSealed } from "../outbox/handOver";
import { sendInOrder } from "../outbox/queue";
import type { Route, Sealed } from "../outbox/sealer";
import { markRead } from "../telling/readSync";
import { ownMessage } from "./ownMessage";

export interface Written {
  text: string;
  /** The account that has begun the message, where another may have signed in since. */
  account?: string | undefined;
  /** The message's id, if it is shown already. */
  created?: string | undefined;
  /** The type of another message that is nothing but text: a sticker, a contact card, a group link. */
  type?: EMsgTypes;
  /** Travels unencrypted. */
  metaData?: MessageMetaData;
  /** Seconds that the message lives once it has been seen; 0 keeps it. */
  disappearsAfter?: number;
  /** Is told the message's `created` right before that is stored. */
  onStoring?: ((created: string) => void) | undefined;
  /** From `watchErasures`, for a message that was begun earlier. */
  isErased?: ErasedSince | undefined;
}

/** Goes to a person, or to a group that is here already. */
export type TextToSend = Written &
  ({ to: string; groupId?: undefined } | { groupId: string; to?: undefined });

export interface StoredText {
  message: MessageRecord;
  /** Whether the message was sent at this attempt. If not, it shows as unsent and waits for the next. */
  sent: Promise<boolean>;
}

const inTurn = createKeyedQueue();

/** The copy of a note to self for the account's other devices. Null if there are none. */
async function sealCopy(note: MessageRecord): Promise<Sealed | null> {
  const account = note.user;
  if (await dbService.isOnlyDevice(account)) return null;
  const { secretKey } = await requireKeyedFriend(account, account);
  const content = await cryptoService.encryptMessage({ message: note.content, secretKey });
  const envelope = controlEnvelope(account, wireMessageOf({ ...note, content }, account));
  return { eventName: EScoketEvents.chatConfig, envelope };
}

async function deliver(message: MessageRecord): Promise<boolean> {
  try {
    await sendInOrder({ account: message.user, chatId: message.conversationId }, message);
    return true;
  } catch (error) {
    logFailure("Sending a message", error);
    return false;
  }
}

export function recordOf(
  { text, created, type = EMsgTypes.text, metaData = {}, disappearsAfter = 0 }: Written,
  route: Route,
): MessageRecord {
  if (!text) throw new Error("There is nothing to send");
  const { account, chatId } = route;
  const isForGroup = !isOneToOne(chatId);
  const message = ownMessage({
    ...route,
    created,
    type,
    content: text,
    duration: disappearsAfter,
    metaData: { ...(isForGroup && { sender: account, receiver: account }), ...metaData },
    imageMetaData: { replyingTo: metaData.replyingTo },
  });
  // A disappearing message's clock starts as it leaves, or it could run out before that.
  const hasClock = isForGroup && message.duration === 0;
  return hasClock ? { ...message, bubbleMessageAddedTime: message.created } : message;
}

/**
 * Stores a text, starts its chat if need be, and sends it. Resolves as soon as it is stored, with
 * or without a connection, and rejects only when it is not. If the chat is erased meanwhile, the text goes with it as
 * though it had been stored already.
 */
export async function sendText({
  to,
  groupId,
  account = requireCurrentUser(),
  ...written
}: TextToSend): Promise<StoredText> {
  const chatId = groupId ?? createChatID(account, to);
  const route = { account, chatId };
  const { onStoring, isErased = watchErasures(account, chatId) } = written;
  async function store(message: MessageRecord) {
    // A note is stored also when it can't be copied.
    const copy = to === account && (await tolerate("Copying a note", sealCopy(message)));
    return unlessErased(isErased, () => {
      onStoring?.(message.created);
      const add = () => dbService.addMessage(message, { account });
      return copy ? commitAndTell(add, () => emitSealed(copy, account)) : add();
    });
  }
  let message = recordOf(written, route);

  const storing = inTurn(chatId, async () => {
    if (to !== undefined) await ensureLocalConversation(to, account, isErased);
    // A clock that was set back may give an earlier message's id.
    while ((await store(message)) === "alreadyStored") {
      message = recordOf({ ...written, created: undefined }, route);
    }
  });
  await storing.catch(async (error: unknown) => {
    if (!(await hasGone(isErased))) throw error;
  });
  return { message, sent: to === account ? Promise.resolve(true) : deliver(message) };
}

/** Writes without opening the chat, which counts as read afterwards. */
export async function sendFromOutside(written: TextToSend): Promise<StoredText> {
  const isSameAccount = watchAccount();
  const stored = await sendText(written);
  if (isSameAccount()) markRead(stored.message.conversationId);
  return stored;
}

export function sendMessage(
  { userNumber }: { userNumber: string },
  text: string,
): Promise<StoredText> {
  return sendFromOutside({ to: userNumber, text });
}
