import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { getUniqueMessageTime } from "@/core/clock";
import { inBackground, logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { safeTrim } from "@/core/helpers/text";
import { prefService } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { SHAKING_HEAD, vibrateOnShakeHeadEmoji } from "@/messaging/control/notices/vibration";
import { ensureLocalConversation } from "@/messaging/send/establish";
import { addMessage } from "@/messaging/send/send";
import { type StoredText, sendText } from "@/messaging/send/text";
import { playOutGoingSound } from "@/services/device/sounds";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import { formatNumber } from "@/wire/numbers";
import { messageFrom } from "@/wire/records/message";
import { writingFactsOf } from "../footer/writingFacts";
import { writingAreaOf } from "../footer/writingRules";
import { contactCardOf, takeWaitingCard } from "../share/cards/card";
import { type ChatState, isLockedForMe } from "./state";
import type { ChatSession } from "./types";

const QUICK_REACTIONS = new Map([
  ["like", "👍"],
  ["dislike", "👎"],
  ["laugh", "😂"],
  ["sad", "😔"],
  ["smile", "🙂"],
  ["heart", "🤎"],
  ["question", "❓"],
]);

/** By the footer's rule. Says why not, unless the screen shows it already. */
export function mayWrite(state: ChatState, { isAmending = false } = {}): boolean {
  if (state.me !== currentUserNumber() || isLockedForMe(state)) return false;
  const { userNumber, userName } = state.otherUser;
  const facts = writingFactsOf({ ...state, selection: null, pendingContact: null });
  const area = writingAreaOf({ ...facts, isEditing: isAmending });
  if (area === "blockedByFriend") {
    alertService.show(translateText("NOT_ACCEPTING_MESSAGES", formatNumber(userNumber)));
  }
  if (area === "requestLimit") alertService.show(translateText("YOU_CAN_ONLY_SEND", userName));
  return area === "composer";
}

/** What was set before the chat had a row goes into it, and from there to the server. */
async function storeFirstRow({ chatId, me, otherUser, chat, bubbleDuration }: ChatState) {
  const { mutedAt, mutedDuration, offlineLocked, offlineLockedBy } = chat;
  const settings = { mutedAt, mutedDuration, offlineLocked, offlineLockedBy };
  await ensureLocalConversation(otherUser.userNumber, me);
  await dbService.updateConversationsbyId(
    chatId,
    { ...settings, bubbleMessageTimer: bubbleDuration },
    me,
  );
}

function confirmStored(session: ChatSession, { message, sent }: StoredText): void {
  const { conversationId, created, type, user, content } = message;
  prefService.setSetting(`${user}_isShowBottomGuideShowed`, "true");
  globalState.clearSearchOnMSg = true;
  globalState.scrollToUpdatedConvoNeeded = true;
  if (content === SHAKING_HEAD) vibrateOnShakeHeadEmoji();
  if (!globalState.answerdCall) playOutGoingSound();
  // Without its words: they would outlive the message.
  const noted = dbService.setMyLastMessageLocal({ created, type, user }, conversationId);
  const arrived = sent.then((isSent) => isSent && session.set({ isChatExist: true }));
  inBackground("Following a sent message", Promise.all([noted, arrived, session.jumpToNewest()]));
}

export async function send(
  session: ChatSession,
  written: string,
  type: EMsgTypes = EMsgTypes.text,
): Promise<boolean> {
  const state = session.get();
  const { replyingTo } = state;
  if (!written.trim() || !mayWrite(state)) return false;

  // At once, or a second message written meanwhile would quote it too.
  session.set({ replyingTo: null });
  try {
    if (state.isSpamChat && !state.isNoteToSelf) {
      inBackground("Accepting a request", session.notASpam());
    }
    if (!state.chat.id) await storeFirstRow(state);
    const stored = await sendText({
      to: state.otherUser.userNumber,
      text: safeTrim(written),
      type,
      metaData: replyingTo ? { replyingTo: replyingTo.created } : {},
      disappearsAfter: hasTrait(type, "card") ? 0 : state.bubbleDuration,
    });
    confirmStored(session, stored);
    return true;
  } catch (error) {
    logFailure("Storing a message", error);
    session.set({ replyingTo: session.get().replyingTo ?? replyingTo });
    alertService.show(translateText("MESSAGE_NOT_STORED"));
    return false;
  }
}

export async function sendPendingContact(session: ChatSession): Promise<boolean> {
  const { pendingContact } = session.get();
  if (!pendingContact) return false;
  session.set({ pendingContact: null });
  const card = JSON.stringify(contactCardOf(pendingContact));
  const isStored = await session.send(card, EMsgTypes.shareContact);
  if (!isStored) session.set({ pendingContact });
  return isStored;
}

/** A contact card or group link that another screen left for the chat it was opening. */
export async function sendWaitingCard(session: ChatSession): Promise<void> {
  const card = takeWaitingCard(session.get().chatId);
  if (!card) return;
  await session.reload();
  await session.send(
    JSON.stringify(card),
    "isFromShareGroupLink" in card ? EMsgTypes.groupLink : EMsgTypes.shareContact,
  );
}

/** For a partner whose app knows no reactions: a short reply, of which I keep no row. */
export async function sendQuickReaction(
  { chatId, me, otherUser, bubbleDuration }: ChatState,
  reaction: string,
  replyingTo: string,
): Promise<void> {
  const content = QUICK_REACTIONS.get(reaction);
  if (!content) return;
  const created = String(getUniqueMessageTime());
  const reply = messageFrom({
    conversationId: chatId,
    created,
    time: created,
    type: EMsgTypes.text,
    messageType: bubbleDuration > 0 ? EMsgSendTypes.bubble : EMsgSendTypes.normal,
    duration: bubbleDuration,
    content,
    user: me,
    metaData: { replyingTo },
    // So that it isn't looked for among the unsent rows.
    isMsgSent: true,
  });
  await addMessage(reply, { to: otherUser.userNumber });
}
