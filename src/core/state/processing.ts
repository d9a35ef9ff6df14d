import type { ConversationRecord } from "@/wire/records/conversation";

/** Messages are named by their creation time throughout. */
interface ProcessingState {
  activeResendMessages: Record<string, boolean>;
  /** The conversations that are still message requests. */
  spamMessages: ConversationRecord[];

  // The batch of messages that waited on the server.
  processingGroupsChats: string[];
  _processAllMessagesSafetyTimer?: ReturnType<typeof setTimeout>;
  totalChatsToProcess?: number;
  totalChatsProcessed?: number;
  chatIdsFromServer?: string[];

  emitGroupKeyChange: boolean;
  shakeHeadEmojiLastVibrationTime?: number;
}

export const processingState: ProcessingState = {
  activeResendMessages: {},
  spamMessages: [],
  processingGroupsChats: [],
  emitGroupKeyChange: false,
};
