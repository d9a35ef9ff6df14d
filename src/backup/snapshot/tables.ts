/** What a backup holds, and how its rows are known again. */

import { LATEST_LIMITS } from "@/db/messages/delete/erasures";
import { isGoneBy, WRITTEN_AT } from "@/db/messages/delete/markers";
import { ALIVE, typeHas } from "@/db/messages/filter";
import { UNSENT_ELSEWHERE } from "@/db/restore/unsent";
import type { TableName } from "@/db/schema/catalogue";
import { IS_WAITING } from "@/db/schema/tables/messageIndexes";
import type { OWN_CHOICES } from "@/wire/records/conversation";

export interface SnapshotTableSpec {
  table: TableName;
  /** Names the account that a row belongs to. */
  scopeColumn: string;
  /** Despite its name: the rows that are kept. */
  excludeWhere?: string;
  /** Copied in slices, so that nobody's message waits behind it. */
  isLarge?: boolean;
  /** Its rows stand for what is gone, and aren't counted. */
  tellsOfLoss?: boolean;
  /** Together with the account, what makes two rows the same where no unique index says so. */
  identity?: readonly string[];
  /** What a stored row takes from the restored one. Without it the stored row stays as it is. */
  onConflict?: string;
  /** Which rows of a snapshot a restore leaves out, since they were erased on this phone. */
  isErased?: string;
  /** What a restored row has instead of what was true on the other phone. */
  restored?: Readonly<Record<string, string>>;
}

/** Neither disappearing nor to be seen only once. */
export const stays = (message: string) =>
  `${message}.messageType IS NOT 'bubble' AND ${message}.isViewOnce IS NOT 1`;

/** Whether this phone has messages, also in the chat if one is named, that the restored erasure took. */
const hasErased = (chat = "1") => `EXISTS (SELECT 1 FROM main.messages
  WHERE isMessageFor = erasures.erasedFor AND ${chat}
    AND ${WRITTEN_AT} <= min(erasures.upTo, max(erasures.keptOutUpTo, erasures.seenUpTo)))`;

/**
 * One row that says when the snapshot was made, and to which version its rows were upgraded. A restore makes only later
 * changes and upgrades. Earlier releases name no version.
 */
export const SNAPSHOT_TIME_TABLE = "snapshot";

/** Fails where such a choice was made here after the snapshot: that one holds, be it to have none. */
const unlessSince = (type: string) => `NOT EXISTS (SELECT 1 FROM main.erasedMessages e
  WHERE e.erasedFor = conversations.isChatFor AND e.chatId = conversations.chatId
    AND e.messageId = 'setting ${type}' AND e.erasedAt >= (SELECT builtAt FROM ${SNAPSHOT_TIME_TABLE}))`;

const unlessChosen = (column: string, condition: string) =>
  `${column} = iif(${condition} AND ifnull(${column}, '') IN ('', 0), excluded.${column}, ${column})`;

/** Of two people's chat, an erasure has taken the pin that was there before it. */
const PIN_HOLDS = `(conversations.isGroup = 1 OR CAST(excluded.chatPinTime AS INTEGER) > ifnull((
  SELECT max(upTo) FROM main.erasures e
  WHERE e.erasedFor = conversations.isChatFor AND e.chatId IN (conversations.chatId, '')), 0))`;

const RESTORED_ONLY_IF: Readonly<Record<keyof typeof OWN_CHOICES, string>> = {
  isFavorite: unlessSince("favoriteConversation"),
  chatPinTime: `${PIN_HOLDS} AND ${unlessSince("pinConversation")}`,
  isSavingForbidden: unlessSince("allowDownload"),
  bubbleMessageTimer: `isGroup = 1 AND ${unlessSince("groupBubbleSettings")}`,
  // Whoever has chosen none has that stored by a name, and not as empty.
  voiceFilter: "1",
  background: unlessSince("background"),
  chatColors: unlessSince("chatColors"),
};

const MADE_HERE = "isMine = 1 AND myOwnSyncMessage IS NOT 1";

/**
 * The account may have come back to a phone that lacks files which the other one has: an earlier restore has given them up,
 * or the other one has fetched them since, and the server may have dropped them. What was fetched here and not yet opened
 * stays.
 */
const FILES_FOUND = `isMediaAvailable = excluded.isMediaAvailable, imageMetaData = excluded.imageMetaData,
  isMediaDownloaded = excluded.isMediaDownloaded, isMediaDecrypted = excluded.isMediaDecrypted,
  isMediaDownloadFailed = 0, mediaProgress = excluded.mediaProgress, forceCalculateMessageHeightFlag = 1,
  content = iif(${typeHas("captioned")} AND json_valid(content) AND json_valid(excluded.content),
    json_patch(excluded.content, json_object('text', content ->> '$.text')), excluded.content)
  WHERE ${typeHas("ownsFiles")} AND ${ALIVE} AND excluded.content <> ''
    AND (isMediaAvailable = 0
      OR NOT (${MADE_HERE}) AND isMediaDownloaded IS NOT 1 AND mediaProgress IS NOT 100)
    AND excluded.isMediaAvailable IS NOT 0 AND (${MADE_HERE} OR excluded.isMediaDownloaded = 1)`;

/**
 * In the order in which they are copied and restored: a reaction needs its message, and what was
 * erased must not keep the restored messages out.
 *
 * Everything else is left behind:
 * - `friends`, `user`, `currentUser`, `rememberAccounts`, `lockedAccounts`, `lockedPasswords`,
 *   `userDevices`, `dailyLimits`: the server says what holds, and their keys change with the phone.
 * - `settings`, `wallpapers`, `sentStickers`, `mediaUpdates`, `launchLinks`, `pendingSocketEvents`, `version`: of this
 *   phone, its files and what it has yet to send.
 * - `messageDeliveryReports`: they name no account. `stickers`, `stickerCategories`, `stickerPacks`,
 *   `groupCategories`, `groupCategoryInterest`: the same for everybody, and fetched.
 * - `s_messages`, `s_group_messages`: nothing writes them.
 */
export const BACKUP_SNAPSHOT_TABLES: readonly SnapshotTableSpec[] = [
  {
    table: "messages",
    scopeColumn: "isMessageFor",
    excludeWhere: stays("messages"),
    isLarge: true,
    // A new phone has no erasures, which is asked once and not for every row. What was only kept
    // out of all chats at once isn't erased: the account went from this phone alone.
    isErased: `EXISTS (SELECT 1 FROM main.erasures) AND EXISTS (SELECT 1 FROM main.erasures e
        WHERE e.erasedFor = messages.isMessageFor AND e.chatId IN (messages.conversationId, '')
          AND ${isGoneBy(`(SELECT builtAt FROM ${SNAPSHOT_TIME_TABLE})`)})
      OR EXISTS (SELECT 1 FROM main.erasedMessages) AND EXISTS (SELECT 1 FROM main.erasedMessages e
        WHERE e.erasedFor = messages.isMessageFor AND e.chatId = messages.conversationId
          AND e.messageId = messages.created AND e.author = messages.user)`,
    restored: {
      // Every bubble is measured anew.
      messageHeight: "0",
      messageWidth: "0",
      messageFont: "0",
      forceCalculateMessageHeightFlag: "1",
      isMediaUploaded: "iif(isMine = 1, 1, isMediaUploaded)",
      // What was fetched there and not opened is in no backup.
      mediaProgress: `iif(${MADE_HERE}, 100, iif(isMediaDownloaded = 1, mediaProgress, 0))`,
      isMediaUploadingFailed: "iif(isMine = 1, 0, isMediaUploadingFailed)",
      isMediaDownloading: "0",
      ...UNSENT_ELSEWHERE,
    },
    onConflict: FILES_FOUND,
  },
  {
    table: "conversations",
    scopeColumn: "isChatFor",
    // Where the offer to restore came late, the server's list has brought the chat before.
    onConflict: Object.entries(RESTORED_ONLY_IF)
      .map(([column, condition]) => unlessChosen(column, condition))
      .join(", "),
    // The group's picture is a file of the other phone. Without one it is fetched at the next connection.
    restored: { thumbLocalUrl: "''" },
    isErased: `EXISTS (SELECT 1 FROM main.erasures e
        WHERE e.erasedFor = conversations.isChatFor AND e.chatId IN (conversations.chatId, ''))
      AND NOT EXISTS (SELECT 1 FROM main.messages m
        WHERE m.isMessageFor = conversations.isChatFor AND m.conversationId = conversations.chatId)`,
  },
  {
    table: "reactions",
    scopeColumn: "reactionFor",
    excludeWhere: `EXISTS (SELECT 1 FROM main.messages m
      WHERE m.isMessageFor = reactions.reactionFor AND m.conversationId = reactions.conversationId
        AND m.created = reactions.messageId AND ${stays("m")})`,
    isLarge: true,
  },
  {
    table: "groupKeys",
    scopeColumn: "isKeyFor",
    identity: ["groupId", "publicKey", "secretKey", "created"],
  },
  { table: "callLogs", scopeColumn: "isLogFor" },
  { table: "groupNotes", scopeColumn: "isNoteFor" },
  // Without these rows, what the server still holds of an erased chat would come back on the new
  // phone.
  {
    table: "erasedMessages",
    scopeColumn: "erasedFor",
    tellsOfLoss: true,
    // What was chosen here for a chat that is away holds.
    isErased: `${IS_WAITING} AND EXISTS (SELECT 1 FROM main.erasedMessages e
      WHERE e.erasedFor = erasedMessages.erasedFor AND e.chatId = erasedMessages.chatId
        AND e.messageId = erasedMessages.messageId)`,
  },
  {
    table: "erasures",
    scopeColumn: "erasedFor",
    tellsOfLoss: true,
    // Left out where an earlier phone still has the messages: the server is about to say that they
    // go, which must be news here.
    isErased: `${hasErased("conversationId = erasures.chatId")}
      OR erasures.chatId = '' AND ${hasErased()}`,
    onConflict: LATEST_LIMITS,
  },
];
