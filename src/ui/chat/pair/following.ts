/** What only the chat of two people listens to. */

import {
  allowCommunicationChannel,
  chatDeletedChannel,
  EListners,
  incomingMessageChannel,
} from "@/core/channels";
import type { ReplyState } from "@/core/channels/messageMenus";
import { inBackground } from "@/core/debugLog";
import { allOf, subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { socketService } from "@/transport";
import { onceSlidIn } from "@/ui/shell/navigation/slide";
import { EScoketEvents } from "@/wire/enums";
import { toChatDetails } from "@/wire/records/conversation";
import { messageFrom } from "@/wire/records/message";
import { checkConversation } from "./check";
import { reportCaptures } from "./locks/screenshots";
import { sendQuickReaction } from "./reacting";
import { isPartnerBlocked, type PairSession, type PairState } from "./state";

const check = (session: PairSession) => inBackground("Checking a chat", checkConversation(session));

/**
 * Puts the session back to a chat that hasn't begun, with a row made from the chat's id and the
 * user alone. `bubbleTimerSetLocally` falls too, so a later check that finds no row doesn't keep
 * the session's timer on its account.
 */
function followDeletion(session: PairSession): void {
  const { chatId, me } = session.get();
  session.set({
    chat: toChatDetails({ chatId, creator: me }),
    isChatExist: false,
    bubbleDuration: 0,
    bubbleTimerSetLocally: false,
  });
  void session.reload();
  // A chat that isn't the current one is reset without being left, and so is one whose gallery is
  // being browsed.
  if (globalState.currentChat === chatId && !globalState.isBrowsingGallery) session.leave();
}

/**
 * The id is read once, because the channels are bound to the chat that the session has at this
 * moment. The caller ends them through the returned function.
 */
export function followOpenPair(session: PairSession): () => void {
  const { chatId } = session.get();
  return allOf(
    subscribeTo(incomingMessageChannel(chatId), () => session.set({ isChatExist: true })),
    subscribeTo(allowCommunicationChannel(chatId), () => session.set({ isInFriendsSpam: false })),
    subscribeTo(chatDeletedChannel(chatId), () => followDeletion(session)),
    subscribeTo(EListners.socketConnectionSuccessListner, () => check(session)),
  );
}

/**
 * The listener isn't bound to one chat, so the message's conversation is compared with this one.
 * An event that is switched off or carries no reaction is dropped, as is everything during a
 * block.
 */
function obeyQuickReaction(pair: PairState, { state, replyingTo, reaction }: ReplyState): void {
  const { conversationId, created } = messageFrom(replyingTo);
  if (!state || !reaction || conversationId !== pair.chatId || isPartnerBlocked(pair)) return;
  inBackground("Reacting", sendQuickReaction(pair, reaction, created));
}

export function followPairInFront(session: PairSession): () => void {
  // Taken off again by the second ending below, which names the event and not the handler.
  socketService.listenSocketEvent(EScoketEvents.CHAT_RECREATE_CONFIG, () => check(session));
  // The first check waits until the page has slid in, while the other listeners start at once.
  return allOf(
    onceSlidIn(() => check(session)),
    () => socketService.removeSocketEvent(EScoketEvents.CHAT_RECREATE_CONFIG),
    subscribeTo(EListners.replyingStateListener, (event) =>
      obeyQuickReaction(session.get(), event),
    ),
    reportCaptures(session),
  );
}
