import type { Corvel } from "@/core/corvel";
import { createPorts } from "@/core/ports";
import type { ConversationInput } from "@/wire/records/conversation";
import type { MessageDraft, MessageRecord } from "@/wire/records/message";
import type { GroupEngine, MediaToShare, MediaTransfer } from "./engines";

export interface MessagingPorts {
  // The control side builds on the senders, so the senders reach it through here.
  getMyScreenshotLocksForFriend(
    friendNumber: string,
  ): Promise<Pick<ConversationInput, "enableChatLock" | "chatLockedFor" | "blockUponSsFor">>;
  applyBlockUponSsToConversation(chatId: string, friendNumber: string): Promise<unknown>;
  clearExpiredBubbleMessagesForChat(chatId: string, messages: MessageRecord[]): Promise<unknown>;
  emitCallLogsHiddenInChatSync(createds: string[]): unknown;
  emitUserDetail(): unknown;
  emitUserPrivacyChanged(permissions: Corvel): unknown;

  /** Here and on the server. */
  deleteCallLogsOnTerminate(friendNumber: string, upTo: number): Promise<unknown>;

  /** Fetches a sticker, or the file of an official account's message. */
  downloadMarketingMediaandUpdateMessage?(message: MessageDraft): Promise<unknown>;
  uploadPendingChangesNow?(account: string, reason: string): Promise<unknown>;
  /** Without it, group messages that came while the app was closed stay in their table. */
  processGroupMessages?(batch: { status: "ok"; data: unknown[] }): Promise<unknown>;
  /** Without it, rows of groups stay unsent. */
  groups?: GroupEngine;
  /** Without it, media rows stay unsent. */
  media?: MediaTransfer;
  /** Without it, files can't be shared into chats. */
  sendMediaMessageToMultipleUsers?(chatIds: string[], media: MediaToShare): Promise<unknown>;
}

export const [messagingPorts, provideMessagingPorts] = createPorts<MessagingPorts>();
