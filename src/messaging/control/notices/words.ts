/*
 * Ties each kind of notification to the key of its text, and translates the whole table in one go.
 * The table holds keys, and pushWords looks them up at each call, so the words follow the language
 * that translateText uses at that moment.
 */
import { type TextKey, translateText } from "@/core/texts";
import type { EPushTypes } from "@/wire/enums";

/**
 * Since the table is a Record over this union, a name added here without an entry there fails to
 * compile.
 */
type PushName = EPushTypes | "missedAudioCall" | "missedVideoCall" | "DEVICE_CHANGED";

/** What a notification says, whether the app is closed or only nobody looks at it. */
export const PUSH_WORDS: Record<PushName, TextKey> = {
  Message: "NEW_MESSAGE_RECEIVED",
  vemmoMediaFile: "NEW_MESSAGE_RECEIVED",
  GroupMessage: "NEW_MESSAGE_RECEIVED",
  GroupMention: "PUSH_MENTION",
  Reaction: "PUSH_REACTION",
  GroupReaction: "PUSH_REACTION",
  QrCode: "PUSH_ADDED",
  InvitationLink: "ADDED_BY_LINK_TEXT",
  ChatScreenShot: "PUSH_SCREENSHOT",
  ChatProfileScreenShot: "PUSH_SCREENSHOT",
  GroupScreenShot: "PUSH_SCREENSHOT",
  ChatScreenRecording: "PUSH_RECORDING",
  GroupScreenRecording: "PUSH_RECORDING",
  GroupCreated: "PUSH_GROUP_INVITATION",
  GroupRequestAccepted: "PUSH_GROUP_JOINED",
  inviteUserAsAdmin: "PUSH_ADMIN_INVITATION",
  AudioCall: "INCOMING_AUDIO_CALL",
  VideoCall: "INCOMING_VIDEO_CALL",
  missedAudioCall: "MISSED_AUDIO_CALL",
  missedVideoCall: "MISSED_VIDEO_CALL",
  DEVICE_CHANGED: "DEVICE_CHANGE_LOGOUT_ALERT",
};

/** In the person's language. */
export const pushWords = () =>
  Object.fromEntries(Object.entries(PUSH_WORDS).map(([name, key]) => [name, translateText(key)]));
