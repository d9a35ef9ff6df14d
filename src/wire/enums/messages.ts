/*
 * Holds the fixed strings by which messages, marketing actions, stickers and chat badges are told
 * apart. `enumeration` makes each name its own value; an object is written out where the value
 * differs from its key. Apart from `EStickerCategories`, each constant shares its name with a
 * type, the union of its values, so one import serves both to compare and to type.
 */
import { enumeration, type ValueOf } from "../enumeration";

/**
 * Renaming a member that comes from `enumeration` also changes its string, which then no longer
 * matches data that holds the old one. `file` is the exception, with the value "document":
 * `isMemberOf(EMsgTypes, "document")` is true, and with "file" it is false.
 */
export const EMsgTypes = {
  ...enumeration(
    "text",
    "image",
    "multiImages",
    "video",
    "voice",
    "sticker",
    "shareContact",
    "groupLink",
    "vemmoMediaFile",
    "vemmoMeta",
    "marketing",
    "acceptedCall",
    "missedCall",
    "screenShot",
    "screenRecording",
    "addedByInviteLink",
    "sentYouInvitationLink",
    "addedByQRCode",
    "sentYouQRCode",
    "reaction",
    "editMessage",
    "deleteMessages",
    "deleteMessageForMe",
    "delivery",
    "messageNotDelivered",
    "messageSeen",
    "waitingForDelivery",
    "mediaTimeExceeded",
    "bubbleMessageSeen",
    "bubbleMessageSetting",
    "viewOnceOpened",
    "offlineLock",
    "chatLockOnSSMsg",
    "screenShotProtection",
    "ssUnblockRequest",
    "conversationDeleted",
    "keyChanged",
    "userAction",
    "userPrivacy",
    "friendAction",
    "adminAction",
    "reversePinTriggered",
  ),
  file: "document",
} as const;
export type EMsgTypes = ValueOf<typeof EMsgTypes>;

/** A "bubble" is a disappearing message. */
export const EMsgSendTypes = enumeration("normal", "bubble");
export type EMsgSendTypes = ValueOf<typeof EMsgSendTypes>;

/** What a message from the official account can offer; the names travel in its content. */
export const EMarketingActions = enumeration(
  "INVITE_FRIENDS",
  "WHATS_NEW",
  "DECOY_PIN",
  "SETTINGS",
  "TOTAL_WIPEOUT",
  "REMOTE_WIPEOUT",
  "OFFLINE_LOCK",
  "WHO_CAN_CONTACT_YOU",
  "QUICK_GUIDE",
  "SET_THEME",
  "AVATAR",
  "SET_ACCESSID",
  "SWITCH_PIN",
  "PURGE_MESSAGES",
  "SELF_DESTRUCT",
);
export type EMarketingActions = ValueOf<typeof EMarketingActions>;

export const EStickerType = enumeration("STICKER", "WALLPAPER");
export type EStickerType = ValueOf<typeof EStickerType>;

/** The picker opens on the first, and fills the other with what was sent last. */
export const EStickerCategories = {
  STATIC: "CAT-STICKERS-01",
  RECENT: "CAT-STICKERS-RECENT",
} as const;

/**
 * The values include the dot and are in lower case, so "png" and ".PNG" match none of them. JPG
 * and JPEG are separate members: a test for one misses the other.
 */
export const EStickerExtension = {
  PNG: ".png",
  JPG: ".jpg",
  JPEG: ".jpeg",
  GIF: ".gif",
  SVG: ".svg",
  JSON: ".json",
  LOTTIE: ".lottie",
} as const;
export type EStickerExtension = ValueOf<typeof EStickerExtension>;

/** Why a chat's row shows a dot. */
export const EDOTBADGETYPES = enumeration("DANGER");
export type EDOTBADGETYPES = ValueOf<typeof EDOTBADGETYPES>;
