/** What each type of message is. A new type doesn't compile until it has its row here. */
import { EGroupTypes, EMsgTypes } from "./enums";

export type MessageType = EMsgTypes | EGroupTypes;

/** A type belongs to one family at most. */
type Family =
  /** What a person writes or picks. It opens a chat, and can be sent again. */
  | "content"
  /** Listed on the author's other devices too. */
  | "call"
  /** Somebody took a screenshot or a recording of the chat. */
  | "capture"
  /** How two people met. */
  | "invitation"
  /** A setting of the chat was changed. Listed on the author's other devices, never a chat's preview. */
  | "setting"
  /** Changes another message. The author's other devices repeat it. */
  | "amendment"
  /** Carries what a member of a group wrote. */
  | "groupEnvelope";

type Form =
  /** Its files are uploaded before it leaves. */
  | "uploaded"
  /** It names files in the media folder, which go when it goes. */
  | "ownsFiles"
  | "oneFile"
  /** Its content is a path and a caption. */
  | "captioned"
  | "inGallery"
  /** It points to a person or a group. Between two people it stays, whatever the chat's timer. */
  | "card";

type Travel =
  /** The server passes it from one person to another. It takes no other type for that. */
  | "relayed"
  /** Pairs and groups take it in alike, as they do all content. In a group it is sealed, unless it is "unencrypted". */
  | "alike"
  /** It says only what the server knows anyway, so the outbox doesn't seal it. */
  | "unencrypted"
  | "unpushed"
  /** Each side keeps a row of its own making, or none, and shows no sent mark. */
  | "unmarked";

type InChat =
  /** The chat draws it. */
  | "shown"
  /** Something that happened, and nobody's bubble. */
  | "event"
  /** A phone counts it as somebody having written. */
  | "written"
  /** A group's next message is stored as the first of its author's run. */
  | "endsRun"
  | "reportable"
  /** It goes when a chat's notices are cleared. */
  | "clutter"
  | "clutterOnceErased";

type InList =
  | "countsAsUnread"
  /** It becomes the chat's preview when the messages after it have gone. */
  | "previewed"
  /** It doesn't move its chat to the top. */
  | "still";

export type Trait = Family | Form | Travel | InChat | InList;

/** `false` marks where a type departs from its family on purpose. */
type Row = Partial<Record<Trait, boolean>>;

const NOTHING = {} as const;
const CONTROL = { relayed: true } as const;
const PAIRS_AMENDMENT = { ...CONTROL, amendment: true, unpushed: true } as const;
const AMENDMENT = { ...PAIRS_AMENDMENT, alike: true } as const;
const LISTED = { shown: true, countsAsUnread: true, previewed: true } as const;

const CONTENT = { ...LISTED, content: true, relayed: true } as const;
const WRITING = { ...CONTENT, written: true, reportable: true, clutterOnceErased: true } as const;
const FILE = { ...WRITING, uploaded: true, ownsFiles: true, oneFile: true } as const;
const VISUAL = { ...FILE, captioned: true, inGallery: true } as const;
/** An album and a companion file can't be reported, and don't count as an answer. */
const BARE_UPLOAD = {
  ...CONTENT,
  uploaded: true,
  ownsFiles: true,
  written: false,
  reportable: false,
} as const;

const EVENT = { shown: true, event: true } as const;
const NOTICE = { ...EVENT, ...LISTED, relayed: true, endsRun: true } as const;
/** The server itself tells phones of a call that they have missed. */
const CALL = { ...NOTICE, call: true, unmarked: true, unpushed: true } as const;
const CAPTURE = { ...NOTICE, capture: true, clutter: true } as const;
const INVITATION = { ...NOTICE, invitation: true, unmarked: true, clutter: true } as const;
const SETTING = {
  ...EVENT,
  ...CONTROL,
  setting: true,
  clutter: true,
  still: true,
} as const;
const LOCK = { ...SETTING, unencrypted: true } as const;

const TABLE = {
  [EMsgTypes.text]: WRITING,
  [EMsgTypes.image]: VISUAL,
  [EMsgTypes.video]: VISUAL,
  [EMsgTypes.voice]: FILE,
  [EMsgTypes.file]: FILE,
  [EMsgTypes.multiImages]: { ...BARE_UPLOAD, inGallery: true },
  [EMsgTypes.vemmoMediaFile]: BARE_UPLOAD,
  [EMsgTypes.sticker]: { ...WRITING, previewed: false },
  [EMsgTypes.shareContact]: { ...WRITING, card: true, clutterOnceErased: false },
  [EMsgTypes.groupLink]: { ...WRITING, card: true, reportable: false },
  [EMsgTypes.marketing]: LISTED,

  [EMsgTypes.acceptedCall]: CALL,
  [EMsgTypes.missedCall]: CALL,
  [EMsgTypes.screenShot]: CAPTURE,
  [EMsgTypes.screenRecording]: CAPTURE,
  [EMsgTypes.addedByInviteLink]: INVITATION,
  [EMsgTypes.sentYouInvitationLink]: { ...INVITATION, endsRun: false },
  [EMsgTypes.addedByQRCode]: INVITATION,
  [EMsgTypes.sentYouQRCode]: INVITATION,
  [EMsgTypes.bubbleMessageSetting]: SETTING,
  [EMsgTypes.offlineLock]: { ...LOCK, unpushed: true },
  [EMsgTypes.chatLockOnSSMsg]: LOCK,
  [EMsgTypes.screenShotProtection]: LOCK,
  [EMsgTypes.keyChanged]: {
    ...CONTROL,
    shown: true,
    previewed: true,
    unmarked: true,
    unpushed: true,
  },

  [EMsgTypes.reaction]: { ...AMENDMENT, unencrypted: true, unpushed: false },
  [EMsgTypes.editMessage]: AMENDMENT,
  [EMsgTypes.deleteMessages]: { ...PAIRS_AMENDMENT, clutter: true },
  [EMsgTypes.deleteMessageForMe]: PAIRS_AMENDMENT,

  [EMsgTypes.delivery]: CONTROL,
  [EMsgTypes.messageNotDelivered]: CONTROL,
  [EMsgTypes.bubbleMessageSeen]: PAIRS_AMENDMENT,
  [EMsgTypes.viewOnceOpened]: PAIRS_AMENDMENT,
  [EMsgTypes.vemmoMeta]: { ...CONTROL, alike: true },
  [EMsgTypes.ssUnblockRequest]: { ...CONTROL, unencrypted: true },
  [EMsgTypes.userPrivacy]: CONTROL,
  [EMsgTypes.friendAction]: CONTROL,
  [EMsgTypes.conversationDeleted]: CONTROL,

  // The server's own word, or said to it through an event of their own.
  [EMsgTypes.adminAction]: { endsRun: true },
  [EMsgTypes.mediaTimeExceeded]: NOTHING,
  [EMsgTypes.messageSeen]: NOTHING,
  [EMsgTypes.reversePinTriggered]: NOTHING,
  [EMsgTypes.userAction]: NOTHING,
  [EMsgTypes.waitingForDelivery]: NOTHING,

  [EGroupTypes.CREATE_MESSAGE]: { groupEnvelope: true },
  [EGroupTypes.RESEND_MESSAGE]: { groupEnvelope: true },
  [EGroupTypes.SEND_TO_SPECIFIC_USERS]: { groupEnvelope: true },

  [EGroupTypes.CREATE_GROUP]: { ...EVENT, countsAsUnread: true },
  [EGroupTypes.ADD_USER]: { ...EVENT, ...LISTED, endsRun: true },
  [EGroupTypes.REMOVE_USER]: { ...EVENT, previewed: true, still: true },
  // These draw no line.
  [EGroupTypes.ADD_USER_AS_ADMIN]: { event: true },
  [EGroupTypes.REMOVE_USER_AS_ADMIN]: { event: true },
  [EGroupTypes.REJECT_INVITATION]: { ...EVENT, previewed: true },
  [EGroupTypes.ERASED_GROUP_CONVERSATION]: { ...EVENT, previewed: true },
  [EGroupTypes.REQUEST_ADD_USER]: { countsAsUnread: true },
  [EGroupTypes.INVITE_USER_AS_ADMIN]: { countsAsUnread: true, previewed: true },
  [EGroupTypes.REQUEST_TO_JOIN_GROUP]: { countsAsUnread: true, previewed: true, endsRun: true },
  [EGroupTypes.LEAVE_GROUP]: { endsRun: true },
  [EGroupTypes.REJECT_GROUP]: { endsRun: true },

  [EGroupTypes.ACCEPT_ADMIN_INVITE]: NOTHING,
  [EGroupTypes.ADD_USERV2]: NOTHING,
  [EGroupTypes.CANCEL_PENDING_INVITE]: NOTHING,
  [EGroupTypes.CONFIG_CHANGE]: NOTHING,
  [EGroupTypes.CREATE_GROUPV4]: NOTHING,
  [EGroupTypes.DELETE_GROUP]: NOTHING,
  [EGroupTypes.DELIVERY]: NOTHING,
  [EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE]: NOTHING,
  [EGroupTypes.GROUP_DELETE_FOR_ME]: NOTHING,
  [EGroupTypes.GROUP_DELETE_PARTICIPANT_MESSAGES]: NOTHING,
  [EGroupTypes.GROUP_DESCRIPTION]: NOTHING,
  [EGroupTypes.GROUP_IMAGE]: NOTHING,
  [EGroupTypes.GROUP_NAME]: NOTHING,
  [EGroupTypes.GROUP_PARTICIPANT]: NOTHING,
  [EGroupTypes.KEY_CHANGED]: NOTHING,
  [EGroupTypes.ON_ACCEPT_INVITE]: NOTHING,
  [EGroupTypes.REJECT_ADMIN_INVITE]: NOTHING,
  [EGroupTypes.REMOVE_ADMIN]: NOTHING,
  [EGroupTypes.REMOVE_JOIN_REQUEST]: NOTHING,
  [EGroupTypes.REQUEST_ADD_USER_V4]: NOTHING,
  [EGroupTypes.SCREEN_SHOT]: NOTHING,
  [EGroupTypes.WHO_CAN_POST]: NOTHING,
} as const satisfies Record<MessageType, Row>;

/** The types that have any of these traits: the keys of a table that must miss none of them. */
export type TypeWith<Wanted extends Trait> = Wanted extends Trait
  ? {
      [Type in MessageType]: (typeof TABLE)[Type] extends Record<Wanted, true> ? Type : never;
    }[MessageType]
  : never;

const ROWS: ReadonlyMap<string, Row> = new Map(Object.entries(TABLE));

/** Whether the type has any of the traits. A type that nobody knows has none. */
export function hasTrait<Wanted extends Trait>(
  type: string,
  ...traits: [Wanted, ...Wanted[]]
): type is TypeWith<Wanted> {
  const row = ROWS.get(type);
  return traits.some((trait) => row?.[trait]);
}

/** The types that have any of the traits, in the table's order. */
export function typesWith<Wanted extends Trait>(
  ...traits: [Wanted, ...Wanted[]]
): TypeWith<Wanted>[] {
  return [...ROWS.keys()].filter((type) => hasTrait(type, ...traits));
}

/** What pairs and groups alike change of a message. */
export type Amended = Extract<TypeWith<"amendment">, TypeWith<"alike">>;

/** The server can't read it, and no row is kept from which it could be sealed anew. */
export type SealedChange = Exclude<Amended, TypeWith<"unencrypted">>;

export const isSealedChange = (type: string): type is SealedChange =>
  hasTrait(type, "amendment") && hasTrait(type, "alike") && !hasTrait(type, "unencrypted");

/** The server sends it to the author's other devices too, and they take it in. */
export const isCopiedToOwnDevices = (type: string) =>
  hasTrait(type, "content", "amendment", "call", "setting");
