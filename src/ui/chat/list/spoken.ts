/** What is read out of a message as it arrives in an open chat. */

import { notesText, translateText } from "@/core/texts";
import { isKeyOf } from "@/core/theme/isKeyOf";
import { authoredLine, byAuthor } from "@/messaging/chats/lines";
import { wordsWithNames } from "@/services/texts/mentions";
import { type EGroupTypes, EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait, type TypeWith } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { waitsToBeSeen } from "../bubbles/disappearing/expiry";
import { captionOf } from "../bubbles/pictures/Caption";
import { isErased, isUnreadable } from "../message/states";
import { callLineOf, missedCallLineOf } from "../notices/callTexts";
import {
  captureText,
  deletedText,
  inviteText,
  keyChangedText,
  lockText,
  timerText,
  type Viewer,
} from "../notices/noticeTexts";

type Line = (message: MessageRecord, viewer: Viewer) => string;

/** The words of each notice. Those of a group's events need more people: see `useEventText`. */
const NOTICES: Record<Exclude<TypeWith<"shown">, TypeWith<"content"> | EGroupTypes>, Line> = {
  [EMsgTypes.missedCall]: ({ content }) => missedCallLineOf(content).text,
  [EMsgTypes.acceptedCall]: ({ content }, { me }) => callLineOf(content, me)?.text ?? "",
  [EMsgTypes.screenShot]: captureText,
  [EMsgTypes.screenRecording]: captureText,
  [EMsgTypes.addedByQRCode]: inviteText,
  [EMsgTypes.sentYouQRCode]: inviteText,
  [EMsgTypes.addedByInviteLink]: inviteText,
  [EMsgTypes.sentYouInvitationLink]: inviteText,
  [EMsgTypes.bubbleMessageSetting]: timerText,
  [EMsgTypes.offlineLock]: lockText,
  [EMsgTypes.chatLockOnSSMsg]: lockText,
  [EMsgTypes.screenShotProtection]: lockText,
  [EMsgTypes.keyChanged]: keyChangedText,
  [EMsgTypes.marketing]: () => translateText("WELCOME_TO_YARVO"),
};

const caption = (message: MessageRecord) => captionOf(message, true);

/** What somebody wrote in it. Null where the name of its type says enough. */
const WORDS: Record<TypeWith<"content">, ((message: MessageRecord) => string) | null> = {
  [EMsgTypes.text]: wordsWithNames,
  [EMsgTypes.image]: caption,
  [EMsgTypes.video]: caption,
  [EMsgTypes.multiImages]: null,
  [EMsgTypes.voice]: null,
  [EMsgTypes.file]: null,
  [EMsgTypes.vemmoMediaFile]: null,
  [EMsgTypes.sticker]: null,
  [EMsgTypes.shareContact]: null,
  [EMsgTypes.groupLink]: null,
};

function contentLine(message: MessageRecord, type: TypeWith<"content">): string {
  // What is read out could be heard without starting the clock.
  const isHidden = waitsToBeSeen(message);
  const words = isHidden || isUnreadable(message) ? "" : WORDS[type]?.(message);
  if (type === EMsgTypes.text && words) return words;
  const line = authoredLine(isHidden ? EMsgSendTypes.bubble : type);
  return notesText(line && translateText(line), words);
}

/** Empty when there is nothing to say. Of what shows only once, or hasn't been seen yet, it gives nothing away. */
export function spokenLine(message: MessageRecord, viewer: Viewer): string {
  if (isErased(message)) return deletedText(message, viewer);
  const { type } = message;
  if (hasTrait(type, "content")) return byAuthor(contentLine(message, type), false, viewer.name);
  return isKeyOf(NOTICES, type) ? NOTICES[type](message, viewer) : "";
}
