import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { sendMedia } from "@/messaging/media/send";
import { ensureLocalConversation } from "@/messaging/outbox/establish";
import { addMessage } from "@/messaging/send/send";
import { type StoredText, sendText } from "@/messaging/send/text";
import { formatNumber } from "@/wire/numbers";
import type { MessageRecord } from "@/wire/records/message";
import type { Attached, Written } from "../session/types";
import { acceptRequest } from "./contact";
import type { PairSession, PairState } from "./state";
import { writingFactsOf } from "./writingFacts";
import { writingAreaOf } from "./writingRules";

/** By the footer's rule. */
export function mayWriteToPartner(
  state: PairState,
  { isAmending }: { isAmending: boolean },
): boolean {
  const { userNumber, userName } = state.peer.person;
  const facts = writingFactsOf({ ...state, selection: null, pendingContact: null });
  const area = writingAreaOf({ ...facts, isEditing: isAmending });
  if (area === "blockedByFriend") {
    alertService.show(translateText("NOT_ACCEPTING_MESSAGES", formatNumber(userNumber)));
  }
  if (area === "requestLimit") alertService.show(translateText("YOU_CAN_ONLY_SEND", userName));
  return area === "composer";
}

/** What was set before the chat had a row goes into it, and from there to the server. */
async function storeFirstRow({ chatId, me, peer, chat, bubbleDuration }: PairState) {
  const { mutedAt, mutedDuration, offlineLocked, offlineLockedBy } = chat;
  const settings = { mutedAt, mutedDuration, offlineLocked, offlineLockedBy };
  await ensureLocalConversation(peer.person.userNumber, me);
  await dbService.updateConversationsbyId(
    chatId,
    { ...settings, bubbleMessageTimer: bubbleDuration },
    me,
  );
  if (chat.voiceFilter) await dbService.saveVoiceFilter(chat.voiceFilter, chatId);
}

/** Whoever answers a request has accepted it. */
async function sendInChat(
  session: PairSession,
  send: (state: PairState) => Promise<StoredText>,
): Promise<MessageRecord> {
  const state = session.get();
  if (state.isSpamChat && !state.isNoteToSelf) {
    inBackground("Accepting a request", acceptRequest(session));
  }
  if (!state.chat.id) await storeFirstRow(state);
  const { message, sent } = await send(state);
  const arrived = sent.then((isSent) => isSent && session.set({ isChatExist: true }));
  inBackground("Following a sent message", arrived);
  return message;
}

export function sendToPartner(session: PairSession, written: Written): Promise<MessageRecord> {
  return sendInChat(session, ({ peer }) => sendText({ ...written, to: peer.person.userNumber }));
}

export function sendMediaToPartner(session: PairSession, media: Attached): Promise<MessageRecord> {
  return sendInChat(session, ({ chatId }) => sendMedia({ ...media, chatId }));
}

export async function sendAgainToPartner(
  { peer }: PairState,
  message: MessageRecord,
): Promise<void> {
  await addMessage(message, { to: peer.person.userNumber, isResend: true });
}
