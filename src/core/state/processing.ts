import type { ConversationRecord } from "@/wire/records/conversation";

interface ProcessingState {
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
  spamMessages: [],
  processingGroupsChats: [],
  emitGroupKeyChange: false,
};
