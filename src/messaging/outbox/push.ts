/** The push that announces a message, and the token by which it names the chat. */
import { requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { uuidv4 } from "@/core/helpers/random";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes, EPushSecret, EPushTypes } from "@/wire/enums";
import { pushTypeInPair } from "@/wire/push";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import type { PushObject } from "@/wire/socket/chatConfig";
import { creator } from "../friends/lookup";

const APP_TITLE = "Yarvo";
const WARNING_SIGN = "\u26A0\uFE0F";

/**
 * A screenshot gets a type of its own if a profile is active in `globalState`. Without one it goes
 * through `pushTypeInPair` like the other types. `pushWords` makes the same split for its text, so
 * the two conditions have to stay alike.
 */
export function getChatPushType(type: string): EPushTypes {
  if (type === EMsgTypes.screenShot && globalState.activeProfile) {
    return EPushTypes.ChatProfileScreenShot;
  }
  return pushTypeInPair(type);
}

/**
 * The warnings and the reaction carry the app's title and name the sender in the text, while the
 * other two name him in the title. A text from Ada, for instance, falls to the default and gets
 * the title "Ada".
 */
function pushWords(type: string): Pick<PushObject, "title" | "message"> {
  const myName = creator().userName ?? "";
  const warning = (key: TextKey) => ({
    title: APP_TITLE,
    message: `${WARNING_SIGN} ${translateText(key, myName)}`,
  });
  switch (type) {
    case EMsgTypes.screenShot:
      return warning(globalState.activeProfile ? "PROFILE_SCREENSHOT" : "TOOK_SCREENSHOT");
    case EMsgTypes.screenRecording:
      return warning("RECORDING_CHAT_SCREEN");
    case EMsgTypes.addedByInviteLink:
      return { title: myName, message: translateText("ADDED_BY_LINK_TEXT") };
    case EMsgTypes.reaction:
      return { title: APP_TITLE, message: translateText("REACTED_ON_YOUR_MESSAGE", myName) };
    default:
      return { title: myName, message: translateText("NEW_MESSAGE_RECEIVED") };
  }
}

/** The server reads it, so it never holds any of the content. */
export function getPushObject(
  { type, created }: Pick<MessageRecord, "type" | "created">,
  friend: FriendProfile,
  chatId: string,
): PushObject {
  // `created` serves as the message's id: "1700" in chat "c" becomes
  // {"chatId":"c","messageId":"1700"}. The words depend on the type alone.
  return {
    userNumber: friend.userNumber,
    badge: "",
    deviceToken: "",
    pushData: JSON.stringify({ chatId, messageId: created }),
    ...pushWords(type),
  };
}

/**
 * The random part differs with each call, so a token has to be stored if the chat is to keep it.
 */
export function newPushToken(chatId: string): string {
  return `${isOneToOne(chatId) ? EPushSecret.CHAT : EPushSecret.GROUP}_${uuidv4()}`;
}

export interface ConversationToken {
  pushToken: string;
  /** The push token was made just now, and the receiver is to store it. */
  syncToken: boolean;
}

export async function validateConversationToken(
  chatId: string,
  account = requireCurrentUser(),
): Promise<ConversationToken> {
  const stored = await dbService.getConvoPushIdByConvoId(chatId);
  if (stored) return { pushToken: stored, syncToken: false };
  const pushToken = newPushToken(chatId);
  // Not awaited: the caller has the token before the write is done.
  inBackground("Storing a push id", dbService.addConvoPushIdByConvoId(chatId, pushToken, account));
  return { pushToken, syncToken: true };
}
