import { messagesService } from "@/messaging";
import { provideMessagingPorts } from "@/messaging/ports";
import { deleteCallLogsOnTerminate } from "@/services/callLogs/logs";
import { openQuickChat } from "@/services/chat/opening";

export function wireMessaging(): void {
  provideMessagingPorts({
    getMyScreenshotLocksForFriend: messagesService.getMyScreenshotLocksForFriend,
    applyBlockUponSsToConversation: messagesService.applyBlockUponSsToConversation,
    clearExpiredBubbleMessagesForChat: messagesService.clearExpiredBubbleMessagesForChat,
    emitCallLogsHiddenInChatSync: messagesService.emitCallLogsHiddenInChatSync,
    openQuickChat,
    deleteCallLogsOnTerminate,
    emitUserDetail: messagesService.emitUserDetail,
    emitUserPrivacyChanged: messagesService.emitUserPrivacyChanged,
  });
}
