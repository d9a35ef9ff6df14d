/** Functions of higher floors that this room calls. The app provides them at its start. */
import { createPorts } from "@/core/ports";
import type { ConversationInput } from "@/wire/records/conversation";

export interface MessagingPorts {
  // The control side builds on the senders, so the senders reach it through here.
  getMyScreenshotLocksForFriend(
    friendNumber: string,
  ): Promise<Pick<ConversationInput, "enableChatLock" | "chatLockedFor" | "blockUponSsFor">>;
  applyBlockUponSsToConversation(chatId: string, friendNumber: string): Promise<unknown>;

  /** Deletes the friend's calls here and on the server. */
  deleteCallLogsOnTerminate(friendNumber: string, upTo: number): Promise<unknown>;
}

export const [messagingPorts, provideMessagingPorts] = createPorts<MessagingPorts>();
