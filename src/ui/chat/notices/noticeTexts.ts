/*
 * Chooses the words of notices about erased messages, screen captures, invitations, changed keys,
 * the disappearing timer and the two locks. The text functions take a message and a Viewer, work
 * out from the message's type, metaData or content who did what, and return a translated string.
 * Those for timer and lock return an empty string when there is nothing to tell, and their callers
 * must then draw nothing.
 */
import { globalState } from "@/core/globalState";
import { lettersOf } from "@/core/helpers/text";
import { type TextKey, translateText } from "@/core/texts";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import type { MessageRecord } from "@/wire/records/message";
import { countdownLabel } from "../bubbles/disappearing/expiry";

/** Who reads a notice, and what they call the other one. */
export interface Viewer {
  me: string;
  name: string;
}

const LONGEST_NAME = 8;

const isInGroup = ({ conversationId }: MessageRecord) => !isOneToOne(conversationId);

function shortened(name: string): string {
  const letters = lettersOf(name);
  // Names of up to eight letters stay whole; "Benedikta" has nine and becomes "Benedikt...".
  return letters.length > LONGEST_NAME ? `${letters.slice(0, LONGEST_NAME).join("")}...` : name;
}

export function deletedText(message: MessageRecord, { me, name }: Viewer): string {
  const { deletedBy } = message.metaData;
  // Comes first, so that the reader's own erasing reads the same in a pair and in a group, whoever
  // wrote the message.
  if (deletedBy === me) return translateText("YOU_DELETED_THIS_MESSAGE");
  // In a pair deletedBy isn't looked at again: with the reader ruled out, a message that isn't the
  // reader's own counts as erased by its author.
  const isByAuthor = isInGroup(message) ? deletedBy === message.user : !message.isMine;
  if (isByAuthor) return translateText("THIS_MESSAGE_WAS_DELETED");
  // Neither the reader nor the author erased it, which in a group leaves an admin.
  if (isInGroup(message)) return translateText("ERASED_BY_ADMIN");
  return translateText("THIS_MESSAGE_WAS_DELETED_BY", name);
}

/** Old notices don't say what was captured, nor do they show a time. */
export function captureHasTime(message: MessageRecord): boolean {
  return isInGroup(message) || Boolean(message.metaData.type);
}

export function captureText(message: MessageRecord, { me, name }: Viewer): string {
  const isRecording = message.type === EMsgTypes.screenRecording;
  // An old screenshot notice in a pair, one without metaData.type, isn't put down to the reader
  // even if user is me. It falls through to the wording that names nobody.
  const isMine = message.user === me && (isRecording || captureHasTime(message));
  if (isMine) {
    return translateText(isRecording ? "YOU_TURNED_ON_SCREEN_RECORDING" : "YOU_TOOK_A_SCREENSHOT");
  }
  if (isRecording) return translateText("TURNED_ON_SCREEN_RECORDING", shortened(name));
  if (isInGroup(message)) return translateText("TOOK_SCREENSHOT", shortened(name));
  const isOfProfile = message.metaData.type === "profile";
  return translateText(isOfProfile ? "SCREENSHOT_TAKEN_OF_PROFILE" : "SCREENSHOT_TAKEN_OF_CHAT");
}

export function inviteText({ type }: MessageRecord, { name }: Viewer): string {
  if (type === EMsgTypes.sentYouQRCode) return translateText("SENT_YOU_QR", name);
  if (type === EMsgTypes.sentYouInvitationLink)
    return translateText("YOU_ADDED_USER_FROM_LINK", name);
  // Types other than the three compared here also end up with the wording for a link.
  const deed = type === EMsgTypes.addedByQRCode ? "ADDED_YOU_BY_QR" : "ADDED_YOU_BY_LINK";
  return translateText(deed, name);
}

export function keyChangedText({ content }: MessageRecord, { name }: Viewer): string {
  return content ? translateText("MESSAGES_UNREADABLE") : translateText("KEY_CHANGED_NOTICE", name);
}

export function timerSecondsOf({ metaData }: MessageRecord): number {
  const { bubbleDuration } = metaData;
  // Number() would throw on an object like { valueOf: 1, toString: 1 } and turn null into 0, which
  // means "switched off". Whatever is neither number nor string therefore becomes NaN.
  const isGiven = typeof bubbleDuration === "number" || typeof bubbleDuration === "string";
  return isGiven ? Number(bubbleDuration) : Number.NaN;
}

/** Empty when there is nothing to show. */
export function timerText(message: MessageRecord, { name }: Viewer): string {
  const seconds = timerSecondsOf(message);
  // Handled before the group check: a group is told that the timer was turned off, but not that it
  // was set.
  if (seconds === 0) {
    if (message.isMine) return translateText("YOU_TURNED_OFF_DISAPPEARING");
    return translateText("BUBBLE_DISAPPEAR_MSG_OFF_TEXT", name);
  }
  // The negation catches NaN too, which seconds <= 0 would let through.
  if (isInGroup(message) || !(seconds > 0)) return "";
  const option = globalState.bubbleTimerOptions.find(({ value }) => value === seconds);
  // A listed duration takes its option's text, so 60 reads "1 minute"; an unlisted 45 is formatted
  // as "45s".
  const duration = option?.text ?? countdownLabel(seconds);
  if (message.isMine) return translateText("YOU_SET_DISAPPEARING", duration);
  return translateText("BUBBLE_DISAPPEAR_MSG_TEXT", name, duration);
}

type Switched = Record<"on" | "off", TextKey>;

const LOCK_TEXTS: Record<"offline" | "screenshot", Record<"mine" | "theirs", Switched>> = {
  offline: {
    mine: { on: "YOU_ENABLED_OFFLINE_LOCK", off: "YOU_DISABLED_OFFLINE_LOCK" },
    theirs: { on: "ENABLED_OFFLINE_LOCK", off: "DISABLED_OFFLINE_LOCK" },
  },
  screenshot: {
    mine: { on: "YOU_ENABLED_CHAT_LOCK_SS", off: "YOU_DISABLED_CHAT_LOCK_SS" },
    theirs: { on: "ENABLED_CHAT_LOCK_SS", off: "DISABLED_CHAT_LOCK_SS" },
  },
};

/** Empty when there is nothing to show. */
export function lockText(message: MessageRecord, { me, name }: Viewer): string {
  const content = recordFrom(message.content);
  if (Object.keys(content).length === 0) return "";
  // The offline lock names its author within the content. For the screenshot lock the author is
  // the message's user, and only that user's entry in enableChatLockObj gives the state.
  const [texts, author, state] =
    message.type === EMsgTypes.offlineLock
      ? [LOCK_TEXTS.offline, content.user, content.isLocked]
      : [LOCK_TEXTS.screenshot, message.user, recordFrom(content.enableChatLockObj)[message.user]];
  // Only the boolean true counts as on; a missing state or the string "true" reads as off.
  return translateText(
    texts[author === me ? "mine" : "theirs"][state === true ? "on" : "off"],
    name,
  );
}
