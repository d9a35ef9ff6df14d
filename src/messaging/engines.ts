/** What the app asks of the engines beside messaging. None emits a message nor marks its row. */
import { createEngineSlot } from "@/core/engines/slot";
import type { ErasedSince } from "@/core/erasedSince";
import type { PixelSize } from "@/device";
import type { EGroupTypes } from "@/wire/enums";
import type { TypeWith } from "@/wire/messageTypes";
import type { ChatDetails, ConversationRecord } from "@/wire/records/conversation";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import type { Sealer } from "./outbox/sealer";

export interface LocalVisual extends Partial<PixelSize> {
  /** The path of a file, or its content. */
  path: string | Blob;
  text: string;
}

/** Local files of one type, with what the person chose in their preview. */
export interface MediaToShare {
  type: TypeWith<"oneFile">;
  files: readonly LocalVisual[];
  imageMetaData?: MessageRecord["imageMetaData"];
  metaData?: MessageRecord["metaData"];
  allowDownload?: boolean;
  viewOnce?: boolean;
  /** Seconds, both. */
  bubbleDuration?: number;
  videoLength?: number;
  /** Called with a message's `created`, right before the messages are there. */
  onStoring?(created: string): void;
  /** From `watchErasures`, for what was begun earlier. */
  isErased?: ErasedSince;
}

/** A file that the companion app keeps, and the key with which that app opens it. */
export interface CompanionFile {
  path: string;
  key: string;
  size: number;
  vemmoID: string;
  fileName: string;
  fileExtension: string;
  fileType: string;
}

export interface Upload {
  /** What the receiver needs to fetch and open the file; an album is one file too. */
  address: string;
  /** The file's name on the server, by which it learns whom to keep the file for. */
  fileUrl: string;
}

export interface MediaEngine {
  /**
   * Encrypts and uploads a message's files, with its own attempts and progress. It rejects when it
   * gives up, and as soon as `signal` says that the message was erased.
   */
  upload(message: MessageRecord, job: { key: string; signal: AbortSignal }): Promise<Upload>;
  /** Takes a file off the server that no message will name. */
  discard(address: string): Promise<unknown>;

  /** Screens call these two through `media/index.ts`. */
  onDownload(message: MessageKey): Promise<MessageRecord>;
  onDecrypt(message: MessageKey): Promise<MessageRecord>;

  /** Both resolve once every message is stored, with the chats that have got theirs. */
  sendMediaMessageToMultipleUsers(
    chatIds: readonly string[],
    media: MediaToShare,
  ): Promise<string[]>;
  sendVemmoFileToMultipleUsers(chatIds: readonly string[], file: CompanionFile): Promise<string[]>;
}

/** Without it, media rows stay unsent. */
export const mediaEngine = createEngineSlot<MediaEngine>("media");

export interface StickerEngine {
  /** Fetches a sticker, or the file of an official account's message. */
  downloadMarketingMediaandUpdateMessage(message: MessageKey): Promise<unknown>;
  downloadPendingMarketingMessages(): Promise<unknown>;
  /** Compares the sticker dates among the server's settings with the stored ones. */
  proceedStickersValidation(
    settings: readonly { itemKey: string; itemValue: string }[],
  ): Promise<void>;
}

export const stickerEngine = createEngineSlot<StickerEngine>("sticker");

export interface GroupKeyChange {
  groupId: string;
  publicKey: string;
  key: string;
  sPublicKey: string;
  created?: string;
}

/** The server answers a group's envelopes as it answers a pair's. */
export interface GroupEngine extends Sealer {
  addGroupBannerMessagesToDB(banner: {
    chatId: string;
    type: EGroupTypes;
    user: string;
    created: string | null;
    receiver: string;
  }): Promise<unknown>;
  getGroupMembersDetail(group: ConversationRecord): Promise<unknown>;
  createGroupKey(change: GroupKeyChange): Promise<unknown>;
  emitGroupChangeAllkey(): void;
  getGrouplink(group: ChatDetails): Promise<{ data: string }>;

  /** `GROUP_CONFIG`. */
  processGroupListener(payload: unknown): Promise<unknown>;
  /** `GET_ALL_GROUP_MESSAGES`, and what came while the app was closed. */
  processGroupMessages(batch: unknown): Promise<unknown>;
  /** The server has taken a `GROUP_CONFIG` of this phone's that had waited for a connection. */
  followAcceptedRequest(request: unknown): Promise<unknown>;
  /** The server has forgotten who left groups by this account's will. */
  repeatDepartures(lines: readonly MessageRecord[]): Promise<unknown>;
  /** Stores what has changed about a group, with a new picture once that has been fetched. */
  updateGroup(group: ConversationRecord, changes: Partial<ConversationRecord>): Promise<unknown>;
}

/** Without it, rows of groups stay unsent, and the server keeps what it has for them. */
export const groupEngine = createEngineSlot<GroupEngine>("group");
