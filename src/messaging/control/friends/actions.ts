/** What the account does to a contact, told to that contact. */
import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { getUniqueMessageTime } from "@/core/clock";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { createChatID } from "@/wire/chatId";
import {
  EFriendActionEventType,
  EMsgTypes,
  EScoketEvents,
  ESocketChatConfigEvents,
  EUPDATEUSERINFO,
} from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { controlMessage } from "../../send/control";

type Person = Pick<FriendProfile, "userNumber">;

interface ActionOptions {
  created?: string;
  /** With `removed`: the contact is ended for good. */
  isTerminate?: boolean | undefined;
}

function stamp(): string {
  return String(getUniqueMessageTime());
}

/** Worded from the receiver's side. Null for somebody who isn't stored. */
async function actionMessage(
  userNumber: string,
  eventType: EFriendActionEventType,
  { created = stamp(), isTerminate }: ActionOptions,
): Promise<WireMessage | null> {
  const account = requireCurrentUser();
  const friend = await dbService.getFriendByNumber(userNumber, account);
  if (!friend || account !== currentUserNumber()) return null;
  const content = JSON.stringify({
    eventType,
    whatsMyName: friend.userName,
    imHisFriend: friend.isInMyContacts,
    isBlockedByFriend: friend.isBlockedByMe,
    userNumber,
    isTerminate,
  });
  const chatId = createChatID(account, userNumber);
  return controlMessage({ type: EMsgTypes.friendAction, chatId, content, created });
}

function emitInfo(to: string, type: EUPDATEUSERINFO, data: object): void {
  const event = { type, from: currentUserNumber(), to, data };
  socketService.emitSocketEvent(EScoketEvents.UPDATE_USER_REAL_TIMEINFO, event);
}

/** Resolves when the server has the message. */
export async function emitFriendActionChanged(
  userNumber: string,
  action: EFriendActionEventType,
  options: ActionOptions = {},
): Promise<void> {
  const message = await actionMessage(userNumber, action, options);
  if (message) await socketService.emitAndWait(EScoketEvents.FRIEND_ACTION_CHANGED, message);
}

interface FriendUpdate extends Pick<ActionOptions, "isTerminate"> {
  data?: object;
  type?: EUPDATEUSERINFO;
}

/** The action and then the update. Both are queued at once, so that a restart loses neither. */
export async function updateFriends(
  userNumber: string,
  action: EFriendActionEventType,
  { data, type = EUPDATEUSERINFO.FRIEND_UPDATED, isTerminate }: FriendUpdate = {},
): Promise<void> {
  const message = await actionMessage(userNumber, action, { isTerminate });
  if (!message) return;
  socketService.emitSocketEvent(EScoketEvents.FRIEND_ACTION_CHANGED, message);
  emitInfo(userNumber, type, { ...data, created: message.created });
}

/** Sends `data` to the listed friends, or to all of them. */
export async function updateFriendEmitter(
  data: object,
  friends?: readonly Person[],
): Promise<void> {
  const account = requireCurrentUser();
  const receivers = friends ?? (await dbService.getMyAllFriends(account));
  if (account !== currentUserNumber()) return;
  for (const { userNumber } of receivers)
    emitInfo(userNumber, EUPDATEUSERINFO.FRIEND_UPDATED, data);
}

/** Has the friend fetch anew how the account keeps him. */
export function friendUpdatedSocketEmit(chatId: string, userNumber: string): void {
  emitInfo(userNumber, EUPDATEUSERINFO.FRIEND_UPDATED, { chatId, created: stamp() });
}

/** Accepts a message request. `partner` may be in the form that people read. */
export async function notASpam(chatId: string, partner: string): Promise<void> {
  const from = requireCurrentUser();
  const to = partner.replaceAll(" ", "");
  globalState.spamMessages = globalState.spamMessages.filter((chat) => chat.chatId !== chatId);
  inBackground("Accepting a request on the server", apiService.updateSpam(chatId));
  socketService.emitSocketEvent(EScoketEvents.chatConfig, {
    type: ESocketChatConfigEvents.ALLOW_COMMUNICATION,
    from,
    conversationId: chatId,
    to,
    data: { [from]: false, [to]: false },
  });
  if (await dbService.getConversationsbyId(chatId, from)) {
    await dbService.updateConversationsbyId(chatId, { isSpam: false }, from);
  }
}

/** The other side has ended the friendship. Nothing changes here unless the server agrees. */
export async function deleteFriendOnEventReceived({ userNumber }: Person): Promise<void> {
  const account = requireCurrentUser();
  await apiService.removeFriend({ friendNumber: userNumber });
  const userName = formatNumber(userNumber);
  const stranger = { userNumber, userName, isInMyContacts: false, imHisFriend: false };
  await dbService.updateFriend(stranger, null, { account });
  if (account !== currentUserNumber()) return;

  inBackground("Renaming a former contact", apiService.updateFriendName(userNumber, userName));
  await updateFriends(userNumber, EFriendActionEventType.removed);
  friendUpdatedSocketEmit(createChatID(account, userNumber), userNumber);
}
