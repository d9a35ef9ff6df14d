import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { delay } from "@/core/async/deadline";
import { inBackground } from "@/core/debugLog";
import { type ErasedSince, hasGone, watchErasures } from "@/core/erasedSince";
import { globalState } from "@/core/globalState";
import { safeTrim, trim } from "@/core/helpers/text";
import { prefs } from "@/core/prefs";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { SHAKING_HEAD, vibrateOnShakeHeadEmoji } from "@/messaging/control/notices/vibration";
import { explainNoneSent, explainTransfer } from "@/messaging/files/failures";
import { playOutGoingSound } from "@/services/device/sounds";
import { topLayerElement } from "@/ui/kit/layers/layerStack";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageMetaData, MessageRecord } from "@/wire/records/message";
import { secondsOf } from "../message/voiceTimes";
import { contactCardOf, takeWaitingCard } from "./card";
import { isInGroup, peerName } from "./peer";
import { sendShown } from "./sendShown";
import { type ChatState, isLockedForMe } from "./state";
import type { Attached, ChatSession, Written } from "./types";
import { refusalInChat } from "./voiceRefusal";

export function mayWrite(
  session: ChatSession,
  { isAmending = false, isCovered = false } = {},
): boolean {
  const state = session.get();
  if (state.me !== currentUserNumber()) return false;
  if (!isLockedForMe(state)) return session.kind.mayWrite(state, { isAmending, isCovered });
  if (isCovered) alertService.show(translateText("SHARE_REFUSED_LOCKED", peerName(state)));
  return false;
}

/** Notes my last message without its words, which would outlive it. */
export async function noteAsMyLast({
  conversationId,
  created,
  type,
  user,
}: MessageRecord): Promise<void> {
  // A turn later, or the outbox's read would wait behind this commit.
  await delay(0);
  if (user !== currentUserNumber()) return;
  await dbService.setMyLastMessageLocal({ created, type, user }, conversationId);
}

function confirmStored(session: ChatSession, message: MessageRecord): void {
  const { user, content } = message;
  prefs.isShowBottomGuideShowed.of(user).set(true);
  globalState.clearSearchOnMSg = true;
  globalState.scrollToUpdatedConvoNeeded = true;
  if (content === SHAKING_HEAD) vibrateOnShakeHeadEmoji();
  if (!isInCall()) playOutGoingSound();
  const noted = noteAsMyLast(message);
  inBackground("Following a sent message", Promise.all([noted, session.jumpToNewest()]));
}

/**
 * `store` is given the pending reply, and resolves with the newest message. False when nothing was
 * stored, and the person knows why. What was for a chat that has been erased meanwhile is gone with that.
 */
async function sendWithReply(
  session: ChatSession,
  store: (reply: MessageMetaData, isErased: ErasedSince) => Promise<MessageRecord>,
  explain: (error: unknown) => string,
  replyingTo = session.get().replyingTo,
): Promise<boolean> {
  const { chatId, me } = session.get();
  const isErased = watchErasures(me, chatId);
  // A modal hides the footer, which says why nobody may write here.
  if (!mayWrite(session, { isCovered: topLayerElement() !== undefined })) return false;

  // The reply ends at once, or a second message written meanwhile would quote the same one.
  if (replyingTo) session.set({ replyingTo: null });
  try {
    const reply = replyingTo ? { replyingTo: replyingTo.created } : {};
    const message = await store(reply, isErased);
    if (!(await hasGone(isErased))) confirmStored(session, message);
    return true;
  } catch (error) {
    if (await hasGone(isErased)) return true;
    session.set({ replyingTo: session.get().replyingTo ?? replyingTo });
    alertFailure("Storing a message", error, explain(error));
    return false;
  }
}

export async function send(
  session: ChatSession,
  written: string,
  type: EMsgTypes = EMsgTypes.text,
  onStoring?: Written["onStoring"],
  replyingTo?: ChatState["replyingTo"],
): Promise<boolean> {
  if (!trim(written)) return false;
  const state = session.get();
  const disappearsAfter = hasTrait(type, "card") && !isInGroup(state) ? 0 : state.bubbleDuration;
  return sendWithReply(
    session,
    (metaData, isErased) => {
      const text = safeTrim(written);
      const options = { metaData, disappearsAfter, onStoring, isErased };
      return sendShown(session, { text, type, ...options });
    },
    () => translateText("MESSAGE_NOT_STORED"),
    replyingTo,
  );
}

function newestOf(stored: readonly MessageRecord[]): MessageRecord {
  const newest = stored.at(-1);
  if (!newest) throw new Error("The chat took nothing");
  return newest;
}

/** A voice note's clock starts as it plays, so a short timer alone would cut it off. */
export function lifetimeOf({ type, imageMetaData }: Attached, timer: number): number {
  if (timer === 0 || type !== EMsgTypes.voice) return timer;
  return timer + Math.round(secondsOf(imageMetaData?.voiceDuration));
}

/**
 * Stores all files before the first one leaves, so that a kill loses none. The first has the
 * pending reply, and each, unless it brings its own, the chat's timer.
 */
export async function sendFiles(
  session: ChatSession,
  files: readonly Attached[],
): Promise<boolean> {
  const { bubbleDuration } = session.get();
  // The partner may have stopped taking voice notes since this one was recorded, and the server
  // would drop it in silence.
  const refusal =
    files.some(({ type }) => type === EMsgTypes.voice) && refusalInChat(session.get());
  if (refusal) {
    alertService.show(refusal);
    return false;
  }
  let isWhole = true;
  const isStored = await sendWithReply(
    session,
    async (reply, isErased) => {
      const media = files.map((attached, place) => ({
        ...attached,
        isErased,
        disappearsAfter: attached.disappearsAfter ?? lifetimeOf(attached, bubbleDuration),
        metaData: { ...attached.metaData, ...(place === 0 && reply) },
      }));
      const stored = await session.kind.sendMedia(session, media);
      isWhole = stored.length === media.length;
      return newestOf(stored);
    },
    files.length > 1 ? explainNoneSent : explainTransfer,
  );
  if (!isWhole) {
    // Says why no more may go there.
    await session.reload();
    mayWrite(session);
  }
  return isStored;
}

export function sendFile(session: ChatSession, attached: Attached): Promise<boolean> {
  return sendFiles(session, [attached]);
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
  const type = "isFromShareGroupLink" in card ? EMsgTypes.groupLink : EMsgTypes.shareContact;
  // What is quoted above the field belongs to the words in that.
  await send(session, JSON.stringify(card), type, undefined, null);
}
