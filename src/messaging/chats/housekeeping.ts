import { showMessage } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import type { MessageKey } from "@/wire/records/message";
import { messagingPorts } from "../ports";
import { announceHiddenCalls, refreshCallLogs } from "./callLogs";

let groupBubbleSweepRunning = false;

/** Removes a notice that the user has closed. */
export async function deleteInfoMessages(notice: MessageKey): Promise<void> {
  await dbService.deleteMessagebyCreated(notice);
  await dbService.setLastMessageOnMessageDelete(notice.conversationId);
  await refreshCallLogs();
}

function confirmCleared(): void {
  showMessage(translateText("CALL_LOGS_CLEAR_SUCCESS"), "success");
}

export async function clearConversationCallhistory(
  chatId: string,
  showToast = true,
): Promise<void> {
  await announceHiddenCalls(chatId, await dbService.clearCallHistoryWithConversationId(chatId));
  if (showToast) confirmCleared();
}

/** Clears a chat of its calls, notices and deleted-message markers. */
export async function clearConversationClutterMessages(
  chatId: string,
  showToast = true,
): Promise<void> {
  const hidden = await dbService.clearCallHistoryWithConversationId(chatId);
  await dbService.clearClutterMessagesWithConversationId(chatId);
  await announceHiddenCalls(chatId, hidden);
  if (showToast) confirmCleared();
}

/** The open chat is left to its screen, which lets its messages fade. Never rejects. */
export async function sweepExpiredGroupBubbleMessages(): Promise<void> {
  if (groupBubbleSweepRunning) return;
  groupBubbleSweepRunning = true;
  try {
    const expired = await dbService.getExpiredGroupBubbleMessages();
    for (const chatId of new Set(expired.map((message) => message.conversationId))) {
      if (chatId === globalState.currentChat) continue;
      const ofChat = expired.filter((message) => message.conversationId === chatId);
      await messagingPorts.clearExpiredBubbleMessagesForChat(chatId, ofChat);
    }
  } catch (error) {
    logFailure("Sweeping disappearing messages", error);
  } finally {
    groupBubbleSweepRunning = false;
  }
}

export async function deleteChatFromMessage(chatId: string): Promise<void> {
  if (!chatId) return;
  await corvelService.deleteSingleChat({ chatId });
  if (globalState.currentChat === chatId) {
    navigationEmit({ type: "navigate", routeName: Screens.messages });
  }
}
