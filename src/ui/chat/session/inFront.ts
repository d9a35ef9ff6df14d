/** Things that the app has only one of belong to the chat in front, and change hands with the focus. */
import { currentUserNumber } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { EListners } from "@/core/channels";
import type { ReplyState } from "@/core/channels/messageMenus";
import { followSight, isChatInSight } from "@/core/chats/chatInSight";
import { inBackground } from "@/core/debugLog";
import { allOf, subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { watchSight } from "@/core/sight";
import { chatInFront } from "@/core/state/chatInFront";
import { appStore, setConnectedAudioDevice, setSpeakerToggle } from "@/core/store";
import { dbService } from "@/db";
import { device } from "@/device";
import { markRead } from "@/messaging/telling/readSync";
import { applyChatLooks } from "@/services/chat/looks";
import {
  CaptureProtection,
  startAndroidScreenshotListener,
  stopAndroidScreenshotListener,
} from "@/services/security/screenCapture";
import { onceSlidIn } from "@/ui/shell/navigation/slide";
import { messageFrom } from "@/wire/records/message";
import { keepIfSame } from "./keepIfSame";
import type { ChatState } from "./state";
import type { ChatSession } from "./types";

/** Runs now, and whenever the selected value has changed. */
function watch<Value>(
  session: ChatSession,
  select: (state: ChatState) => Value,
  onValue: (value: Value) => void,
): () => void {
  let last = select(session.get());
  onValue(last);
  return session.subscribe(() => {
    const value = select(session.get());
    if (value === last) return;
    last = value;
    onValue(value);
  });
}

function guardScreen(session: ChatSession): () => void {
  return allOf(
    watch(session, session.kind.blocksCapture, startAndroidScreenshotListener),
    watch(
      session,
      ({ bubbleDuration }) => bubbleDuration > 0,
      (hasTimer) => hasTimer && CaptureProtection.prevent(),
    ),
    stopAndroidScreenshotListener,
    CaptureProtection.allow,
  );
}

function followVisibility(session: ChatSession): () => void {
  const update = () =>
    session.set({ isInFront: device.appState.current() === "active" && mayShowChats() });
  update();
  return allOf(watchSight(update), () => session.set({ isInFront: false }));
}

/** Voice notes play through a headset while there is one. */
function followAudioOutput(): () => void {
  async function report(hasChanged: boolean): Promise<void> {
    const name = await device.sound.getConnectedAudioDevice();
    appStore.dispatch(setConnectedAudioDevice(name));
    if (hasChanged || name !== "None") appStore.dispatch(setSpeakerToggle("Earpiece"));
  }
  const ask = (hasChanged: boolean) => inBackground("Finding the audio output", report(hasChanged));
  return allOf(
    onceSlidIn(() => ask(false)),
    device.sound.onAudioDeviceChanged(() => ask(true)),
  );
}

function followLooks(session: ChatSession): () => void {
  return watch(
    session,
    ({ chat }) => `${chat.background}\n${chat.chatColors}`,
    () => {
      const { chat, chatBackground } = session.get();
      applyChatLooks(chat);
      session.set({ chatBackground: keepIfSame(chatBackground, globalState.currentWallpaper) });
    },
  );
}

function obeyReplyState(session: ChatSession, { state, replyingTo, reaction }: ReplyState): void {
  const message = messageFrom(replyingTo);
  if (!state) session.reply(null);
  else if (!reaction && message.conversationId === session.get().chatId) session.reply(message);
}

/** What arrived while another chat, a lock or a call lay on top counted as unread, or left a dot. */
async function markRest({ chatId, me }: ChatState): Promise<void> {
  const hasNews = await dbService.hasNews(chatId, me);
  if (hasNews && me === currentUserNumber()) markRead(chatId);
}

function markReadInSight(session: ChatSession): () => void {
  let wasInSight = false;
  function look(): void {
    const isInSight = isChatInSight(session.get().chatId);
    if (isInSight && !wasInSight) inBackground("Marking a chat read", markRest(session.get()));
    wasInSight = isInSight;
  }
  look();
  return followSight(look);
}

/** What waits until the chat has been painted, since the first frame shows none of it. Returns what ends it. */
export function attend(session: ChatSession): () => void {
  // Since the first page was read, something may have come that nobody here has heard of.
  void session.reload();
  return allOf(
    followVisibility(session),
    markReadInSight(session),
    session.kind.whileInFront(session),
  );
}

/** Returns the function to call when the chat is covered or closed. */
export function bringToFront(session: ChatSession): () => void {
  const { chatId } = session.get();
  globalState.currentChat = chatId;
  chatInFront.set(chatId);
  globalState.setPushId = null;

  return allOf(
    () => chatInFront.get() === chatId && chatInFront.set(""),
    subscribeTo(EListners.replyingStateListener, (event) => obeyReplyState(session, event)),
    followLooks(session),
    guardScreen(session),
    followAudioOutput(),
  );
}

/** Another chat may have come to the front already. */
export function releaseChat(session: ChatSession): void {
  if (globalState.currentChat !== session.get().chatId) return;
  globalState.currentChat = "";
  globalState.isPlayingVoice = false;
  globalState.isVoicePlaying = false;
}
