/** The line that stands for a message where its content isn't shown, as far as that names nobody. */
import type { atHome } from "@/assets/locales/en/atHome";
import type { atStart } from "@/assets/locales/en/atStart";
import { currentUserNumber } from "@/core/account";
import { authoredText, type TextKey, translateText } from "@/core/texts";
import { EGroupTypes, EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { isOn, recordFrom } from "@/wire/json";
import type { TypeWith } from "@/wire/messageTypes";
import type { FriendProfile } from "@/wire/records/friend";

/** The types that the chat list and notices have words for, of a pair or a group. */
type Told<Family> = Extract<TypeWith<"content" | "previewed">, Family>;

/** The words of these depend on more than the type: see `getMediaType`. */
type WordedByContent =
  TypeWith<"call"> | "marketing" | "keyChanged" | "addedByQRCode" | "sentYouQRCode";

/** The chat list is drawn before all other texts are there. */
type ListKey = keyof typeof atHome | keyof typeof atStart;

/** These follow the author's name. */
const AUTHORED_LINES: Record<Exclude<Told<EMsgTypes>, WordedByContent> | "bubble", ListKey> = {
  [EMsgTypes.image]: "SHARED_A_PICTURE",
  [EMsgTypes.multiImages]: "SHARED_A_PICTURE",
  [EMsgTypes.video]: "SHARED_A_VIDEO",
  [EMsgTypes.text]: "SHARED_A_TEXT",
  [EMsgSendTypes.bubble]: "SHARED_A_BUBBLE_MESSAGE",
  [EMsgTypes.screenShot]: "SCREENSHOT_TAKEN",
  [EMsgTypes.screenRecording]: "SCREEN_RECORDING",
  [EMsgTypes.shareContact]: "SHARED_A_CONTACT",
  [EMsgTypes.addedByInviteLink]: "ADDED_BY_LINK_TEXT",
  [EMsgTypes.sentYouInvitationLink]: "SENT_YOU_AN_INVITATION_LINK",
  [EMsgTypes.voice]: "SHARED_A_VOICE",
  [EMsgTypes.file]: "SHARED_A_FILE",
  [EMsgTypes.vemmoMediaFile]: "SHARED_A_FILE",
  [EMsgTypes.sticker]: "SENT_A_STICKER",
  [EMsgTypes.groupLink]: "SHARED_A_GROUP_LINK",
};

/** The words of these depend on whom they befell: see `groupLine` and `groupEventKey`. */
type WordedByPeople = "ADD_USER" | "REMOVE_USER" | "INVITE_USER_AS_ADMIN";

const EVENT_LINES: Record<
  Exclude<Told<EGroupTypes>, WordedByPeople> | "CREATE_GROUP",
  { mine: ListKey; theirs: ListKey }
> = {
  [EGroupTypes.CREATE_GROUP]: { mine: "YOU_CREATED_GROUP", theirs: "GROUP_CREATED" },
  [EGroupTypes.REJECT_INVITATION]: {
    mine: "YOU_DECLINED_INVITATION",
    theirs: "REJECTED_THIS_INVITATION",
  },
  [EGroupTypes.REQUEST_TO_JOIN_GROUP]: { mine: "YOU_INVITED", theirs: "REQUEST_TO_JOIN_GROUP" },
  [EGroupTypes.ERASED_GROUP_CONVERSATION]: {
    mine: "YOU_ERASED_MESSAGES",
    theirs: "ERASED_OWN_MESSAGES",
  },
};

/** Undefined for a type that isn't in the table. A friend's app may name any. */
function lineIn<Line>(lines: Readonly<Record<string, Line>>, type: string): Line | undefined {
  return Object.hasOwn(lines, type) ? lines[type] : undefined;
}

/** What follows the author's name, of a type that has such words. */
export const authoredLine = (type: string): TextKey | undefined => lineIn(AUTHORED_LINES, type);

export function byAuthor(text: string, isMine: boolean | undefined, name = ""): string {
  const author = isMine ? translateText("YOU") : name;
  return author ? authoredText(author, text) : text;
}

/** A name under which somebody was saved shows only between contacts. */
export const authorNameOf = (friend: FriendProfile): string =>
  friend.isInMyContacts && friend.imHisFriend ? friend.userName : friend.userAlias;

/** A call's notice says so in the entry of the log that it carries. */
export function isAudioCallIn(content: string): boolean {
  const { isAudioCall, logData } = recordFrom(content);
  return isOn(isAudioCall ?? recordFrom(logData).isAudioCall);
}

/** Older apps store nothing but the English line. */
function missedCallLine(content: string): string {
  const isAudio = content === "Missed Audio Call" || isAudioCallIn(content);
  return translateText(isAudio ? "MISSED_AUDIO_CALL" : "MISSED_VIDEO_CALL");
}

/** For a one-to-one chat with `userName`. A type without a line of its own gives `content`. */
export function getMediaType(
  { type, isMine }: { type: string; isMine?: boolean },
  content: string,
  userName = "",
): string {
  switch (type) {
    case EMsgTypes.marketing:
      return translateText("WELCOME_TO_YARVO");
    case EMsgTypes.keyChanged:
      return translateText("SECURITY_KEY_CHANGED");
    case EMsgTypes.addedByQRCode:
      return translateText("ADDED_YOU_BY_QR", userName);
    case EMsgTypes.sentYouQRCode:
      return translateText("SENT_YOU_QR", userName);
    case EMsgTypes.missedCall:
      return missedCallLine(content);
    case EMsgTypes.reaction:
      return translateText(isMine ? "YOU_REACTED" : "REACTED_ON_MESSAGE");
    default: {
      const key = authoredLine(type);
      return key ? byAuthor(translateText(key), isMine) : content;
    }
  }
}

/** The text of a group event between two people: who acted, and whom it befell. A text for "you" names nobody. */
export function groupEventKey(type: string, sender: string, receiver: string): TextKey | undefined {
  const isMine = sender === currentUserNumber();
  const isAboutMe = receiver === currentUserNumber();
  if (type === EGroupTypes.REMOVE_USER) {
    if (sender === receiver) return isMine ? "YOU_LEFT_GROUP" : "LEFT_THE_GROUP";
    if (isMine) return "YOU_REMOVED";
    return isAboutMe ? "REMOVED_YOU" : "REMOVED_FROM_GROUP";
  }
  if (type !== EGroupTypes.ADD_USER) return lineIn(EVENT_LINES, type)?.[isMine ? "mine" : "theirs"];
  if (sender === receiver) return isMine ? "YOU_JOINED" : "GROUP_JOINED";
  if (isMine) return "YOU_ADDED";
  return isAboutMe ? "ADDED_YOU" : "GROUP_ADDED";
}
