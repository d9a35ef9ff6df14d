/** What each type of message does in a group. */
import { dbService } from "@/db";
import type { ContentRule, MessageHandler, Rule } from "@/messaging/arrivals/incoming";
import { forgetViewOnce } from "@/messaging/media/viewOnce";
import { decodeNotice } from "@/messaging/receive/content/decoders";
import { processMediaTimeExceeded } from "@/messaging/receive/effects/receipts";
import { COMMON_RULES } from "@/messaging/receive/handlers";
import { takeReadMark } from "@/messaging/telling/readSync";
import { EGroupTypes, EMsgTypes } from "@/wire/enums";
import { recordFrom } from "@/wire/json";
import { groupKeyDataShape } from "@/wire/socket/groups";
import { checked } from "@/wire/socket/shapes";
import { createGroupKey, fetchGroupKey } from "../keys/groupKeys";
import { startOwnClock } from "../send/ownClock";
import { answerRequest } from "../send/resending";
import { endGroup, eraseForEveryone, eraseForMe } from "./erasures";
import { receiveInvitation } from "./invitations";
import { MEMBER_RULES } from "./members";
import { noteDelivery } from "./reports";
import { keptUnread } from "./unreadable";

/** The group's key, sealed for the account's new pair. */
const changeKey: MessageHandler = async ({ message, chatId, account }) => {
  const content = recordFrom(message.content);
  const data = checked(groupKeyDataShape, { ...content, groupId: chatId });
  if (message.user !== account || !data) return "done";
  // Two changes in a row leave data that no pair of this phone opens any more.
  if (!(await createGroupKey(data, account))) await fetchGroupKey(chatId, account);
  return "done";
};

/**
 * Each member may open a view-once file once, so it is spent here only for its author, and by the
 * account's own devices.
 */
const spendViewOnce: MessageHandler = async ({ message, chatId, account, isOwnCopy }) => {
  const key = { conversationId: chatId, created: message.content };
  if (isOwnCopy) await forgetViewOnce(key, account);
  else await dbService.updateViewOnceOpened({ ...key, user: account }, account);
  return "done";
};

const markRead: MessageHandler = async ({ message, chatId, account, isOwnCopy }) => {
  if (!isOwnCopy) return "done";
  await takeReadMark(chatId, message.content, account);
  return "done";
};

/** Both names of a screenshot are the same notice. */
const CAPTURE: ContentRule = {
  async decode(incoming) {
    const decoded = await decodeNotice(incoming);
    const isOldName = incoming.message.type === EGroupTypes.SCREEN_SHOT;
    return typeof decoded === "object" && isOldName
      ? { ...decoded, type: EMsgTypes.screenShot }
      : decoded;
  },
};

const ERASURE: Rule = { handle: eraseForEveryone, takesOwnCopy: true, erases: true };

const ignored: MessageHandler = async () => "done";

const contentRule = (rule: ContentRule): ContentRule => ({
  ...keptUnread(rule),
  afterStoringOwnCopy: ({ message, account }) => startOwnClock(message, account, message.time),
});

const COMMON = Object.fromEntries(
  Object.entries<Rule>(COMMON_RULES).map(([type, rule]) => [
    type,
    "decode" in rule ? contentRule(rule) : rule,
  ]),
);

/**
 * No phone is sent these. Most of them only ask the server for a change, of which the group's description or
 * a notice of another type then tells.
 */
type NeverSent =
  | "CREATE_MESSAGE"
  | "RESEND_MESSAGE"
  | "SEND_TO_SPECIFIC_USERS"
  | "CREATE_GROUPV4"
  | "CONFIG_CHANGE"
  | "GROUP_PARTICIPANT"
  | "GROUP_NAME"
  | "GROUP_DESCRIPTION"
  | "WHO_CAN_POST"
  | "ADD_USERV2"
  | "LEAVE_GROUP"
  | "REQUEST_ADD_USER_V4"
  | "REJECT_INVITATION"
  | "CANCEL_PENDING_INVITE"
  | "REQUEST_TO_JOIN_GROUP"
  | "REMOVE_JOIN_REQUEST"
  | "REMOVE_USER_AS_ADMIN"
  | "ACCEPT_ADMIN_INVITE"
  | "REJECT_ADMIN_INVITE"
  | "ERASED_GROUP_CONVERSATION";

const RULES: Readonly<Record<string, Rule>> = {
  ...COMMON,
  ...MEMBER_RULES,
  [EMsgTypes.screenShot]: CAPTURE,
  [EMsgTypes.screenRecording]: CAPTURE,
  [EGroupTypes.SCREEN_SHOT]: CAPTURE,

  [EGroupTypes.REQUEST_ADD_USER]: { handle: receiveInvitation, takesOwnCopy: true, actsOnce: true },
  [EGroupTypes.ON_ACCEPT_INVITE]: { handle: receiveInvitation, takesOwnCopy: true, actsOnce: true },
  [EGroupTypes.KEY_CHANGED]: { handle: changeKey, takesOwnCopy: true },
  [EGroupTypes.CREATE_GROUP]: { handle: ignored, takesOwnCopy: true },

  [EGroupTypes.GROUP_DELETE_FOR_EVERY_ONE]: ERASURE,
  [EGroupTypes.GROUP_DELETE_PARTICIPANT_MESSAGES]: ERASURE,
  [EGroupTypes.GROUP_DELETE_FOR_ME]: { handle: eraseForMe, takesOwnCopy: true },
  [EGroupTypes.DELETE_GROUP]: { handle: endGroup, takesOwnCopy: true },

  [EGroupTypes.DELIVERY]: { handle: noteDelivery },
  [EMsgTypes.waitingForDelivery]: { handle: answerRequest },
  [EMsgTypes.viewOnceOpened]: { handle: spendViewOnce },
  [EMsgTypes.messageSeen]: { handle: markRead, takesOwnCopy: true },
  [EMsgTypes.mediaTimeExceeded]: { handle: processMediaTimeExceeded, takesOwnCopy: true },
} satisfies Record<Exclude<EGroupTypes, NeverSent | keyof typeof COMMON_RULES>, Rule> &
  Record<string, Rule>;

export function groupRuleFor(type: string): Rule | undefined {
  return Object.hasOwn(RULES, type) ? RULES[type] : undefined;
}
