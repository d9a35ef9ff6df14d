import { EMsgTypes } from "../enums";
import { numberFrom, readFields, textFrom } from "../fields";
import { isOn, isRecord, isShallow, listFrom, parseJson, recordFrom } from "../json";
import { hasTrait } from "../messageTypes";

/** What travels beside a message's content. Unknown keys are kept as they came. */
export interface MessageMetaData {
  /** `created` of the quoted message. */
  replyingTo?: string;
  viewOnce?: boolean;
  viewOnceViewed?: boolean;
  allowDownload?: boolean;
  /** Who deleted the message for everyone; a tombstone holds nothing else. */
  deletedBy?: string;
  [key: string]: unknown;
}

export interface MediaMetaData {
  fileName?: string;
  fileType?: string;
  thumbPath?: string;
  originalMediaPath?: string;
  replyingTo?: string;
  /** The size at which the bubble draws the picture. */
  smallWidth?: number;
  smallHeight?: number;
  isHeightWidhtUpdated?: boolean;
  [key: string]: unknown;
}

/** The user numbers that reacted, by reaction key. */
export type ReactionMap = Record<string, string[]>;

/** All but the first come from official accounts only. */
const VISUAL_TEXTS = ["text", "imageunclickable", "button", "buttonText", "action"] as const;

/** The content of an image or video message. */
export interface VisualContent extends Partial<Record<(typeof VISUAL_TEXTS)[number], string>> {
  path: string;
}

const FLAGS = [
  "allowDownload",
  "dotBadge",
  "edited",
  "forceCalculateMessageHeightFlag",
  "isBubbleMsgSeen",
  "isBubbleTimerFinished",
  "isDecryptionFailed",
  "isDeleted",
  "isDownloadClicked",
  "isLastMessageDelivered",
  "isLastMessageSent",
  "isMediaDecrypted",
  "isMediaDeliveryFailed",
  "isMediaDownloadFailed",
  "isMediaDownloaded",
  "isMediaDownloading",
  "isMediaUploaded",
  "isMediaUploadingFailed",
  "isMine",
  "isMsgDeleted",
  "isMsgSent",
  "isRepliedBubbleMessageSeen",
  "isRepliedMessageDeleted",
  "isShowGroupUserImage",
  "isShowGroupUserName",
  "isViewOnce",
  "myOwnSyncMessage",
  "showDayChangeBanner",
  /** Despite its name: the call is hidden from its chat. */
  "showLogInChat",
  /** Despite its name: the message has been read. */
  "renderTime",
] as const;

/** What somebody wrote, and the keys to it. Once a message is erased for everyone, these are empty. */
export const ERASED_TEXTS = [
  /** As stored. Read media through `visualContentOf` and `mediaPathsOf`. */
  "content",
  "translatedText",
  "mediaHash",
  "vemmoMeta",
  "nmk",
] as const;

/** What an erased message still says of itself, as does its preview in the chat list. */
const LASTING_TEXTS = [
  "conversationId",
  /** The message's id: milliseconds as text, unique for one author in one chat. `idOfNote` adds a fraction. */
  "created",
  "time",
  /** A member of `EMsgTypes` or `EGroupTypes`. */
  "type",
  /** A member of `EMsgSendTypes`; on a call, its outcome. */
  "messageType",
  /** The author; empty on notices that nobody wrote. */
  "user",
  "isMessageFor",
  /** When the disappearing timer started; empty until it has. */
  "bubbleMessageAddedTime",
  /** Changes with every edit of the quoted message; empty before the first. */
  "isRepliedMessageEdited",
  "remainingDeliveredTo",
  "changedPinBy",
  "changedPinDT",
] as const;

const NUMBERS = [
  /** Rises in the order of storing, which is not the order of `time`. */
  "id",
  /** Seconds that a disappearing message lives. */
  "duration",
  "mediaProgress",
  "messageHeight",
  "messageWidth",
  "messageFont",
] as const;

const MOMENTS = [
  "lastDelivered",
  "sentTime",
  /** When an own message reached the others, or when another's came here. Null for one that was first read on another device. */
  "deliveredTime",
] as const;

/** One message as one account holds it, decoded: a text that is missing is empty, a number 0. */
export interface MessageRecord
  extends Record<(typeof FLAGS)[number], boolean>,
    Record<(typeof ERASED_TEXTS | typeof LASTING_TEXTS)[number], string>,
    Record<(typeof NUMBERS)[number], number>,
    Record<(typeof MOMENTS)[number], number | null> {
  isMessageDelivered: boolean;
  isMediaAvailable: boolean;
  metaData: MessageMetaData;
  imageMetaData: MediaMetaData;
  reactions: ReactionMap;
}

/** Names a message. Without `user` it means whoever wrote it; a whole record is its own key. */
export interface MessageKey {
  conversationId: string;
  created: string;
  user?: string | undefined;
}

export interface AuthorsIds {
  author: string | undefined;
  createds: string[];
}

/** Groups ids by author: in a group, messages of two people may have the same id. */
export function idsByAuthor(messages: readonly MessageKey[]): AuthorsIds[] {
  return [...new Set(messages.map(({ user }) => user))].map((author) => {
    const his = messages.filter(({ user }) => user === author);
    return { author, createds: [...new Set(his.map(({ created }) => created))] };
  });
}

/** What the store needs to keep a message; every `MessageRecord` is one. */
export interface MessageDraft extends Partial<Omit<MessageRecord, "content">> {
  conversationId: string;
  created: string;
  time: string;
  type: string;
  content: string | VisualContent | readonly string[];
}

export interface MessagePage {
  /** The chat goes on before the oldest of `data`. */
  hasOlder: boolean;
  /** Newest first, one message for each `time`. */
  data: MessageRecord[];
  /** The newest two calls or notices and their number, once the chat has three. */
  created: string;
  previousCreated: string;
  callLogsCount: number;
}

function isOnUnlessOff(flag: unknown): boolean {
  return flag === null || flag === undefined || isOn(flag);
}

function readersFor<Name extends string, Value>(
  names: readonly Name[],
  read: (value: unknown) => Value,
) {
  return Object.fromEntries(names.map((name) => [name, read])) as Record<Name, typeof read>;
}

type Kinds = Readonly<Record<string, "string" | "number" | "boolean">>;
/** Of each field that the type names. */
type KindsOf<Fields> = {
  readonly [Name in keyof Fields as string extends Name ? never : Name]-?: Kinds[string];
};

/** The record inside `value`, less the known keys that hold a value of the wrong kind. */
function checkedRecord(value: unknown, kinds: Kinds): Record<string, unknown> {
  const fits = ([key, member]: [string, unknown]) =>
    Object.hasOwn(kinds, key) ? typeof member === kinds[key] : isShallow(member);
  return value ? Object.fromEntries(Object.entries(recordFrom(value)).filter(fits)) : {};
}

const META_DATA_KINDS: KindsOf<MessageMetaData> = {
  replyingTo: "string",
  viewOnce: "boolean",
  viewOnceViewed: "boolean",
  allowDownload: "boolean",
  deletedBy: "string",
};

const MEDIA_META_DATA_KINDS: KindsOf<MediaMetaData> = {
  fileName: "string",
  fileType: "string",
  thumbPath: "string",
  originalMediaPath: "string",
  replyingTo: "string",
  smallWidth: "number",
  smallHeight: "number",
  isHeightWidhtUpdated: "boolean",
};

export function metaDataFrom(value: unknown): MessageMetaData {
  return checkedRecord(value, META_DATA_KINDS);
}

export function mediaMetaDataFrom(value: unknown): MediaMetaData {
  return checkedRecord(value, MEDIA_META_DATA_KINDS);
}

function textsFrom(value: unknown): string[] {
  return listFrom(value).filter((member) => typeof member === "string");
}

export function reactionsFrom(value: unknown): ReactionMap {
  const entries = value ? Object.entries(recordFrom(value)) : [];
  return Object.fromEntries(entries.map(([key, users]) => [key, textsFrom(users)]));
}

const FIELDS = {
  ...readersFor([...ERASED_TEXTS, ...LASTING_TEXTS], textFrom),
  ...readersFor(NUMBERS, numberFrom),
  ...readersFor(FLAGS, isOn),
  ...readersFor(MOMENTS, (moment) => numberFrom(moment) || null),
  isMessageDelivered: isOnUnlessOff,
  isMediaAvailable: isOnUnlessOff,
  metaData: metaDataFrom,
  imageMetaData: mediaMetaDataFrom,
  reactions: reactionsFrom,
};

/** Decodes a stored row, a cached entry or a draft, however its flags and JSON are encoded. */
export function messageFrom(value: unknown): MessageRecord {
  return readFields(FIELDS, isRecord(value) ? value : {});
}

/** Path and caption of an image or video. A text that isn't JSON is a path without a caption. */
export function visualContentOf(content: unknown): VisualContent {
  const decoded = typeof content === "string" ? parseJson(content) : content;
  if (typeof decoded === "string") return visualContentOf(decoded);
  if (!isRecord(decoded)) return { path: typeof content === "string" ? content : "", text: "" };

  const visual: VisualContent = { path: typeof decoded.path === "string" ? decoded.path : "" };
  for (const key of VISUAL_TEXTS) {
    const member = decoded[key];
    if (typeof member === "string") visual[key] = member;
  }
  return visual;
}

function namedFiles(type: string, content: unknown): string[] {
  if (!hasTrait(type, "ownsFiles")) return [];
  switch (type) {
    case EMsgTypes.image:
    case EMsgTypes.video:
      return [visualContentOf(content).path];
    case EMsgTypes.multiImages:
      return textsFrom(content);
    case EMsgTypes.voice:
    case EMsgTypes.file:
    case EMsgTypes.vemmoMediaFile:
      return typeof content === "string" ? [content] : [];
    default:
      return type satisfies never;
  }
}

/** The files or addresses that a message names, as it names them. */
export function mediaPathsOf({ type, content }: { type: string; content: unknown }): string[] {
  return namedFiles(type, content).filter((path) => path !== "");
}
