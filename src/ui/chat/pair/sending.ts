/*
 * Decides whether the person may write to the partner and sends texts and media to them.
 * mayWriteToPartner applies the footer's rule and can explain a refusal in an alert; the send
 * functions don't ask it themselves. They first prepare the chat through beginWriting, then pass
 * what was stored to follow, which returns the message without waiting for the sending to end.
 */
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { sendAllMedia } from "@/messaging/media/send";
import { ensureLocalConversation } from "@/messaging/outbox/establish";
import { type StoredText, sendText } from "@/messaging/send/text";
import { formatNumber } from "@/wire/numbers";
import type { MessageRecord } from "@/wire/records/message";
import { nameOf } from "../bubbles/people/names";
import type { Attached, WritingPurpose, Written } from "../session/types";
import { acceptRequest } from "./contact";
import type { PairSession, PairState } from "./state";
import { writingFactsOf } from "./writingFacts";
import { REFUSALS, type WritingArea, writingAreaOf } from "./writingRules";

/** By the footer's rule, whatever stands there just now. */
export function areaToWrite(state: PairState, { isAmending = false } = {}): WritingArea {
  const facts = writingFactsOf({ ...state, selection: null, pendingContact: null });
  return writingAreaOf({ ...facts, isEditing: isAmending });
}

export function mayWriteToPartner(
  state: PairState,
  { isAmending, isCovered }: WritingPurpose,
): boolean {
  const { userNumber, userName } = state.peer.person;
  const area = areaToWrite(state, { isAmending });
  // Other refusals are told only when amending or when the composer is covered. The two cases
  // below it alert regardless.
  const refusal = (isAmending || isCovered) && REFUSALS[area];
  if (area === "blockedByFriend") {
    alertService.show(translateText("NOT_ACCEPTING_MESSAGES", formatNumber(userNumber)));
  } else if (area === "requestLimit") {
    alertService.show(translateText("YOU_CAN_ONLY_SEND", userName));
  } else if (refusal) alertService.show(translateText(refusal, nameOf(state.peer.person)));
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
}

/** Whoever answers a request has accepted it. */
async function beginWriting(session: PairSession): Promise<PairState> {
  const state = session.get();
  if (state.isSpamChat && !state.isNoteToSelf) {
    // Not awaited, so the message doesn't wait for the acceptance.
    inBackground("Accepting a request", acceptRequest(session));
  }
  if (!state.chat.id) await storeFirstRow(state);
  // This is the state as read at the start, so a chat.id of 0 still tells countFitting that the
  // row is new.
  return state;
}

function follow(session: PairSession, { message, sent }: StoredText): MessageRecord {
  // The chat is marked as known to the server only if the sending succeeds.
  const arrived = sent.then((isSent) => isSent && session.set({ isChatExist: true }));
  inBackground("Following a sent message", arrived);
  return message;
}

export async function sendToPartner(
  session: PairSession,
  written: Written,
): Promise<MessageRecord> {
  const { me: account, peer } = await beginWriting(session);
  return follow(session, await sendText({ ...written, account, to: peer.person.userNumber }));
}

/**
 * A request holds only so many messages, and whether the chat is a request may show only once it
 * has its row.
 */
async function countFitting(session: PairSession, { chat, peer }: PairState): Promise<number> {
  if (!chat.id || !peer.person.imHisFriend) await session.reload();
  // At least one goes out: of 5 files, 2 fit when 2 are left, and 1 when none is left.
  return Math.max(1, session.get().limits.left);
}

export async function sendMediaToPartner(
  session: PairSession,
  media: readonly Attached[],
): Promise<MessageRecord[]> {
  const state = await beginWriting(session);
  // A single file needs no count, as the result would be at least 1 anyway, and so it is spared
  // the reload.
  const fitting = media.length > 1 ? await countFitting(session, state) : 1;
  const { chatId, me } = state;
  // Files beyond the limit are cut off at the end, so the result can be shorter than media.
  const stored = await sendAllMedia(
    media.slice(0, fitting).map((attached) => ({ ...attached, chatId })),
    me,
  );
  return stored.map((one) => follow(session, one));
}
