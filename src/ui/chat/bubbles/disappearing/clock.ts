import { currentUserNumber } from "@/core/account";
import { createSharedRuns } from "@/core/async/serial";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { emitMessageBubbleMessageSeenTime } from "@/messaging/send/notices";
import { commitAndTell } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import { isClockWaiting } from "./clockRules";
import { isDisappearing } from "./expiry";

const once = createSharedRuns<void>();

/**
 * Starts the clock of a message that is being read, opened or played, and tells its author in a
 * pair's chat. Only the first call counts, and none for a message that doesn't disappear.
 */
export function startClock(message: MessageRecord): Promise<void> {
  if (!isDisappearing(message)) return Promise.resolve();
  const account = message.isMessageFor;
  return once(`${account}_${message.id}`, async () => {
    const stored = await dbService.getMessagebyCreated(message, account);
    if (!stored || !isClockWaiting(stored) || currentUserNumber() !== account) return;
    const isFromPartner = !stored.isMine && isOneToOne(stored.conversationId);
    await commitAndTell(
      () => dbService.setBubbleMessageStartTime(stored, String(Math.floor(getAccurateTime()))),
      () => isFromPartner && emitMessageBubbleMessageSeenTime(stored.user, stored.created),
    );
  });
}
