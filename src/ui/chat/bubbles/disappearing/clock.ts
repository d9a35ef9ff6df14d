import { currentUserNumber } from "@/core/account";
import { createSharedRuns } from "@/core/async/serial";
import { getAccurateTime } from "@/core/clock";
import { dbService } from "@/db";
import { emitMessageBubbleMessageSeenTime } from "@/messaging/send/notices";
import { commitAndTell } from "@/transport";
import { membersOfChat } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import { waitsToBeSeen } from "./expiry";

const once = createSharedRuns<void>();

/** Starts the clock of a message that is being read, and tells its author. Only the first call counts. */
export function startClock(message: MessageRecord): Promise<void> {
  const account = message.isMessageFor;
  return once(`${account}_${message.id}`, async () => {
    const stored = await dbService.getMessagebyCreated(message, account);
    if (!stored || !waitsToBeSeen(stored) || currentUserNumber() !== account) return;
    const isFromPartner = !stored.isMine && membersOfChat(stored.conversationId);
    await commitAndTell(
      () => dbService.setBubbleMessageStartTime(stored, String(Math.floor(getAccurateTime()))),
      () => isFromPartner && emitMessageBubbleMessageSeenTime(stored.user, stored.created),
    );
  });
}
