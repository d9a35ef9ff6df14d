import { currentUserNumber } from "@/core/account";
import { watchAccount } from "@/core/async/lateReplies";
import { paced } from "@/core/async/paced";
import { inBackground } from "@/core/debugLog";
import { getAccurateTime, getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { findLastCallBy, findTimeOfSameCall } from "@/db/messages/callMessages";
import { socketService } from "@/transport";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import { isPlausible } from "@/wire/time";

/** Before every message: where nobody else has written, only the dot of a reaction was read. */
const NOTHING_YET = "1";

/**
 * Tells the account's other devices that a chat or group has been read up to a message. Each device
 * has noted a call at a time of its own, so the last one that was read is named by its id.
 */
export function emitSeenMessageEvent(
  conversationId: string,
  lastCreated: string,
  callId?: string,
): void {
  const me = currentUserNumber();
  // A friend's id can lie far ahead, and would cover whatever is written until then.
  const isPossible = isPlausible(Number(lastCreated), getAccurateTime());
  const upTo = isPossible ? lastCreated : String(getUniqueMessageTime());
  const mark = { type: EMsgTypes.messageSeen, conversationId, lastCreated: upTo, callId };
  socketService.emitSocketEvent(EScoketEvents.chatConfig, { ...mark, from: me, to: me });
}

/**
 * Tells the other devices up to where the chat has been read. An own message can't say how far: a device that is away
 * would also mark messages that have come only to the others.
 */
async function tellHowFar(chatId: string): Promise<void> {
  const [isSameAccount, account] = [watchAccount(), currentUserNumber()];
  const last = await dbService.getLastReadMessage(chatId);
  // The message may have disappeared or been erased there by then, so its place in the chat serves as its name.
  const upTo = last?.time || last?.created || NOTHING_YET;
  const moment = { conversationId: chatId, created: upTo };
  const callId = last ? await findLastCallBy(moment, account) : undefined;
  if (isSameAccount()) emitSeenMessageEvent(chatId, upTo, callId);
}

/** The chats to tell of, each with whether its account is still signed in. */
const untold = new Map<string, () => boolean>();

/** Thousands may come into an open chat at once. */
const telling = paced(
  "Telling the other devices of a read chat",
  async () => {
    const chats = [...untold];
    untold.clear();
    for (const [chatId, isSameAccount] of chats) if (isSameAccount()) await tellHowFar(chatId);
  },
  { pauseMs: 500 },
);

/** For a chat in which something was read as it came. */
export function tellRead(chatId: string): void {
  untold.set(chatId, watchAccount());
  telling.request();
}

async function tellIfUnread(chatId: string): Promise<void> {
  const isSameAccount = watchAccount();
  if ((await dbService.hasNews(chatId)) && isSameAccount()) await tellHowFar(chatId);
}

/** Marks the chat read here and on the account's other devices. */
export function markRead(chatId: string): void {
  // Begun before the count is reset, after which there would be nothing to count.
  inBackground("Telling the other devices of a read chat", tellIfUnread(chatId));
  inBackground("Marking a chat read", dbService.updateConversationCountToZero(chatId));
}

/** From another device. The mark may have waited, and what was written since is still unread. */
export async function takeReadMark(
  conversationId: string,
  lastCreated: string,
  account: string,
  callId = "",
): Promise<void> {
  if (account !== currentUserNumber()) return;
  if (lastCreated) {
    const last = { conversationId, created: lastCreated };
    const callsUpTo = await findTimeOfSameCall(callId, last, account);
    await dbService.updateSeenUnreadTillMessageId(last, callsUpTo);
    if ((await dbService.getConversationsCountbyId(conversationId, account)) > 0) return;
  }
  await dbService.updateConversationCountToZero(conversationId, account);
}
