/*
 * Removes a notice or a whole chat, then brings what is on screen into line with the store.
 */
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { dbService } from "@/db";
import type { MessageKey } from "@/wire/records/message";
import { refreshCallLogs } from "./callHistory";

/** Removes a notice that the user has closed. */
export async function deleteInfoMessages(notice: MessageKey): Promise<void> {
  await dbService.deleteMessagebyCreated(notice);
  // Comes after the deletion, since the preview is chosen from the messages that are left.
  await dbService.setLastMessageOnMessageDelete(notice.conversationId);
  await refreshCallLogs();
}

export async function deleteChatFromMessage(chatId: string): Promise<void> {
  if (!chatId) return;
  await corvelService.deleteSingleChat({ chatId });
  // Leaves the screen only if the deleted chat is the one open once the deletion is done.
  if (globalState.currentChat === chatId) {
    navigationEmit({ type: "navigate", routeName: Screens.messages });
  }
}
