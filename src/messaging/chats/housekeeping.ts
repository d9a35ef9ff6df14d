import { showMessage } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import type { MessageKey } from "@/wire/records/message";
import { announceHiddenCalls, refreshCallLogs } from "./callLogs";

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

export async function deleteChatFromMessage(chatId: string): Promise<void> {
  if (!chatId) return;
  await corvelService.deleteSingleChat({ chatId });
  if (globalState.currentChat === chatId) {
    navigationEmit({ type: "navigate", routeName: Screens.messages });
  }
}
