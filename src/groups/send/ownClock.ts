import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { EMsgSendTypes } from "@/wire/enums";
import type { MessageKey, MessageRecord } from "@/wire/records/message";

/**
 * The clock of an own disappearing message starts as it leaves, on each of the account's phones:
 * nobody in a group says when he has seen it.
 */
export async function startOwnClock(
  message: MessageKey & Partial<Pick<MessageRecord, "messageType">>,
  account: string,
  leftAt = String(Math.floor(getAccurateTime())),
): Promise<void> {
  if (message.messageType !== EMsgSendTypes.bubble) return;
  await dbService.setBubbleMessageStartTime({ ...message, user: account }, leftAt, account);
}
