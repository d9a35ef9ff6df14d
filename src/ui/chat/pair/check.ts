/** Asks the server how the chat stands there. Creating it is left to the first send. */
import { currentUserNumber } from "@/core/account";
import { dbService } from "@/db";
import { recheckConversation } from "@/messaging/outbox/establish";
import { socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import {
  type ChatDetails,
  type ConversationInput,
  memberFlagsFrom,
  toChatDetails,
} from "@/wire/records/conversation";
import { conversationExistsReplyShape } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import { acceptRequest } from "./contact";
import type { PairSession, PairState } from "./state";

type Answer = ConversationInput & { isExist: boolean };

/** What was set on this phone while the question was under way is newer than the answer. */
function settingsFrom(answer: Answer, asked: PairState, now: PairState): Partial<ChatDetails> {
  const { bubbleMessageTimer, offlineLockedBy, mutedAt, mutedDuration } = toChatDetails(answer);
  const keepsTimer =
    now.bubbleDuration !== asked.bubbleDuration || (!answer.isExist && now.bubbleTimerSetLocally);
  const keepsLock = !answer.isExist || now.chat.offlineLockedBy !== asked.chat.offlineLockedBy;
  return {
    ...(!keepsTimer && { bubbleMessageTimer }),
    ...(!keepsLock && { offlineLockedBy, offlineLocked: offlineLockedBy !== "" }),
    // A stored chat follows its mute by itself.
    ...(!now.chat.id && { mutedAt, mutedDuration }),
  };
}

async function storeSettings(session: PairSession, settings: Partial<ChatDetails>): Promise<void> {
  const { chatId, me, chat, bubbleDuration } = session.get();
  const changed = { ...chat, ...settings };
  session.set({ bubbleDuration: settings.bubbleMessageTimer ?? bubbleDuration });
  if (JSON.stringify(changed) === JSON.stringify(chat)) return;
  if (await dbService.getConversationsbyId(chatId, me)) {
    await dbService.updateConversationsbyId(chatId, settings, me);
  } else {
    session.set({ chat: changed });
  }
}

/** Whoever comes back to a request that they deleted means to talk. */
async function settleRequests(session: PairSession, answer: Answer): Promise<void> {
  const { me, peer } = session.get();
  const partner = peer.person.userNumber;
  const isDeleted = memberFlagsFrom(answer.isDeleted);
  const isSpam = memberFlagsFrom(answer.isSpam);
  if (Boolean(isDeleted[me]) === Boolean(isDeleted[partner])) return;

  session.set({ isInFriendsSpam: isSpam[partner] ?? false });
  if (isDeleted[me] && isSpam[me]) await acceptRequest(session);
}

/** Does nothing without a connection: every new connection asks again. */
export async function checkConversation(session: PairSession): Promise<void> {
  const asked = session.get();
  const { chatId: conversationId, me } = asked;
  if (asked.isNoteToSelf) return session.set({ isChatExist: asked.chat.id > 0 });

  await recheckConversation(conversationId);
  const reply = await socketService
    .askServer(EScoketEvents.checkConversationExists, { conversationId })
    .catch(() => null);
  const answer = checked(conversationExistsReplyShape, reply)?.message;
  if (!answer || currentUserNumber() !== me) return;

  if (session.get().isChatExist === asked.isChatExist) session.set({ isChatExist: answer.isExist });
  await storeSettings(session, settingsFrom(answer, asked, session.get()));
  if (answer.isExist) await settleRequests(session, answer);
  await session.reload();
}
