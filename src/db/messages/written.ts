/** What becomes of each field of a message: whether it travels, and when it is written into the row. */
import type { MessageRecord } from "@/wire/records/message";

type Occasion =
  /** The message is stored for the first time. */
  | "stored"
  /** Its changed record is written back whole, which also undoes what has changed in the row since it was read. */
  | "changed"
  /** A second copy of it arrives. Only what its sender decides may be taken from that. */
  | "repeated";

const ONCE: readonly Occasion[] = ["stored"];
const IN_CHANGES: readonly Occasion[] = ["changed"];
const USUAL: readonly Occasion[] = ["stored", "changed"];
const ALWAYS: readonly Occasion[] = ["stored", "changed", "repeated"];
const AFTERWARDS: readonly Occasion[] = ["changed", "repeated"];
/**
 * No list decides: each statement names such a field itself, or a function of its own writes it. One that writes what
 * somebody wrote or chose takes `ifFleeting`, or the backup keeps that of a message that disappears.
 */
const APART: readonly Occasion[] = [];

type Occasions = Readonly<Record<keyof MessageRecord, readonly Occasion[]>>;

/**
 * What is sent with the message. `wireMessageOf` writes it, and `draftOf` reads it. The server can read all but
 * `content`, which is sealed.
 */
const TRAVELLING = {
  conversationId: ONCE,
  created: ONCE,
  user: APART,
  time: USUAL,
  type: ALWAYS,
  messageType: ALWAYS,
  content: USUAL,
  metaData: APART,
  imageMetaData: APART,
  duration: ALWAYS,
  bubbleMessageAddedTime: USUAL,
} satisfies Partial<Occasions>;
export type Travelling = { [Name in keyof typeof TRAVELLING]: unknown };

/** What each phone notes for itself, also of what `metaData` says. */
const STAYING = {
  id: APART,
  isMessageFor: ONCE,
  isMine: USUAL,
  reactions: APART,

  isMsgSent: ONCE,
  sentTime: ONCE,
  isMessageDelivered: AFTERWARDS,
  deliveredTime: APART,
  lastDelivered: APART,
  remainingDeliveredTo: APART,
  isLastMessageSent: APART,
  isLastMessageDelivered: APART,
  myOwnSyncMessage: ONCE,

  renderTime: ONCE,
  dotBadge: ONCE,
  showDayChangeBanner: ONCE,
  isShowGroupUserName: ONCE,
  isShowGroupUserImage: APART,
  showLogInChat: APART,
  messageHeight: APART,
  messageWidth: APART,
  messageFont: APART,
  forceCalculateMessageHeightFlag: IN_CHANGES,

  isBubbleMsgSeen: IN_CHANGES,
  isBubbleTimerFinished: ONCE,
  isViewOnce: ONCE,

  edited: IN_CHANGES,
  isDeleted: ONCE,
  isMsgDeleted: USUAL,
  isRepliedMessageDeleted: ONCE,
  isRepliedMessageEdited: ONCE,
  isRepliedBubbleMessageSeen: ONCE,
  translatedText: APART,
  changedPinBy: APART,
  changedPinDT: APART,

  isDecryptionFailed: ALWAYS,
  mediaHash: APART,
  /** A group's sealer sends it by itself. */
  nmk: APART,
  vemmoMeta: USUAL,
  allowDownload: ALWAYS,
  mediaProgress: AFTERWARDS,
  isMediaUploaded: ALWAYS,
  isMediaUploadingFailed: APART,
  isMediaAvailable: ALWAYS,
  isDownloadClicked: IN_CHANGES,
  isMediaDownloading: IN_CHANGES,
  isMediaDownloaded: ALWAYS,
  isMediaDownloadFailed: AFTERWARDS,
  isMediaDecrypted: AFTERWARDS,
  isMediaDeliveryFailed: ALWAYS,
} satisfies Partial<Occasions>;

const OCCASIONS: Occasions = { ...TRAVELLING, ...STAYING };

export function fieldsWritten(occasion: Occasion): (keyof MessageRecord)[] {
  const isWritten = (name: string): name is keyof MessageRecord =>
    OCCASIONS[name as keyof MessageRecord].includes(occasion);
  return Object.keys(OCCASIONS).filter(isWritten);
}
