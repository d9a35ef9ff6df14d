/** How the person and the open screens learn that something has arrived. */
import { currentUserNumber } from "@/core/account";
import { isEmptyAppOpen, mayShowChats } from "@/core/appLock";
import { incomingMessageChannel } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { callState } from "@/core/state/calls";
import { isSocketConnected, socketState } from "@/core/state/socket";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { isOneToOne } from "@/wire/chatId";
import { userNumbersFrom } from "@/wire/fields";
import { hasTrait } from "@/wire/messageTypes";
import { pushTypeInGroup, pushTypeInPair } from "@/wire/push";
import type { MessageDraft } from "@/wire/records/message";
import { MINUTE_MS } from "@/wire/time";
import { wantsToHearOfMessages } from "@/wire/wishes";
import type { Incoming, Source } from "../arrivals/incoming";
import { isMuteOn } from "../chats/muted";
import { checkIf2FAEnabledAndVerified } from "../chats/updates";
import { playSoundFor } from "../control/notices/banner";
import { isHidden, isToldOutside, notifyOutside, wayToChat } from "../control/notices/hidden";
import { SHAKING_HEAD, vibrateOnShakeHeadEmoji } from "../control/notices/vibration";
import { PUSH_WORDS } from "../control/notices/words";

/** What was written longer ago may have been read on another device, and comes in silence. */
const NEWS_FOR_MS = 5 * MINUTE_MS;

/** Each serves the messages that came together, and those sound once. */
const sounded = new WeakSet<Source>();

/** Whether this connection has told of a message that had waited. One is enough for all of them. */
let hasCaughtUp = false;
socketState.subscribe(() => {
  if (!isSocketConnected()) hasCaughtUp = false;
});

function wantsBanner({ chatId, account }: Incoming): boolean {
  const chat = dbService.getChatDetailsInPrefrences(chatId, account);
  return !(chat && isMuteOn(chat)) && wantsToHearOfMessages(corvelService.get());
}

/**
 * Messages in a group from somebody whom the account has blocked arrive without a sound. The server
 * sends no push of him either.
 */
function isFromBlocked({ message, account }: Incoming): boolean {
  return dbService.getFriendInPreferences(message.user, account)?.isBlockedByMe === true;
}

/** As a push would, also behind the lock, a decoy's included. */
function announceOutside(incoming: Incoming, { type, metaData }: MessageDraft): void {
  if (hasTrait(type, "unpushed")) return;
  if (!wantsBanner(incoming) || isEmptyAppOpen() || !checkIf2FAEnabledAndVerified()) return;
  const { chatId, account } = incoming;
  const isMentioned = userNumbersFrom(metaData?.mentionedUsers).includes(account);
  const pushType = isOneToOne(chatId) ? pushTypeInPair(type) : pushTypeInGroup(type, isMentioned);
  const describe = async () => ({ type: pushType, ...(await wayToChat(account, chatId)) });
  inBackground("Telling of a message", notifyOutside(describe, PUSH_WORDS[pushType]));
}

/**
 * Whether the chat is open. A chat under a call isn't. A chat from which a picture is being picked
 * is, though the picker hides it.
 */
function isChatOpen(chatId: string): boolean {
  return globalState.currentChat === chatId && !callState.get().isCallLayerVisible;
}

/** Whoever is in a muted chat still hears what comes there. */
function soundInChat(incoming: Incoming, { type }: MessageDraft): void {
  const { source } = incoming;
  if (sounded.has(source) || !(wantsBanner(incoming) || device.attention.isAhead())) return;
  sounded.add(source);
  playSoundFor(type, true);
}

const ageOf = ({ message }: Incoming) => getAccurateTime() - Number(message.time);

/** Told of by a sound in the open chat alone, beside another window too: no push is shown while the app is in view. */
function announceInChat(incoming: Incoming, message: MessageDraft): void {
  const isHeard = !isHidden() && mayShowChats();
  if (ageOf(incoming) < NEWS_FOR_MS && isHeard) soundInChat(incoming, message);
}

/**
 * Whether to tell of a message that has waited as if it came just now. The app was in view then, without a line, so the
 * push has shown nothing. Later ones of this connection get no for an answer.
 */
function takeMissedNews(incoming: Incoming): boolean {
  const { current, since } = device.appState;
  const isMissed = incoming.road === "batch" && current() === "active" && !hasCaughtUp;
  const newsForMs = Math.min(NEWS_FOR_MS, Date.now() - since());
  if (!isMissed || ageOf(incoming) >= newsForMs || !wantsBanner(incoming)) return false;
  hasCaughtUp = true;
  return true;
}

/** A sound for the open chat, a banner for any other. Nothing else tells the person of a message. */
export function announceMessage(incoming: Incoming, message: MessageDraft): void {
  const { chatId, source, road, isOwnCopy } = incoming;
  if (isOwnCopy || isFromBlocked(incoming)) return;
  const isOpen = isChatOpen(chatId);
  if (road !== "live" && (isOpen || !takeMissedNews(incoming))) {
    if (isOpen) announceInChat(incoming, message);
    return;
  }
  if (isToldOutside()) {
    announceOutside(incoming, message);
    return;
  }
  if (!mayShowChats()) return;
  if (isOpen && message.content === SHAKING_HEAD) vibrateOnShakeHeadEmoji();

  if (isOpen && !globalState.activeProfile) soundInChat(incoming, message);
  else if (wantsBanner(incoming)) source.showBanner(message);
}

/** Muting doesn't silence a reaction to one's own message. */
export function announceReaction(incoming: Incoming, message: MessageDraft): void {
  if (isFromBlocked(incoming)) return;
  if (isToldOutside()) announceOutside(incoming, message);
  else if (!mayShowChats()) return;
  else if (isChatOpen(incoming.chatId)) playSoundFor(message.type);
  else incoming.source.showBanner(message);
}

export function signalNewMessages({ chatId, account, road }: Incoming): void {
  if (road === "live" && account === currentUserNumber())
    emitLocalEvent(incomingMessageChannel(chatId));
}
