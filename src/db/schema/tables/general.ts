/*
 * Builds the definitions of the tables for friends, settings, launch links, events that wait to be
 * sent, and the schema's version. The values under `erased` are SQL conditions, and they grow
 * wider with the reach of the erasure. `version` gets a row with each upgrade step, in the same
 * transaction, and the highest one tells where the next start goes on. It has to outlast erasures:
 * with the table empty, `checkUpgradedVersion` would read NULL, take it as 0 and run the steps
 * again from the first.
 */
import type { FriendRecord } from "@/wire/records/friend";
import { ALL_ROWS, type ColumnsFor, defineTable, STAYS } from "../table";
import { ABOUT_CHATS, OUTLASTS_ERASURE } from "./queuedEvents";

/**
 * The names listed after `FriendRecord` are columns that its records don't have; a new column
 * needs either a field there or a place in that list, or it won't compile. In `settings`, GLOB
 * takes the underscore literally and minds case: 'myLastMsg_7' goes with the chats, 'myLastMsgs'
 * stays. `ABOUT_CHATS` and `OUTLASTS_ERASURE` are pasted in as text, so one that holds an OR needs
 * its own brackets, or NOT and AND would bind to its first part. Launch links have no owner, so
 * `ALL_ROWS` means those of the whole device.
 */
export const generalTables = {
  friends: defineTable({
    owner: "friendOf",
    erased: { people: ALL_ROWS },
    columns: {
      friendId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      allowCalls: "TEXT",
      allowMessages: "TEXT",
      allowVideoCalls: "TEXT",
      deviceToken: "TEXT",
      imHisFriend: "INTEGER",
      imageUrl: "TEXT",
      isBlockedByFriend: "INTEGER",
      isBlockedByMe: "INTEGER",
      isConnected: "INTEGER",
      isReversePinEnabled: "INTEGER",
      publicKey: "TEXT",
      thumbBase64: "TEXT",
      userAlias: "TEXT",
      userName: "TEXT",
      userNumber: "TEXT NOT NULL",
      whatsMyName: "TEXT",
      friendOf: "TEXT NOT NULL",
      secretKey: "TEXT NOT NULL",
      dateModified: "TEXT",
      isInMyContacts: "INTEGER",
      color: "TEXT",
      appVersion: "TEXT",
      curve: "TEXT",
      hideDS: "INTEGER DEFAULT 1",
      hideQuon: "INTEGER DEFAULT 1",
      callingMedium: "TEXT DEFAULT 'old'",
      allowGroupsInvitation: "TEXT",
      allowVoiceNotes: "TEXT",
      isFavorite: "INTEGER DEFAULT 0",
      hideLastSeen: "INTEGER DEFAULT 0",
      ssBlockEnabled: "INTEGER DEFAULT 0",
      blockUponSsEnabled: "INTEGER DEFAULT 0",
      isSubscribed: "INTEGER",
      expiryDate: "TEXT",
      hideSubsStatus: "INTEGER",
      /** A JSON list of the latest secrets beside `secretKey`, for what was sealed with one and comes late. */
      formerSecrets: "TEXT",
      /** When the account blocked him, unless it has lifted that since. */
      blockedAt: "INTEGER",
      /** When the account last removed him from its contacts, unless it has added him again since. */
      removedAt: "INTEGER",
    } satisfies ColumnsFor<
      FriendRecord,
      | "friendId"
      | "isSubscribed"
      | "expiryDate"
      | "hideSubsStatus"
      | "formerSecrets"
      | "blockedAt"
      | "removedAt"
    >,
    indexes: { byNumber: { on: "friendOf, userNumber", unique: true } },
  }),

  settings: defineTable({
    owner: "settingFor",
    erased: { chats: "settingName GLOB 'myLastMsg_*'", people: ALL_ROWS },
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      settingName: "TEXT",
      settingValue: "TEXT",
      settingFor: "TEXT",
      settingValueType: "TEXT",
      dateAdded: "TEXT",
    },
    indexes: { byName: { on: "settingFor, settingName", unique: true } },
  }),

  launchLinks: defineTable({
    erased: { people: ALL_ROWS },
    columns: {
      launchLinkId: "INTEGER PRIMARY KEY AUTOINCREMENT",
      canonicalIdentifier: "TEXT",
      identityId: "TEXT",
      ogDescription: "TEXT",
      ogTitle: "TEXT",
      oneTimeUse: "INTEGER",
      clickTimestamp: "TEXT",
      clickedLaunchLink: "INTEGER",
      isFirstSession: "INTEGER",
      matchGuaranteed: "INTEGER",
      created: "TEXT",
      deviceToken: "TEXT",
      invitationBy: "TEXT",
      name: "TEXT",
      validFor: "INTEGER",
      validityIn: "TEXT",
      channel: "TEXT",
      creationSource: "INTEGER",
      feature: "TEXT",
      id: "TEXT",
      referring_link: "TEXT",
      isProcessed: "INTEGER",
      isLinkClickedFor: "TEXT",
      isProcessedOnce: "INTEGER DEFAULT 0",
      isGroup: "TEXT",
      groupInfo: "TEXT",
    },
    indexes: { byCreated: { on: "created", unique: true } },
  }),

  pendingSocketEvents: defineTable({
    owner: "eventFor",
    erased: {
      chats: `${ABOUT_CHATS} AND NOT ${OUTLASTS_ERASURE}`,
      people: `NOT ${OUTLASTS_ERASURE}`,
      account: ALL_ROWS,
    },
    columns: {
      id: "INTEGER PRIMARY KEY AUTOINCREMENT",
      eventName: "TEXT",
      eventData: "TEXT",
      eventFor: "TEXT",
      hasCallback: "INTEGER DEFAULT 0",
      dateAdded: "TEXT",
      tellsOfChange: "INTEGER DEFAULT 0",
      heldInChat: "TEXT",
      heldForMessage: "TEXT",
      ifRefused: "TEXT",
    },
  }),

  version: defineTable({
    erased: STAYS,
    columns: {
      version: "INTEGER PRIMARY KEY",
    },
  }),
};
