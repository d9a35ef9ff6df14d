/** What messaging asks of the two engines beside it. Neither emits a message nor marks its row. */
import type { EMsgTypes } from "@/wire/enums";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { MessageMetaData, MessageRecord } from "@/wire/records/message";
import type { Sealer } from "./send/sealer";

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

export interface Upload {
  /** Of the stored file; an album is one file too. */
  address: string;
  /** What the receiver must know to open it. It is sent, and not stored. */
  metaData?: MessageMetaData;
}

export interface MediaTransfer {
  /**
   * Encrypts and uploads a message's files, with its own attempts and progress. It rejects when it
   * gives up, and as soon as `signal` says that the message was erased.
   */
  upload(message: MediaMessage, job: { key: string; signal: AbortSignal }): Promise<Upload>;
  /** Takes a file off the server that no message will name. */
  discard(address: string): Promise<unknown>;
  canReachUploadServer(): Promise<boolean>;

  encryptAndUpload: Uploader;
  encryptAndUploadBytes: Uploader;

  getVideoMetaData(path: string): Promise<VideoFacts>;
  /** Resolves the output's path; progress runs from 0 to 1. */
  compressVideo(
    path: string,
    plan: CompressionPlan,
    job: { onProgress(share: number): void; signal: AbortSignal },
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

/** The server answers its envelopes as it answers a pair's. */
export interface GroupEngine extends Sealer {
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
