/*
 * Names what passes over the socket and in pushes. `EScoketEvents` holds the events themselves;
 * two of them, `chatConfig` and `convoConfig`, carry a further kind, listed in
 * `ESocketChatConfigEvents` and `EConvoType`. The same word can occur at both levels, as
 * `DELETE_FOR_ME` does, so a kind means something only together with its event. The types vanish
 * at run time: a value from outside has to be checked against the constant, for instance with
 * `isMemberOf`.
 */
import { enumeration, type ValueOf } from "../enumeration";

/**
 * Upper and lower case are mixed here and count, since each name is the very string that is
 * compared.
 */
export const EScoketEvents = enumeration(
  "INIT",
  "INVALID_TOKEN",
  "GET_TOKEN",
  "UI_LAYOUTS",
  "UI_LAYOUT_EVENT",
  "DEVICE_CHANGED",
  "DEVICE_CHANGED_EVENT",
  "LOGOUTUSER",
  "chatConfig",
  "convoConfig",
  "GET_USER_ALL_MESSAGES",
  "USER_SPAM_CONVERSATIONS",
  "DELIVERY_ACKNOWLEDGEMENT",
  "UPDATE_SENT_STATUS",
  "DELETE_MULTIPLE_MESSAGES",
  "DELETE_USER_PRIVACY",
  "DELETE_FOR_ME",
  "CHAT_RECREATE_CONFIG",
  "checkConversationExists",
  "JOINFRIENDSROOM",
  "UPDATE_FRIENDS",
  "reSyncFriends",
  "FRIEND_ACTION_CHANGED",
  "USER_ACTION_CHANGED",
  "UPDATE_USER_REAL_TIMEINFO",
  "UPDATE_USER_PRIVACY",
  "UPDATE_USER_SETTING",
  "SYNC_USER_SETTINGS",
  "REVERSE_PIN_TRIGGERED",
  "GET_REMEMBERED_MESSGES_COUNT",
  "CHECK_SESSION_TOKEN_EXPIRY",
  "GET_PENDING_CALL",
  "REQUEST",
  "CALL",
  "ONCONFIGCHANGE",
  "UPDATE_ACTIVE_CALL",
  "UPDATE_CALL_STATUS",
  "DELETE_CURRENT_CALL_RECORD",
  "DELETE_CALLS",
  "REQUEST_TO_ADD_NEW_USER_IN_CALL",
  "GROUP_MESSAGES_REMOVE_MESSAGES_BY_ID",
  "REMOVE_USER_FROM_PENDING_DOWNLOADS",
  "publicGroupJoinRequest",
);
export type EScoketEvents = ValueOf<typeof EScoketEvents>;

/** The kinds of a `chatConfig` envelope. */
export const ESocketChatConfigEvents = {
  ...enumeration(
    "SPAM_MESSAGE",
    "RESEND_MESSAGE",
    "ALLOW_COMMUNICATION",
    "RECEIVED_ACK",
    "UNMOUNT_CHAT",
    "MESSAGE_NOT_DELIVERED",
    "DELETE_MESSAGE_ARRAY",
    "FETCH_MESSAGES",
    "ADMIN_ACTION",
    "REVERSE_PIN_TRIGGERED",
    "LEFT_UNTIL_ANSWER",
  ),
  CREATE: "create",
} as const;
/**
 * Includes "create" in lower case, whereas `EConvoType.CREATE` is "CREATE", so neither can stand
 * in for the other.
 */
export type ESocketChatConfigEvents = ValueOf<typeof ESocketChatConfigEvents>;

/** The kinds of a `convoConfig` event. */
export const EConvoType = {
  ...enumeration(
    "CREATE",
    "FETCH_ALL_CHATS",
    "UPDATE_BUBBLE_TIMER",
    "UPDATE_CHAT_LOCK",
    "OFFLINELOCK",
    "OFFLINEUNLOCK",
    "DELETEFOREVEYONE",
    "DELETE_FOR_ME",
    "DEVICE_CHANGED",
    "REVERSE_PIN_TRGIGGERED",
  ),
  MUTE: "mute",
  UNMUTE: "unmute",
} as const;
/**
 * Takes in the values "mute" and "unmute", not their keys in capitals.
 */
export type EConvoType = ValueOf<typeof EConvoType>;

export const EConvoSubType = enumeration("ADD_FRIEND_VIA_LINK");
export type EConvoSubType = ValueOf<typeof EConvoSubType>;

/** What a push token stands for; the token is this, "_" and a UUID. */
export const EPushSecret = enumeration("CHAT", "GROUP", "CALL");
/**
 * None of these words contains "_", nor does a UUID, so the first "_" in a token such as "CALL_"
 * and its UUID parts the two.
 */
export type EPushSecret = ValueOf<typeof EPushSecret>;

export const EPushTypes = enumeration(
  "Message",
  "Reaction",
  "QrCode",
  "InvitationLink",
  "ChatScreenShot",
  "ChatProfileScreenShot",
  "ChatScreenRecording",
  "vemmoMediaFile",
  "GroupMessage",
  "AudioCall",
  "VideoCall",
  "GroupReaction",
  "GroupMention",
  "GroupCreated",
  "GroupScreenShot",
  "GroupScreenRecording",
  "GroupRequestAccepted",
  "inviteUserAsAdmin",
);
/**
 * "vemmoMediaFile" is also a value of `EMsgTypes`; most other names differ from those of message
 * types, so one can't be used for the other without a mapping.
 */
export type EPushTypes = ValueOf<typeof EPushTypes>;

/** Places in the app that the server may fill. */
export const LAYOUT_SLOTS = ["conversation_list", "chat_header", "group_header"] as const;
