/** A view-once file is spent before its first frame is seen, and destroyed when its viewer closes. */
import { currentUserNumber } from "@/core/account";
import { dbService } from "@/db";
import { emptyViewOnce } from "@/messaging/media/viewOnce";
import { emitViewOnceOpened } from "@/messaging/send/notices";
import { commitAndTell } from "@/transport";
import type { MessageRecord } from "@/wire/records/message";
import { startClock } from "../../bubbles/disappearing/clock";
import { isErased } from "../../message/states";

/** Tells the sender, and the account's other devices. False when the file may not be shown. */
export async function spendViewOnce(message: MessageRecord): Promise<boolean> {
  const account = message.isMessageFor;
  const stored = await dbService.getMessagebyCreated(message, account);
  if (!stored || isErased(stored) || stored.metaData.viewOnceViewed) return false;
  if (currentUserNumber() !== account) return false;

  const { conversationId, created, user } = stored;
  await commitAndTell(
    () => emptyViewOnce(stored, account),
    () => emitViewOnceOpened(conversationId, user, created),
  );
  await startClock(stored);
  return true;
}
