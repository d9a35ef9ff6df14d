import { KEPT_FILE_DAYS } from "@/wire/files";
import { OFFICIAL_NUMBERS } from "@/wire/numbers";
import { DELETED_CHAT_PREFIX } from "../channels";
import { createLinkPattern } from "../helpers/linkPattern";

/** The server keeps a text until it is delivered. */
const UNDELIVERED_TEXT_HOURS = Number.POSITIVE_INFINITY;
const UNDELIVERED_MEDIA_HOURS = KEPT_FILE_DAYS * 24;

const specialNumbers: string[] = [OFFICIAL_NUMBERS.marketing];
/** People who see call diagnostics. */
const specificNumbersAccess: string[] = [];

export const limits = {
  /** Messages in one page of a chat. */
  renderMsgsNumber: 100,
  /** Messages that may be sent into a chat which the other side still holds as a request. */
  sendMsgLimit: 2,
  /** How often an e-mail code may be sent again. */
  resendCount: 1,
  longPressDelayValue: 450,
  marginBottomMessages: 2,
  stickerSize: { height: 140, width: 140 },
  stickersPageSize: 60,
  imagesSelectionLimitFromGallery: 10,
  comprassImageHeight: 1920,
  comprassImageWidth: 1920,
  compressQuality: 0.8,
  loginIDMinimumLength: 7,
  minimumUserNameLetters: 2,
  passwordInputLenght: 64,
  /** Minutes. */
  singleActiveCallDuration: 180,
  shakeHeadEmojiVibrationCooldownTime: 10_000,
  dbBackupTimeInMinutes: 360,

  TextsExpiryTime: UNDELIVERED_TEXT_HOURS,
  imageExpiryTime: UNDELIVERED_MEDIA_HOURS,
  videoExpiryTime: UNDELIVERED_MEDIA_HOURS,
  VoiceExpiryTime: UNDELIVERED_MEDIA_HOURS,
  DocumentsExpiryTime: UNDELIVERED_MEDIA_HOURS,

  deletedChatPrefix: DELETED_CHAT_PREFIX,
  forceFecthString: "newUpdateFetchDetailsV4",
  buketKeyPrefixes: { sharedImages: "sharedImages/", profileImages: "profileImages/" },
  groupInviteLinkPrefix: "/group/",
  businessLinkKey: "/business/",
  channelLinkKey: "/channel/",
  /** Both are empty unless the build names them. No screen leads there. */
  adminAppDeepLink: String(import.meta.env.VITE_YARVO_ADMIN_LINK ?? ""),
  userAgentServer: String(import.meta.env.VITE_YARVO_URL_AGENT ?? ""),
  /** The marketing accounts, until the server has sent its list. */
  specialNumbers,
  specificNumbersAccess,

  // Both patterns are global: use `matchAll`, or reset `lastIndex` before `test` and `exec`.
  /** Matches nothing until `services/texts/emoji.ts` is there: it is long, and no start needs it. */
  emojiRegex: /(?!)/g,
  linkRegex: createLinkPattern(),
};
