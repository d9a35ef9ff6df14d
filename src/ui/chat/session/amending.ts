/** What can be done to a message of one's own after it was written. */

import { alertFailure } from "@/api/tellFailure";
import { inBackground, tolerate } from "@/core/debugLog";
import { isImageOrVideo } from "@/core/helpers/content";
import { safeTrim, trim } from "@/core/helpers/text";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { reactionOf } from "@/messaging/chats/reactions";
import { explainTransfer, isToBeExplained } from "@/messaging/files/failures";
import { downloadMedia } from "@/messaging/media";
import { commitAndSync } from "@/messaging/telling/ownDevices";
import { playOutGoingSound } from "@/services/device/sounds";
import { EMsgTypes } from "@/wire/enums";
import { hasTrait, type TypeWith } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { reactionKeyOf } from "@/wire/records/reactions";
import { hasFailed } from "../message/deliveryMarks";
import { activeResendMessages, markResending } from "./activeResends";
import { mayWrite } from "./sending";
import type { ChatSession } from "./types";

export async function submitEdit(session: ChatSession, written: string): Promise<boolean> {
  const state = session.get();
  const { editing, me } = state;
  if (!editing || !mayWrite(session, { isAmending: true })) return false;
  if (!trim(written) && !isImageOrVideo(editing.type)) return false;

  const text = safeTrim(written);
  try {
    const stored = await dbService.getMessagebyCreated(editing, me);
    if (stored?.content && !stored.isMsgDeleted) await session.kind.edit(state, stored, text);
  } catch (error) {
    alertFailure("Storing an edit", error, translateText("MESSAGE_NOT_STORED"));
    return false;
  }
  // Another message may be in the field by now.
  if (session.get().editing === editing) session.edit(null);
  return true;
}

async function reactAgain(session: ChatSession, resent: MessageRecord): Promise<void> {
  const state = session.get();
  const message = await dbService.getMessagebyCreated(resent, state.me);
  const reaction = message && reactionKeyOf(reactionOf(message.reactions, state.me) ?? "");
  if (reaction) await session.kind.react(state, message, reaction);
}

/**
 * What follows a message that is sent again. Nobody else had it under its old id, so what I had changed about it
 * got lost there.
 */
const CHANGES_AGAIN: Record<
  Extract<TypeWith<"amendment">, TypeWith<"alike">>,
  typeof reactAgain
> = {
  // It was sent with its latest words.
  [EMsgTypes.editMessage]: async () => {},
  [EMsgTypes.reaction]: reactAgain,
};

export async function resend(session: ChatSession, failed: MessageRecord): Promise<void> {
  const state = session.get();
  const { chatId, me } = state;
  if (activeResendMessages.get().has(failed.created) || !mayWrite(session, { isAmending: true }))
    return;

  const created = String(getUniqueMessageTime());
  markResending([failed.created, created], true);
  try {
    // The message may have gone by itself since its bubble was drawn, and must not arrive twice.
    const known = await dbService.getMessagebyCreated(failed, me);
    if (!known || !hasFailed(known)) return;
    // A linked device may not have the file yet, and the others drop theirs with the message under its old id.
    if (hasTrait(known.type, "uploaded") && known.type !== EMsgTypes.vemmoMediaFile) {
      await downloadMedia(known);
    }
    const removal = { type: "removePrevResendMessage", chatId, messageId: failed.created };
    await commitAndSync(() => dbService.updateMessageCreatedDate(failed, created), removal);
    const message = await dbService.getMessagebyCreated({ ...failed, created }, me);
    if (!message) return;
    // The message has a new id, under which the list of chats wouldn't find the words that it
    // shows.
    dbService.setLastMessageForChatInPreferences(chatId, { ...message, dotBadge: false }, me);
    inBackground("Lifting a chat", dbService.updateConversationUpdated(chatId, created, me));
    if (!isInCall()) playOutGoingSound();
    inBackground("Following a resent message", session.jumpToNewest());
    await session.kind.sendAgain(state, message);
    for (const change of Object.values(CHANGES_AGAIN)) {
      await tolerate("Changing a resent message again", change(session, message));
    }
  } catch (error) {
    alertFailure(
      "Sending a message again",
      error,
      isToBeExplained(error) ? explainTransfer(error) : translateText("FAILED_TO_RESEND"),
    );
  } finally {
    await tolerate("Showing what was sent again", session.reload());
    markResending([failed.created, created], false);
  }
}
