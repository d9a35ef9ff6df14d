/** How an open chat follows what happens to it elsewhere in the app. */
import { mayShowChats } from "@/core/appLock";
import {
  allowCommunicationChannel,
  bubbleTimerChannel,
  chatChannel,
  chatDeletedChannel,
  chatLockChannel,
  deliveredEventsChannel,
  EListners,
  incomingMessageChannel,
  messageChannel,
  reloadChatChannel,
  unblockRequestChannel,
} from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { playIncomingSound } from "@/services/device/sounds";
import { hasTrait } from "@/wire/messageTypes";
import { toChatDetails } from "@/wire/records/conversation";
import { checkConversation } from "./check";
import type { ChatSession } from "./types";

export function allOf(...stops: (() => void)[]): () => void {
  return () => {
    for (const stop of stops) stop();
  };
}

function soundOnArrival(session: ChatSession): () => void {
  let lastId = session.get().newest?.id ?? 0;
  return session.subscribe(() => {
    const { newest, chatId } = session.get();
    if (!newest || newest.id <= lastId) return;
    lastId = newest.id;
    const isHeard =
      globalState.currentChat === chatId && mayShowChats() && !globalState.answerdCall;
    if (isHeard && !newest.isMine && !hasTrait(newest.type, "soundless")) playIncomingSound();
  });
}

function followDeletion(session: ChatSession): void {
  const { chatId, me } = session.get();
  session.set({
    chat: toChatDetails({ chatId, creator: me }),
    isChatExist: false,
    bubbleDuration: 0,
    bubbleTimerSetLocally: false,
  });
  void session.reload();
  if (globalState.currentChat === chatId && !globalState.isBrowsingGallery) session.leave();
}

/** Returns the function that ends it. */
export function followChat(session: ChatSession): () => void {
  const { chatId } = session.get();
  const reload = () => void session.reload();

  return allOf(
    subscribeTo(chatChannel(chatId), reload),
    subscribeTo(reloadChatChannel(chatId), reload),
    subscribeTo(deliveredEventsChannel(chatId), reload),
    subscribeTo(chatLockChannel(chatId), reload),
    subscribeTo(unblockRequestChannel(chatId), reload),
    subscribeTo(incomingMessageChannel(chatId), () => session.set({ isChatExist: true })),
    subscribeTo(allowCommunicationChannel(chatId), () => {
      session.set({ isInFriendsSpam: false });
      reload();
    }),
    subscribeTo(bubbleTimerChannel(chatId), (seconds) => {
      session.set({ bubbleDuration: seconds });
      reload();
    }),
    subscribeTo(chatDeletedChannel(chatId), () => followDeletion(session)),
    subscribeTo(EListners.socketConnectionSuccessListner, () =>
      inBackground("Checking a chat", checkConversation(session)),
    ),
    soundOnArrival(session),
    followOwnMessages(session, reload),
  );
}

/** That a message of mine didn't arrive is told on a channel of its own. */
function followOwnMessages(session: ChatSession, onChange: () => void): () => void {
  let followed: unknown;
  let stop = () => {};
  function follow(): void {
    const { messages } = session.get();
    if (messages === followed) return;
    followed = messages;
    stop();
    const mine = messages.filter(({ isMine }) => isMine);
    stop = allOf(...mine.map(({ created }) => subscribeTo(messageChannel(created), onChange)));
  }
  follow();
  return allOf(session.subscribe(follow), () => stop());
}
