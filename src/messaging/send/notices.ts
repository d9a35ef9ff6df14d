/** What one phone tells the other about messages. The caller commits it with its own change. */
import { socketService } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import { EGroupEvents, EGroupTypes, EMsgTypes, EScoketEvents } from "@/wire/enums";
import { padNumber } from "@/wire/numbers";
import { emitControlMessage } from "../outbox/control";
import { controlEnvelope } from "../outbox/envelope";
import { controlMessage } from "../telling/controlMessage";

/** The notice's own `created` is the moment from which the author's timer runs. */
export function emitMessageBubbleMessageSeenTime(author: string, created: string): void {
  emitControlMessage({ to: author, type: EMsgTypes.bubbleMessageSeen, content: created });
}

export function emitMessageDeleteMessageArray(to: string, createds: readonly string[]): void {
  emitControlMessage({ to, type: EMsgTypes.deleteMessages, content: JSON.stringify(createds) });
}

/** An event to the own number needs `chatId`, or the other devices would look in the note to self. */
export function emitDeleteForMeMessageArray(
  to: string,
  createds: readonly string[],
  chatId?: string,
): void {
  const content = JSON.stringify(createds);
  emitControlMessage({ to, chatId, type: EMsgTypes.deleteMessageForMe, content });
}

/**
 * Like `emitDeleteForMeMessageArray`, for one author's messages in a group. Only the account's
 * other devices are told.
 */
export function emitGroupDeleteForMe(
  groupId: string,
  author: string,
  createds: readonly string[],
): void {
  const type = EGroupTypes.GROUP_DELETE_FOR_ME;
  const content = JSON.stringify(createds);
  const message = controlMessage({ type, chatId: groupId, content });
  socketService.emitSocketEvent(EGroupEvents.GROUP_CONFIG, {
    type,
    groupId,
    from: message.user,
    messageId: createds,
    message: { ...message, groupId, chatId: groupId, author },
  });
}

export function emitViewOnceOpened(chatId: string, owner: string, created: string): void {
  const message = controlMessage({ type: EMsgTypes.viewOnceOpened, chatId, content: created });
  const envelope = {
    ...controlEnvelope(padNumber(owner), { ...message, groupId: chatId }),
    groupId: chatId,
  };
  if (isOneToOne(chatId)) {
    socketService.emitSocketEvent(EScoketEvents.chatConfig, envelope);
  } else {
    const type = EGroupTypes.CREATE_MESSAGE;
    socketService.emitSocketEvent(EGroupEvents.GROUP_CONFIG, { ...envelope, type });
  }
}
