/** Asks the server how the chat stands there. Creating it is left to the first send. */
import { currentUserNumber } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import type { ServerChat } from "@/messaging/chats/serverChat";
import { recheckConversation } from "@/messaging/outbox/establish";
import { toChatDetails } from "@/wire/records/conversation";
import { acceptRequest } from "./contact";
import type { PairSession, PairState } from "./state";

/**
 * Without a row, the page alone holds the chat's settings. What was set on it since the question is
 * newer than the answer.
 */
function takeSettings(session: PairSession, held: ServerChat | null, asked: PairState): void {
  const { chat, bubbleDuration, bubbleTimerSetLocally } = session.get();
  const answer = toChatDetails(held?.fields ?? {});
  const { mutedAt, mutedDuration, offlineLockedBy, leftUntilAnswer } = answer;
  const keepsTimer =
    bubbleDuration !== asked.bubbleDuration || (held === null && bubbleTimerSetLocally);
  const keepsLock = held === null || chat.offlineLockedBy !== asked.chat.offlineLockedBy;
  const bubbleMessageTimer = keepsTimer ? bubbleDuration : answer.bubbleMessageTimer;
  const lock = !keepsLock && { offlineLockedBy, offlineLocked: offlineLockedBy !== "" };
  session.set({
    bubbleDuration: bubbleMessageTimer,
    chat: { ...chat, mutedAt, mutedDuration, bubbleMessageTimer, leftUntilAnswer, ...lock },
  });
}

/** Whoever comes back to a request that they deleted means to talk. */
async function settleRequests(session: PairSession, { fields }: ServerChat): Promise<void> {
  const { me } = session.get();
  const { isDeleted = {}, isSpam, isInFriendsSpam = false } = fields;
  if (!isDeleted[me]) return;

  session.set({ isInFriendsSpam });
  if (isSpam) await acceptRequest(session);
}

/** Does nothing without a connection: every new connection asks again. */
export async function checkConversation(session: PairSession): Promise<void> {
  const asked = session.get();
  const { chatId, me } = asked;
  if (asked.isNoteToSelf) return session.set({ isChatExist: asked.chat.id > 0 });

  const held = await tolerate("Asking about a chat", recheckConversation(chatId, me));
  if (held === undefined || currentUserNumber() !== me) return;

  if (session.get().isChatExist === asked.isChatExist) session.set({ isChatExist: held !== null });
  if (!session.get().chat.id) takeSettings(session, held, asked);
  if (held) await settleRequests(session, held);
  await session.reload();
}
