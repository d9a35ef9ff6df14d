/*
 * Builds the definitions of the tables for conversations, calls, wallpapers and group categories.
 * `CHAT_LIST_ORDER` becomes `CAST(chatPinTime AS INTEGER) DESC`, then the same for `updated` and
 * `created`, and goes into an index of `conversations`. The cast is needed because these times are
 * stored as text, where "9" would sort above "10". A chat without a pin time has NULL there, which
 * SQLite puts last when descending, so pinned chats lead. As an index is made once by its name, a
 * change to this order needs a new name for `byOrder` too.
 */
import type { CallLogRecord } from "@/wire/records/callLog";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { WallpaperRecord } from "@/wire/records/sticker";
import { ALL_ROWS, type ColumnsFor, defineTable, STAYS } from "../table";

/** As `inChatListOrder` has them. */
export const CHAT_LIST_ORDER = ["chatPinTime", "updated", "created"]
  .map((time) => `CAST(${time} AS INTEGER) DESC`)
  .join(", ");

/**
 * Conversations and calls say nothing of erasures, so by default an account's rows go with its
 * chats. Their unique indexes begin with the owner: two accounts here can each have a row for the
 * same chat or call. A call's own `id` is text, hence the separate key `logId`. For wallpapers,
 * `IS NOT 1` also takes rows where `isGlobal` is NULL, which `<> 1` would pass over; a row with 1
 * stays when just the chats go. The category tables have no owner and so must state `erased`.
 * SQLite requires the brackets around `datetime('now')` in a default.
 */
export const chatTables = {
  conversations: defineTable({
    owner: "isChatFor",
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      chatContainIDs: "TEXT",
      chatId: "TEXT NOT NULL",
      creator: "TEXT",
      isDeleted: "TEXT",
      isFriends: "TEXT",
      isGroup: "INTEGER",
      isSpam: "INTEGER",
      users: "TEXT",
      created: "TEXT",
      updated: "TEXT",
      updatedCount: "INTEGER",
      isChatFor: "TEXT NOT NULL",
      isInFriendsSpam: "INTEGER",
      leftUntilAnswer: "TEXT",
      groupName: "TEXT",
      publicKey: "TEXT",
      privateKey: "TEXT",
      thumbLocalUrl: "TEXT",
      imageUrl: "TEXT",
      sharedKey: "TEXT",
      rejectedUsers: "TEXT",
      admin: "TEXT",
      leftUsers: "TEXT",
      deletedUsers: "TEXT",
      bubbleMessageTimer: "INTEGER DEFAULT 0",
      mutedAt: "TEXT",
      mutedDuration: "INTEGER DEFAULT 0",
      isMuted: "INTEGER DEFAULT 0",
      isPinned: "INTEGER DEFAULT 0",
      chatPinTime: "TEXT",
      font: "INTEGER DEFAULT 0",
      pushId: "TEXT",
      voiceFilter: "TEXT",
      isSavingForbidden: "INTEGER DEFAULT 0",
      offlineLocked: "INTEGER DEFAULT 0",
      offlineLockedBy: "TEXT",
      background: "TEXT",
      chatColorsDark: "TEXT",
      chatColorsLight: "TEXT",
      draft: "TEXT",
      groupDescription: "TEXT",
      whoCanPost: "TEXT",
      invitedAdmins: "TEXT",
      removedRequests: "TEXT",
      enableChatLock: "TEXT",
      chatLockedFor: "TEXT",
      isFavorite: "INTEGER DEFAULT 0",
      blockUponSsFor: "TEXT",
      ssUnblockRequestFor: "TEXT",
      inviteLink: "TEXT",
      pendingRequests: "TEXT",
      rejectedRequests: "TEXT",
      count: "INTEGER DEFAULT 0",
      chatColors: "TEXT",
      isPublicGroup: "INTEGER DEFAULT 0",
      categoryId: "TEXT",
      memberCount: "INTEGER DEFAULT 0",
    } satisfies ColumnsFor<ConversationRecord>,
    indexes: {
      byChat: { on: "isChatFor, chatId", unique: true },
      // Lets the badges be counted without reading a single conversation row.
      byList: { on: "isChatFor, isSpam, chatId" },
      // A start draws the top of the list, and has no time to look through all of it.
      byOrder: { on: `isChatFor, isSpam, ${CHAT_LIST_ORDER}` },
      // Every message that is sent looks its push id up, whichever account holds it.
      pushIds: { on: "chatId, pushId" },
    },
  }),

  callLogs: defineTable({
    owner: "isLogFor",
    columns: {
      logId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      callContainIDs: "TEXT",
      callerName: "TEXT",
      callerProfileImage: "TEXT",
      dateAdded: "TEXT",
      caller: "TEXT",
      id: "TEXT",
      isAudioCall: "INTEGER",
      receiver: "TEXT",
      receiverName: "TEXT",
      status: "TEXT",
      isLogFor: "TEXT",
      isLogSeen: "INTEGER",
    } satisfies ColumnsFor<CallLogRecord>,
    indexes: { byCall: { on: "isLogFor, id", unique: true } },
  }),

  wallpapers: defineTable({
    owner: "isWallpaperFor",
    // Wallpapers' files go with their rows: see `accounts/erase.ts`.
    erased: { chats: "isGlobal IS NOT 1", people: ALL_ROWS },
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      dateAdded: "TEXT",
      fileName: "TEXT",
      isGlobal: "INTEGER DEFAULT 0",
      metaData: "TEXT",
      chatId: "TEXT",
      isWallpaperFor: "TEXT NOT NULL",
      opacity: "REAL DEFAULT 0",
    } satisfies ColumnsFor<WallpaperRecord>,
  }),

  groupCategories: defineTable({
    erased: STAYS,
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      categoryId: "TEXT",
      categoryName: "TEXT",
      categoryDescription: "TEXT",
      categoryIconUrl: "TEXT",
      isEnabled: "INTEGER",
      createdAt: "TEXT",
      updatedAt: "TEXT",
    },
  }),

  groupCategoryInterest: defineTable({
    erased: STAYS,
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      categoryId: "TEXT NOT NULL UNIQUE",
      count: "INTEGER NOT NULL DEFAULT 0",
      createdAt: "TEXT DEFAULT (datetime('now'))",
      updatedAt: "TEXT DEFAULT (datetime('now'))",
    },
  }),
};
