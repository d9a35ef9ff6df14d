/** What the account does to a contact, told to that contact. */

import { apiService } from "@/api";
import { askOnceReachable, isUndecided, sendUntilDecided } from "@/api/undecided";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { commitAndTell, socketService } from "@/transport";
import { createChatID } from "@/wire/chatId";
import {
  EFriendActionEventType,
  EMsgTypes,
  EScoketEvents,
  ESocketChatConfigEvents,
  EUPDATEUSERINFO,
} from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile, FriendRecord } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { getChangedFriend } from "../../friends/lookup";
import { assertSignedIn } from "../../friends/store";
import { controlMessage } from "../../telling/controlMessage";

export type Person = Pick<FriendProfile, "userNumber">;

export interface ActionOptions {
  created?: string;
  /** With `removed`: the contact is ended for good. */
  isTerminate?: boolean | undefined;
}

function stamp(): string {
  return String(getUniqueMessageTime());
}

/** Worded from the receiver's side, but only the account's own devices are told the name. */
export function actionMessage(
  friend: Pick<FriendProfile, "userNumber" | "userName" | "isInMyContacts" | "isBlockedByMe">,
  eventType: EFriendActionEventType,
  { created = stamp(), isTerminate }: ActionOptions,
): WireMessage {
  const account = requireCurrentUser();
  const { userNumber } = friend;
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

export function emitInfo(to: string, type: EUPDATEUSERINFO, data: object): void {
  const event = { type, from: currentUserNumber(), to, data };
  socketService.emitSocketEvent(EScoketEvents.UPDATE_USER_REAL_TIMEINFO, event);
}

export interface FriendUpdate extends Pick<ActionOptions, "isTerminate"> {
  action: EFriendActionEventType;
  data?: object;
  type?: EUPDATEUSERINFO;
}

/** Stores a change to a contact and, in the same commit, tells him the action and then the update. */
export async function updateFriends(
  change: Person & Partial<FriendProfile>,
  { action, data, type = EUPDATEUSERINFO.FRIEND_UPDATED, isTerminate }: FriendUpdate,
  options: { account: string; skipRefresh?: boolean; isOthers?: boolean },
): Promise<FriendRecord> {
  const friend = await dbService.getFriendByNumber(change.userNumber, options.account);
  return commitAndTell(
    () => dbService.updateFriend(change, null, options),
    () => {
      if (!friend || options.account !== currentUserNumber()) return;
      const message = actionMessage({ ...friend, ...change }, action, { isTerminate });
      socketService.emitSocketEvent(EScoketEvents.FRIEND_ACTION_CHANGED, message);
      emitInfo(change.userNumber, type, { ...data, created: message.created });
    },
  );
}

/** Has the friend fetch anew how the account keeps him, and with which permissions. */
export function friendUpdatedSocketEmit(chatId: string, userNumber: string): void {
  emitInfo(userNumber, EUPDATEUSERINFO.FRIEND_UPDATED, { chatId, created: stamp() });
}

/** Asks the server how a contact is kept, and has his phone ask too. */
export async function lookAgain(userNumber: string, account: string): Promise<void> {
  const { isBlockedByMe } = await getChangedFriend(userNumber, account);
  assertSignedIn(account);
  // News of a block is all that passes a block.
  const blockNews = { blocked: isBlockedByMe, created: stamp() };
  emitInfo(userNumber, EUPDATEUSERINFO.changeBlockStatus, blockNews);
  friendUpdatedSocketEmit(createChatID(account, userNumber), userNumber);
}

interface ContactChange<Stored> {
  send(): Promise<unknown>;
  /** Only once the server has said that it has the change. */
  store(): Promise<Stored>;
}

/**
 * Changes how a contact is kept, after any other change of him has ended. Rejects if the server
 * doesn't confirm the change. The server may have made it all the same: without an answer, both
 * phones ask what holds.
 */
export function changeContact<Stored>(
  userNumber: string,
  account: string,
  { send, store }: ContactChange<Stored>,
): Promise<Stored> {
  return dbService.changeFriend(userNumber, account, async () => {
    assertSignedIn(account);
    try {
      await sendUntilDecided(send);
    } catch (error) {
      if (isUndecided(error)) {
        const looking = askOnceReachable(() => lookAgain(userNumber, account));
        inBackground("Asking how a contact is kept", looking);
      }
      throw error;
    }
    return store();
  });
}

/** Accepts a message request. `partner` may be in the form that people read. */
export async function notASpam(chatId: string, partner: string): Promise<void> {
  const from = requireCurrentUser();
  const to = partner.replaceAll(" ", "");
  globalState.spamMessages = globalState.spamMessages.filter((chat) => chat.chatId !== chatId);
  inBackground("Accepting a request on the server", apiService.updateSpam(chatId));
  const tell = () =>
    socketService.emitSocketEvent(EScoketEvents.chatConfig, {
      type: ESocketChatConfigEvents.ALLOW_COMMUNICATION,
      from,
      conversationId: chatId,
      to,
      data: { [from]: false, [to]: false },
    });
  if (await dbService.getConversationsbyId(chatId, from)) {
    assertSignedIn(from);
    await commitAndTell(
      () => dbService.updateConversationsbyId(chatId, { isSpam: false }, from),
      tell,
    );
  } else if (from === currentUserNumber()) tell();
}

/**
 * The other side ended the friendship at `upTo`. Nothing changes here unless the server agrees:
 * another device may have heard of it before, and the two people have made up since.
 */
export async function deleteFriendOnEventReceived(
  { userNumber }: Person,
  upTo: number,
): Promise<void> {
  const account = requireCurrentUser();
  await apiService.removeFriend({ friendNumber: userNumber, upTo });
  if ((await getChangedFriend(userNumber, account)).isInMyContacts) return;
  const userName = formatNumber(userNumber);
  const stranger = { userNumber, userName, isInMyContacts: false, imHisFriend: false };
  const update = { action: EFriendActionEventType.removed };
  await updateFriends(stranger, update, { account, isOthers: true });
  if (account !== currentUserNumber()) return;

  inBackground("Renaming a former contact", apiService.updateFriendName(userNumber, userName));
  friendUpdatedSocketEmit(createChatID(account, userNumber), userNumber);
}
