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

  /** Group keys that arrived before their group. */
  pendingKeys: Record<"groupId" | "key" | "publicKey" | "sPublicKey", string>[];
  emitGroupKeyChange: boolean;
  shakeHeadEmojiLastVibrationTime?: number;
}

export const processingState: ProcessingState = {
  activeResendMessages: {},
  spamMessages: [],
  processingGroupsChats: [],
  pendingKeys: [],
  emitGroupKeyChange: false,
};
