/** A view-once file is spent before its first frame is seen, and destroyed when its viewer closes. */
import { currentUserNumber } from "@/core/account";
import { deleteLocalFiles } from "@/core/media/mediaFiles";
import { pathFinder } from "@/core/media/mediaPaths";
import { dbService } from "@/db";
import { emitViewOnceOpened } from "@/messaging/send/notices";
import { commitAndTell } from "@/transport";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { startClock } from "../../bubbles/disappearing/clock";
import { isErased } from "../../bubbles/states";

/**
 * One commit marks the row, takes its path away, tells the sender and records the wipe, which the
 * next start finishes if the app is ended meanwhile. False when it may not be shown.
 */
export async function spendViewOnce(message: MessageRecord): Promise<boolean> {
  const account = message.isMessageFor;
  const stored = await dbService.getMessagebyCreated(message, account);
  if (!stored || isErased(stored) || stored.metaData.viewOnceViewed) return false;
  if (currentUserNumber() !== account) return false;

  const { conversationId, created, type, user } = stored;
  const content = pathFinder(visualContentOf(stored.content).path);
  await commitAndTell(
    () =>
      Promise.all([
        dbService.emptyViewOnce(stored, account),
        dbService.addMediaUpdates({ created, type, content }),
      ]),
    () => emitViewOnceOpened(conversationId, user, created),
  );
  await startClock(stored);
  return true;
}

/** `message` is the record from before it was spent. */
export function destroyViewOnce(message: MessageRecord): Promise<void> {
  return deleteLocalFiles(visualContentOf(message.content).path, message);
}
