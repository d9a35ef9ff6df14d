/** The one line that stands for a message where its content isn't shown. */
import { currentUserNumber } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { authoredText, type TextKey, translateText } from "@/core/texts";
import { EGroupTypes, EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import { isOn, recordFrom } from "@/wire/json";
import type { TypeWith } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { checkIfFriends } from "../friends/lookup";

/** The types that the chat list and notices have words for, of a pair or a group. */
type Told<Family> = Extract<TypeWith<"content" | "previewed">, Family>;

/** The words of these depend on more than the type: see `getMediaType`. */
type WordedByContent =
  TypeWith<"call"> | "marketing" | "keyChanged" | "addedByQRCode" | "sentYouQRCode";

/** These follow the author's name. */
const AUTHORED_LINES: Record<Exclude<Told<EMsgTypes>, WordedByContent> | "bubble", TextKey> = {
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

/** In a group these name their author the way its events do. */
const NAMED_LIKE_EVENTS = new Set<string>([EMsgTypes.vemmoMediaFile, EMsgTypes.sticker]);

/** The words of these depend on whom they befell: see `groupLine` and `groupEventKey`. */
type WordedByPeople = "ADD_USER" | "REMOVE_USER" | "INVITE_USER_AS_ADMIN";

const EVENT_LINES: Record<
  Exclude<Told<EGroupTypes>, WordedByPeople> | "CREATE_GROUP",
  { mine: TextKey; theirs: TextKey }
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

function byAuthor(text: string, isMine: boolean | undefined, name = ""): string {
  const author = isMine ? translateText("YOU") : name;
  return author ? authoredText(author, text) : text;
}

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
      const key = lineIn(AUTHORED_LINES, type);
      return key ? byAuthor(translateText(key), isMine) : content;
    }
  }
}

async function authorName(userNumber: string): Promise<string> {
  const { user } = await checkIfFriends(userNumber);
  const isMutual = user.isInMyContacts && user.imHisFriend;
  return isMutual || userNumber === currentUserNumber() ? user.userName : user.userAlias;
}

async function memberName(userNumber: string): Promise<string> {
  if (userNumber === currentUserNumber()) return translateText("YOU");
  const { isFriend, user } = await checkIfFriends(userNumber);
  return isFriend ? user.userName : user.userAlias;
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

async function groupLine(message: MessageRecord, words: string): Promise<string | null> {
  const { type, isMine, metaData, user } = message;
  if (type === EMsgTypes.reaction) {
    const text = getMediaType(message, "");
    return isMine ? text : byAuthor(text, false, user && (await authorName(user)));
  }
  const line = lineIn(AUTHORED_LINES, type);
  if (line) {
    const naming = NAMED_LIKE_EVENTS.has(type) ? memberName : authorName;
    // What else the record says of its author was written by him, and may name somebody else.
    return byAuthor(words || translateText(line), isMine, user && (await naming(user)));
  }

  const sender = userNumberFrom(metaData.sender);
  const receiver = userNumberFrom(metaData.receiver);
  if (!sender) return null;
  if (type === EMsgTypes.keyChanged) return translateText("SECURITY_KEY_CHANGED");
  if (type === EGroupTypes.INVITE_USER_AS_ADMIN) {
    return translateText("INVITED_ADMIN_MESSAGE", await authorName(sender));
  }
  if (!receiver) return null;

  const senderName = await memberName(sender);
  const key = groupEventKey(type, sender, receiver);
  return key ? translateText(key, senderName, await memberName(receiver)) : message.content;
}

/** Null for a stranger whom the server can't name now. */
function unlessNameless(line: Promise<string | null>): Promise<string | null> {
  return tolerate("Naming the people of a preview", line, null);
}

/** For the row of a group in which nothing has happened yet. */
export async function foundingLine(creator: string): Promise<string> {
  if (creator === currentUserNumber()) return translateText("YOU_CREATED_GROUP");
  const name = creator && (await unlessNameless(memberName(creator)));
  return name ? translateText("GROUP_CREATED", name) : "";
}

/**
 * For a group's row in the list. Null when there is nothing to say: the row keeps its text.
 * `words` stand in it instead of "Sent a message".
 */
export async function generateMessage(message: MessageRecord, words = ""): Promise<string | null> {
  return unlessNameless(groupLine(message, words));
}
