import { translateText } from "@/core/texts";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { pushTypeInGroup } from "@/wire/push";
import type { ConversationRecord } from "@/wire/records/conversation";

const WARNING_SIGN = "\u26A0\uFE0F";

interface Pushed {
  type: string;
  created: string;
  user?: string | undefined;
  /** Whom the message names. */
  mentions?: readonly string[];
  /** Of a reaction: the author of the message. Nobody else is notified. */
  reactedTo?: string | undefined;
}

function wordsFor(type: string): string {
  switch (type) {
    case EGroupTypes.REQUEST_ADD_USER_V4:
      return translateText("NEW_GROUP_CREATED");
    case EMsgTypes.reaction:
      return translateText("REACTED_ON_MESSAGE");
    case EMsgTypes.screenShot:
      return `${WARNING_SIGN} ${translateText("SCREENSHOT_TAKEN_OF_CHAT")}`;
    default:
      return translateText("NEW_MESSAGE_RECEIVED");
  }
}

/** What the server makes a notification of. It reads this, so it holds none of the content. */
export function pushFields(
  { chatId, groupName, pushId }: Pick<ConversationRecord, "chatId" | "groupName" | "pushId">,
  { type, created, user, mentions = [], reactedTo }: Pushed,
) {
  return {
    pushToken: pushId,
    tokenBasePush: true,
    pushType: pushTypeInGroup(type, mentions.length > 0),
    isNotificationEnabled: true,
    pushData: {
      userNumber: user,
      badge: "",
      deviceToken: "",
      isNotificationEnabled: true,
      pushData: JSON.stringify({ chatId, messageId: created }),
      title: groupName,
      message: wordsFor(type),
      mentions,
      ...(reactedTo && { reactedTo }),
    },
  };
}
