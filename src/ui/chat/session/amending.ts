/** What can be done to a message of one's own after it was written. */

import { alertFailure } from "@/api/tellFailure";
import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { isImageOrVideo } from "@/core/helpers/content";
import { safeTrim, trim } from "@/core/helpers/text";
import { hasFailedHere } from "@/core/media/failedHere";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { reactionOf } from "@/messaging/chats/reactions";
import { explainTransfer, isToBeExplained } from "@/messaging/files/failures";
import { downloadMedia } from "@/messaging/media";
import { queueAgain } from "@/messaging/send/send";
import { playOutGoingSound } from "@/services/device/sounds";
import { EMsgTypes } from "@/wire/enums";
import { type Amended, hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { reactionKeyOf } from "@/wire/records/reactions";
import { hasFailed, marksOf } from "../message/deliveryMarks";
import { activeResendMessages, markResending } from "./activeResends";
import { mayWrite } from "./sending";
import type { ChatSession } from "./types";

export async function submitEdit(
  session: ChatSession,
  written: string,
  isWhole = () => true,
): Promise<boolean> {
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
  // Its bubble comes back into sight with the new words.
  await session.reload();
  // Another message may be in the field by now.
  if (session.get().editing === editing && isWhole()) session.edit(null);
  return true;
}

async function reactAgain(session: ChatSession, queued: MessageRecord): Promise<void> {
  const { me } = session.get();
  const reaction = reactionKeyOf(reactionOf(queued.reactions, me) ?? "");
  if (reaction) await session.kind.react(session.get(), queued, reaction);
}

/**
 * What is told anew of my changes to a message that is sent again, since whoever lacked the message has dropped them. It
 * leaves only after the message.
 */
const CHANGES_AGAIN: Record<Amended, typeof reactAgain> = {
  // It is sent with its latest words.
  [EMsgTypes.editMessage]: async () => {},
  [EMsgTypes.reaction]: reactAgain,
};

/** False while the message waits in the queue, from which it goes by itself. */
async function showsAsFailed(message: MessageRecord, me: string): Promise<boolean> {
  const row = await dbService.getMessagebyCreated(message, me);
  return row !== null && !marksOf(row, hasFailedHere(row))[0];
}

export async function resend(session: ChatSession, failed: MessageRecord): Promise<void> {
  const state = session.get();
  const { chatId, me } = state;
  const { created } = failed;
  if (activeResendMessages.get().has(created) || !mayWrite(session, { isAmending: true })) return;

  markResending(created, true);
  try {
    // The message may have gone by itself since its bubble was drawn.
    const known = await dbService.getMessagebyCreated(failed, me);
    if (!known || !hasFailed(known)) return;
    // A linked device may not have the file yet.
    if (hasTrait(known.type, "uploaded") && known.type !== EMsgTypes.vemmoMediaFile) {
      await downloadMedia(known);
    }
    const message = await queueAgain(known);
    dbService.setLastMessageForChatInPreferences(chatId, message, me);
    inBackground("Lifting a chat", dbService.updateConversationUpdated(chatId, message.time, me));
    if (!isInCall()) playOutGoingSound();
    inBackground("Following a resent message", session.jumpToNewest());
    for (const change of Object.values(CHANGES_AGAIN)) {
      await tolerate("Changing a resent message again", change(session, message));
    }
    await session.kind.sendAgain(state, message);
  } catch (error) {
    const what = "Sending a message again";
    if (!(await showsAsFailed(failed, me))) return logFailure(what, error);
    alertFailure(
      what,
      error,
      isToBeExplained(error) ? explainTransfer(error) : translateText("FAILED_TO_RESEND"),
    );
  } finally {
    await tolerate("Showing what was sent again", session.reload());
    markResending(created, false);
  }
}
