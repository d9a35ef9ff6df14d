/*
 * Fills the messaging ports with two functions of the messaging service and one that deletes call
 * logs.
 */
import { messagesService } from "@/messaging";
import { provideMessagingPorts } from "@/messaging/ports";
import { deleteCallLogsOnTerminate } from "@/services/callLogs/logs";

export function wireMessaging(): void {
  // The first two are taken off `messagesService`, so they must work without it as their `this`.
  provideMessagingPorts({
    getMyScreenshotLocksForFriend: messagesService.getMyScreenshotLocksForFriend,
    applyBlockUponSsToConversation: messagesService.applyBlockUponSsToConversation,
    deleteCallLogsOnTerminate,
  });
}
