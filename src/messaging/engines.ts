/** What messaging asks of the two engines beside it. */
import type { EMsgTypes, ESocketChatConfigEvents } from "@/wire/enums";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { FriendRecord } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";

export interface MetaCompression {
  /** Seconds and megabytes, with two decimals. */
  compressionTime: string;
  originalSize: string;
  compressedSize: string;
  skipped: boolean;
}

export interface VideoFacts {
  width: number;
  height: number;
  /** Bytes. */
  size: number;
  /** Milliseconds. */
  duration: number;
}

export interface CompressionPlan {
  /** Pixels of the long side. */
  maxSize: number;
  bitrate: number;
}

export interface LocalVisual extends Partial<VideoFacts> {
  path: string;
  text: string;
  mime?: string;
  compressionMeta?: MetaCompression;
}

/** A stored message with the local media that its sender uploads. */
export type MediaMessage = MessageRecord & { extraData?: string | LocalVisual };

/** Local files of one type, with what the person chose in their preview. */
export interface MediaToShare {
  type: EMsgTypes;
  files: readonly LocalVisual[];
  imageMetaData?: MessageRecord["imageMetaData"];
  allowDownload?: boolean;
  viewOnce?: boolean;
  /** Seconds, both. */
  bubbleDuration?: number;
  videoLength?: number;
}

export interface SendTarget {
  friend: FriendRecord;
  conversation: ConversationRecord | null;
  type: ESocketChatConfigEvents;
}

export interface FileUpload {
  /** Empty for a file that is encrypted already. */
  key: string;
  path: string;
  url: string;
  userNumber: string;
  uuid: string;
  time: string;
  isAwsRestricted: boolean;
}

/** `data` is the stored file's address. */
export type Uploader = (upload: FileUpload) => Promise<{ status: string; data: string }>;

/** The senders upload, emit the envelope and mark the row, as sent or as failed. */
export interface MediaTransfer {
  addImage(
    message: MediaMessage,
    target: SendTarget & { isPendingMessage: true },
  ): Promise<unknown>;
  addMultipleImage(
    message: Omit<MessageRecord, "content"> & { content: { data: string }[] },
    target: SendTarget,
    onProgress: (progress: number | "completed") => void,
  ): Promise<unknown>;
  uploadMediaFileFromVemmo(
    message: MessageRecord,
    friend: FriendRecord,
    file: { path: string; key: string; metaData: Record<string, unknown> },
  ): Promise<unknown>;
  sendVemmoMetaToSingleUser(file: MessageRecord, friend: FriendRecord): Promise<unknown>;
  /** True when the user erased it during the upload, which is then undone. */
  checkIfMessageDeleted(message: MessageRecord, address: string): Promise<boolean>;
  canReachUploadServer(): Promise<boolean>;

  uploadMediaFile: Uploader;
  encryptAndUpload: Uploader;
  encryptAndUploadBytes: Uploader;

  getVideoMetaData(path: string): Promise<VideoFacts>;
  /** Resolves the output's path; progress runs from 0 to 1. */
  compressVideo(
    path: string,
    plan: CompressionPlan,
    onProgress: (share: number) => void,
  ): Promise<string>;
  /** Resolves the copy's path inside the media folder. */
  moveVideoToConatiner(path: string): Promise<string>;
}

export interface GroupKeyChange {
  groupId: string;
  publicKey: string;
  key: string;
  sPublicKey: string;
  created?: string;
}

export interface GroupEngine {
  processSendingMessage(
    message: MediaMessage,
    options: { isPendingMessage: boolean },
  ): Promise<unknown>;
  emitMessageToServer(
    message: MessageRecord,
    group: ConversationRecord,
    options: { vemmoKey: string } | { silent: boolean; reactedTo: string },
  ): Promise<unknown>;
  addGroupBannerMessagesToDB(banner: {
    chatId: string;
    type: string;
    user: string;
    created: string | null;
    receiver: string;
  }): Promise<unknown>;
  getGroupMembersDetail(group: ConversationRecord): Promise<unknown>;
  createGroupKey(change: GroupKeyChange): Promise<unknown>;
  emitGroupChangeAllkey(): void;
}
