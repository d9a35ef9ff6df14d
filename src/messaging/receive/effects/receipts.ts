/** What the friend's phone says has become of own messages. `content` is the id of one. */
import { tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import type { MessageKey } from "@/wire/records/message";
import { isPlausible, writtenAt } from "@/wire/time";
import type { FromFriend, PairHandler } from "../../arrivals/fromFriend";
import type { Incoming, MessageHandler } from "../../arrivals/incoming";
import { GONE, mediaStateOf } from "../../media";
import { forgetViewOnce } from "../../media/viewOnce";
import { markSent } from "../../outbox/handOver";
import { sendSoon } from "../../outbox/queue";
import { repeatChange } from "../../send/repeat";

/**
 * The message that a report is about. A report from the account's own other device is about one
 * that the friend has written.
 */
function reportedKey({ chatId, message, account, friend, isOwnCopy }: FromFriend): MessageKey {
  const user = isOwnCopy ? friend.userNumber : account;
  return { conversationId: chatId, created: message.content, user };
}

/** The chat's row shows a dot if one of its messages has one. */
async function flagChat({ chatId, account }: Incoming): Promise<void> {
  await dbService.getNews(chatId, account);
  const last = dbService.getLastMessageForChatInPreferences(chatId, account);
  if (last?.time) await dbService.updateConversationUpdated(chatId, last.time, account);
}

export const processDeliveryReport: PairHandler = async (incoming) => {
  const { message, friend, account, chatId } = incoming;
  sendSoon({ account, chatId });
  const cameWith = message.cameWith?.split(",").filter(Boolean);
  const named = [message.content, ...(cameWith ?? [])];
  for (const row of await dbService.getMessagesByCreated(chatId, named, account)) {
    if (row.user !== account) continue;
    // The message's acknowledgement was lost. If it were sent again, it would come back to a friend
    // who has erased it.
    if (!row.isMsgSent) await markSent(row, account);
    // Another of the friend's devices couldn't read it, or this one only later; or the server refused a repeat.
    const hasFailed = !row.isMessageDelivered || row.isMediaDeliveryFailed;
    if (hasFailed) await dbService.updateIsMessageDeliveredOnResend(row, account);
  }
  // Despite its name, the flag is off for a friend who hides his delivery status.
  if (!friend.hideDS) return "done";
  const reportedAt = writtenAt(message);
  const report = { ...message, created: String(reportedAt), cameWith };
  await Promise.all([
    dbService.updateMessageLastDelivered(report, account),
    dbService.updateMessageDeliveredTime(chatId, named, { reportedAt, account }),
  ]);
  return "done";
};

export const processNotDeliveredReport: PairHandler = async (incoming) => {
  const { message, account } = incoming;
  // Mostly decryption failed because of an outdated key, and the author is about to send the message again.
  await tolerate("Refreshing a key", incoming.refetchFriend());
  const failed = await dbService.getMessagebyCreated(reportedKey(incoming), account);
  // The friend has read it: on an earlier phone, or since it was sent again.
  if (failed?.deliveredTime) return "done";
  // The report is about the copy from before: this device comes to it late, or the next copy has yet to leave.
  const isToLeave = failed?.isMine && !failed.isMsgSent;
  if (isToLeave || (failed && !isPlausible(Number(failed.time), writtenAt(message)))) return "done";
  await dbService.updateMessageNotDelivered(message, account);
  if (failed) await flagChat(incoming);
  else await repeatChange(reportedKey(incoming), account);
  return "done";
};

/** The timer runs from when the message was seen, not from when we hear of it. */
export const processBubbleMessageSeen: PairHandler = async (incoming) => {
  const { message, account, isOwnCopy } = incoming;
  const key = reportedKey(incoming);
  const seenAt = String(writtenAt(message));
  if (isOwnCopy) await dbService.setBubbleMessageStartTime(key, seenAt, account);
  else await dbService.updateBubbleMessageSeen(key, seenAt, account);
  return "done";
};

export const processViewOnceOpened: PairHandler = async (incoming) => {
  const { account, isOwnCopy } = incoming;
  const key = reportedKey(incoming);
  if (isOwnCopy) await forgetViewOnce(key, account);
  else await dbService.updateViewOnceOpened(key, account);
  return "done";
};

/** The server no longer has the file of the message that bears this notice's id. */
export const processMediaTimeExceeded: MessageHandler = async (incoming) => {
  const { message, account, road } = incoming;
  const stored = await dbService.getMessagebyCreated(message, account);
  const state = stored?.content && mediaStateOf(stored);
  // A file that lies here still encrypted can be opened.
  if (stored && (state === "remote" || state === "failed")) {
    await Promise.all([
      dbService.updateDownload(stored, GONE, account),
      dbService.warnOfMessage(stored, account),
    ]);
    await flagChat(incoming);
  }
  return road === "batch" ? "done" : "keep";
};
