import type { MessageRecord } from "@/wire/records/message";
import type { Reaction } from "@/wire/records/reactions";
import { ALL_ROWS, type ColumnsFor, defineTable, STAYS } from "../table";
import { CHOICE, IS_WAITING, messageIndexes } from "./messageIndexes";

/** Of what waits to be taken in, from a friend or a group. */
const HELD_COLUMNS = {
  content: "TEXT",
  bubbleMessageAddedTime: "TEXT",
  duration: "TEXT",
  imageMetaData: "TEXT",
  created: "TEXT",
  messageType: "TEXT",
  renderTime: "INTEGER",
  sendStatus: "INTEGER",
  sortedDate: "TEXT",
  time: "TEXT",
  type: "TEXT",
  user: "TEXT",
  isDeleted: "INTEGER",
  metaData: "TEXT",
  remainingDeliveredTo: "TEXT",
  pendingDownloads: "TEXT",
} as const;

export const messageTables = {
  messages: defineTable({
    owner: "isMessageFor",
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      conversationId: "TEXT",
      content: "TEXT",
      bubbleMessageAddedTime: "TEXT",
      duration: "TEXT",
      imageMetaData: "TEXT",
      created: "TEXT",
      messageType: "TEXT",
      renderTime: "INTEGER",
      isMine: "INTEGER",
      metaData: "TEXT",
      time: "TEXT",
      type: "TEXT",
      user: "TEXT",
      isMediaUploaded: "INTEGER",
      isMessageFor: "TEXT",
      isBubbleMsgSeen: "INTEGER",
      isMsgSent: "INTEGER",
      lastDelivered: "INTEGER",
      isBubbleTimerFinished: "INTEGER",
      isMediaDownloaded: "INTEGER",
      isMessageDelivered: "INTEGER",
      isMsgDeleted: "INTEGER DEFAULT 0",
      isDeleted: "INTEGER DEFAULT 0",
      isRepliedMessageDeleted: "INTEGER DEFAULT 0",
      isRepliedBubbleMessageSeen: "INTEGER DEFAULT 0",
      mediaProgress: "INTEGER DEFAULT 0",
      remainingDeliveredTo: "TEXT",
      mediaHash: "TEXT",
      isShowGroupUserName: "INTEGER",
      isShowGroupUserImage: "INTEGER",
      isLastMessageSent: "INTEGER",
      isLastMessageDelivered: "INTEGER",
      showDayChangeBanner: "INTEGER",
      isDecryptionFailed: "INTEGER DEFAULT 0",
      messageHeight: "INTEGER DEFAULT 0",
      messageWidth: "INTEGER DEFAULT 0",
      messageFont: "INTEGER DEFAULT 0",
      forceCalculateMessageHeightFlag: "INTEGER DEFAULT 0",
      isMediaUploadingFailed: "INTEGER DEFAULT 0",
      reactions: "TEXT",
      allowDownload: "INTEGER DEFAULT 0",
      edited: "INTEGER DEFAULT 0",
      isRepliedMessageEdited: "TEXT",
      dotBadge: "INTEGER",
      changedPinBy: "TEXT",
      changedPinDT: "TEXT",
      sentTime: "INTEGER",
      deliveredTime: "INTEGER",
      translatedText: "TEXT",
      nmk: "TEXT",
      isViewOnce: "INTEGER DEFAULT 0",
      showLogInChat: "INTEGER DEFAULT 0",
      isMediaDeliveryFailed: "INTEGER DEFAULT 0",
      isMediaAvailable: "INTEGER",
      isMediaDownloading: "INTEGER DEFAULT 0",
      isMediaDecrypted: "INTEGER DEFAULT 0",
      isDownloadClicked: "INTEGER DEFAULT 0",
      isMediaDownloadFailed: "INTEGER DEFAULT 0",
      vemmoMeta: "TEXT",
      myOwnSyncMessage: "INTEGER DEFAULT 0",
    } satisfies ColumnsFor<MessageRecord>,
    indexes: messageIndexes,
  }),

  /**
   * What must not act here again, or not after something later. By its `messageId` a row stands for
   * - a message that was removed, or that had its effect as it came;
   * - "call <id>": a deleted call;
   * - "<message> <type>": the latest edit or reaction that it had from `author`;
   * - "setting <type>": his latest choice of a setting;
   * - "pinned": the chat's pin;
   * - "voice" or "saving": a protection, in place of an author, that was chosen for a chat which isn't here.
   * `erasedAt` is when it was removed, written or chosen.
   */
  erasedMessages: defineTable({
    owner: "erasedFor",
    columns: {
      erasedFor: "TEXT NOT NULL",
      chatId: "TEXT NOT NULL",
      messageId: "TEXT NOT NULL",
      author: "TEXT NOT NULL",
      erasedAt: "INTEGER NOT NULL",
    },
    indexes: {
      byKey: { on: "erasedFor, chatId, messageId, author", unique: true },
      choices: { on: "erasedFor, erasedAt", where: CHOICE },
      waiting: { on: "erasedFor, erasedAt", where: IS_WAITING },
    },
  }),

  /** How far back each chat ends here. Under an empty `chatId`: all chats of the account. */
  erasures: defineTable({
    owner: "erasedFor",
    // What a reverse PIN has erased stays gone, and the row of all chats names nobody.
    erased: { chats: "chatId <> ''", account: ALL_ROWS },
    columns: {
      erasedFor: "TEXT NOT NULL",
      chatId: "TEXT NOT NULL",
      /** Messages written up to this time are gone for good: no backup brings them back. */
      upTo: "INTEGER NOT NULL",
      /** Messages written up to this time are no longer taken in from the server, even if they never were here. */
      keptOutUpTo: "INTEGER NOT NULL",
      /** Of an erasure for oneself: how far the erasing device had come. */
      seenUpTo: "INTEGER NOT NULL DEFAULT 0",
      /**
       * Like `upTo`, for what went by its age, but goes by when messages came. Nobody has erased the chat, so what was
       * chosen for it holds.
       */
      purgedUpTo: "INTEGER NOT NULL DEFAULT 0",
    },
    indexes: { byChat: { on: "erasedFor, chatId", unique: true } },
  }),

  mediaUpdates: defineTable({
    erased: STAYS,
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      created: "TEXT UNIQUE",
      type: "TEXT",
      content: "TEXT",
    },
  }),

  reactions: defineTable({
    owner: "reactionFor",
    columns: {
      reactionId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      conversationId: "TEXT NOT NULL",
      messageId: "TEXT NOT NULL",
      sender: "TEXT NOT NULL",
      receiver: "TEXT",
      emoji: "TEXT",
      messageReactions: "TEXT",
      created: "TEXT",
      time: "TEXT",
      reactionFor: "TEXT NOT NULL",
    } satisfies ColumnsFor<Reaction, "reactionId">,
    indexes: { bySender: { on: "conversationId, messageId, sender, reactionFor", unique: true } },
  }),

  messageDeliveryReports: defineTable({
    // These rows name a group's members, and another account here may be in the same group.
    erased: { chats: "chatId NOT IN (SELECT chatId FROM conversations)" },
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      chatId: "TEXT",
      messageId: "TEXT",
      userNumber: "TEXT",
      status: "TEXT",
      dateAdded: "TEXT",
    },
    indexes: { byMessage: { on: "chatId, messageId, userNumber" } },
  }),

  groupKeys: defineTable({
    owner: "isKeyFor",
    columns: {
      keyId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      groupId: "TEXT NOT NULL",
      chatId: "TEXT NOT NULL",
      privateKey: "TEXT NOT NULL",
      publicKey: "TEXT NOT NULL",
      secretKey: "TEXT NOT NULL",
      created: "TEXT NOT NULL",
      dateAdded: "TEXT NOT NULL",
      isKeyFor: "TEXT",
    },
    indexes: { byGroup: { on: "isKeyFor, groupId" } },
  }),

  groupNotes: defineTable({
    owner: "isNoteFor",
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      groupId: "TEXT",
      content: "TEXT",
      isNoteFor: "TEXT",
    },
    indexes: { byGroup: { on: "isNoteFor, groupId", unique: true } },
  }),

  s_messages: defineTable({
    erased: { people: ALL_ROWS },
    columns: {
      id: "INTEGER PRIMARY KEY",
      conversationId: "TEXT",
      ...HELD_COLUMNS,
    },
  }),

  s_group_messages: defineTable({
    erased: { people: ALL_ROWS },
    columns: {
      id: "INTEGER PRIMARY KEY",
      conversationId: "TEXT",
      chatId: "TEXT",
      groupId: "TEXT",
      ...HELD_COLUMNS,
    },
  }),
};
