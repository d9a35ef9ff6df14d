/** The one line that stands for a message where its content isn't shown, with the people that it names. */
import { currentUserNumber } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { userNumberFrom } from "@/wire/fields";
import type { MessageRecord } from "@/wire/records/message";
import { checkIfFriends } from "../friends/lookup";
import { authoredLine, authorNameOf, byAuthor, getMediaType, groupEventKey } from "./lines";

/** In a group these name their author the way its events do. */
const NAMED_LIKE_EVENTS = new Set<string>([EMsgTypes.vemmoMediaFile, EMsgTypes.sticker]);

async function authorName(userNumber: string): Promise<string> {
  const { user } = await checkIfFriends(userNumber);
  return userNumber === currentUserNumber() ? user.userName : authorNameOf(user);
}

async function memberName(userNumber: string): Promise<string> {
  if (userNumber === currentUserNumber()) return translateText("YOU");
  const { isFriend, user } = await checkIfFriends(userNumber);
  return isFriend ? user.userName : user.userAlias;
}

async function groupLine(message: MessageRecord, words: string): Promise<string | null> {
  const { type, isMine, metaData, user } = message;
  if (type === EMsgTypes.reaction) {
    const text = getMediaType(message, "");
    return isMine ? text : byAuthor(text, false, user && (await authorName(user)));
  }
  const line = authoredLine(type);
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
