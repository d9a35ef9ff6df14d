/** Nothing in the app calls these. They are part of what this room offers. */

import { apiService } from "@/api";
import type { UploadProgress } from "@/api/uncalled";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { askForNewest } from "@/core/async/newestWord";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { uuidv4 } from "@/core/helpers/random";
import { pathFinder } from "@/core/media/mediaPaths";
import { startBackgroundTask, stopBackgroundTask } from "@/core/media/transfers";
import { navigationEmit, Screens } from "@/core/navigation";
import { secrets } from "@/core/prefs";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { momentOfArrival, socketService } from "@/transport";
import { fromBase64 } from "@/wire/bytes";
import { partnerInChat } from "@/wire/chatId";
import {
  type EFriendActionEventType,
  EGroupTypes,
  EMsgTypes,
  EScoketEvents,
  ESocketChatConfigEvents,
  EUPDATEUSERINFO,
} from "@/wire/enums";
import { toChatDetails } from "@/wire/records/conversation";
import type { FriendInput, FriendRecord } from "@/wire/records/friend";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import type { ChatConfigEnvelope } from "@/wire/socket/chatConfig";
import { readChats, storeRequests } from "./control/chats/requests";
import {
  type ActionOptions,
  actionMessage,
  emitInfo,
  type Person,
} from "./control/friends/actions";
import { type GroupKeyChange, groupEngine } from "./engines";
import { getChangedFriend } from "./friends/lookup";
import { generateKey } from "./friends/store";
import { friendNumbersInLots } from "./friends/sync";
import { type OwnedKeyPair, writeKeyPair } from "./keys/keyPairs";
import { sendRows } from "./outbox/pending";
import { processSingleChatAndFriend, sortBatch } from "./receive/batch/offlineBatch";
import { openBatch } from "./receive/batch/progress";
import { decryptWithRefetch, type Sealed } from "./receive/pair/decrypt";
import { getViewOnceUnsupportedChats } from "./send/viewOnce";
import { controlMessage } from "./telling/controlMessage";
import { emitSyncUserSettings, type FavoriteChange, favoriteSync } from "./telling/ownDevices";

/** The own number for the note to self, and the empty text for a chat that isn't mine. */
export function getOtherUserNumberFromChatId(chatId: string): string {
  return partnerInChat(chatId, currentUserNumber()) ?? "";
}

/**
 * The content is all that is taken from the second argument. The other fields go to the database
 * as they stand in `stored`, so a copy that was read long ago hands over its old values along with
 * the new text.
 */
export async function updateExistingMessage(
  stored: MessageRecord,
  { content }: Pick<MessageRecord, "content">,
): Promise<void> {
  await dbService.updateMessagebyId({ ...stored, content });
}

/**
 * A height holds for one width and one font scale, so both go along with it. The scale is read at
 * the time of this call, which should follow the layout directly.
 */
export function onMessageLayout(
  { height, width }: { height: number; width: number },
  message: MessageKey,
): Promise<void> {
  return dbService.addMessageHeight(message, { height, width, font: globalState.fontScale });
}

/**
 * One message is built and shared by all lots, with one event for each lot of friend numbers.
 * Nothing is awaited after the lookup, so resolving doesn't mean that anybody has received it.
 */
export async function emitReversePinTriggered(): Promise<void> {
  const message = controlMessage({ type: EMsgTypes.reversePinTriggered });
  for (const friends of await friendNumbersInLots(currentUserNumber())) {
    socketService.emitSocketEvent(EScoketEvents.REVERSE_PIN_TRIGGERED, { friends, message });
  }
}

/**
 * The account is fixed before anything is awaited, so the friend is updated under the account that
 * asked, even if another signs in meanwhile.
 */
export async function generateFriendSecretKeyAndUpdateInDB(
  friend: FriendInput,
): Promise<FriendRecord> {
  const account = requireCurrentUser();
  // The key is generated inside the callback, so it is made after `agreedAt` was given out and is
  // stored together with it.
  return askForNewest(async (agreedAt) =>
    dbService.updateFriend(await generateKey(friend), null, { account, agreedAt }),
  );
}

/**
 * Goes to the engine without looking whether the group is stored; `processKeyChange` does that
 * first.
 */
export async function processKeyChangeCase(change: GroupKeyChange): Promise<void> {
  await (await groupEngine.load()).createGroupKey(change);
}

/** A change for a group that isn't stored is dropped. */
export async function processKeyChange(change: GroupKeyChange): Promise<void> {
  if (await dbService.getConversationsbyId(change.groupId)) await processKeyChangeCase(change);
}

/**
 * The slot follows from the number in the pair and not from who is signed in, so the two can't
 * disagree.
 */
export const setDeviceUserKeys = (pair: OwnedKeyPair) =>
  writeKeyPair(secrets.deviceKeypair.of(pair.userNumber), pair);

/** Sends one unsent row, and with it whatever else waits in its chat. */
export function sendPendingMessages(message: MessageRecord): Promise<void> {
  return sendRows([message], true);
}

/**
 * `to` and `from` go back as they came and are not swapped, so `to` still names the receiver of
 * the message that is acknowledged.
 */
export function emitAcknowlegeMessage(received: ChatConfigEnvelope): void {
  const { to, from, conversationId, message } = received;
  socketService.emitSocketEvent(EScoketEvents.chatConfig, {
    type: ESocketChatConfigEvents.RECEIVED_ACK,
    to,
    id: message.id,
    message,
    conversationId,
    from,
  });
}

/** Uploads a text (Base64 unless `isUtf8`) as a file, and resolves its address. */
export async function WriteFile(
  text: string,
  onProgress?: (progress: UploadProgress) => void,
  isUtf8 = false,
): Promise<string> {
  // A path of its own for each call, so the removal at the end can't take the file of another
  // upload that is still running.
  const path = pathFinder(`${getUniqueMessageTime()}.txt`);
  startBackgroundTask();
  try {
    await device.files.write(path, isUtf8 ? text : fromBase64(text));
    // The await has to stay inside the `try`: if the bare promise were returned, `finally` would
    // remove the file while it is still being uploaded.
    return (await apiService.uploadMedia(path, uuidv4(), onProgress)).data;
  } finally {
    // Stopped before the removal, so a removal that fails can't leave the task running. Such a
    // failure would still reject the call, even after a successful upload.
    stopBackgroundTask();
    await device.files.remove(path);
  }
}

/**
 * One unsupported chat is enough to make the answer false for the whole list.
 */
export async function canChatsReceiveViewOnce(chatIds: readonly string[]): Promise<boolean> {
  return (await getViewOnceUnsupportedChats(chatIds)).length === 0;
}

export function emitFavoriteChatSync(change: FavoriteChange): Promise<void> {
  return emitSyncUserSettings(favoriteSync(change));
}

/**
 * Tells the other devices without touching the count on this one. An empty id is dropped silently.
 */
export async function emitConversationReadSync(chatId: string): Promise<void> {
  if (chatId) await emitSyncUserSettings({ type: "conversationRead", chatId });
}

/**
 * The default callback does nothing, so the screen finds a function in its params whether or not
 * one was given.
 */
export function openAddFriends(callback: () => void = () => {}): void {
  navigationEmit({
    type: "navigate",
    routeName: Screens.searchByYarvoNumber,
    params: { isIamHisFriend: false, callback },
  });
}

/**
 * Takes the conversations unread, as `unknown`, and leaves it to `readChats` to make sense of
 * them. The same account serves for reading and storing.
 */
export async function setSpamMessages(conversations: readonly unknown[]): Promise<void> {
  const account = requireCurrentUser();
  await storeRequests(readChats(conversations, account), account, momentOfArrival());
}

/** Resolves when the server has the message. */
export async function emitFriendActionChanged(
  userNumber: string,
  action: EFriendActionEventType,
  options: ActionOptions = {},
): Promise<void> {
  const account = requireCurrentUser();
  const friend = await dbService.getFriendByNumber(userNumber, account);
  // The account may have changed during the lookup, and the message must not go out over another
  // account's connection. In both cases the promise resolves with nothing sent.
  if (!friend || account !== currentUserNumber()) return;
  const message = actionMessage(friend, action, options);
  await socketService.emitAndWait(EScoketEvents.FRIEND_ACTION_CHANGED, message);
}

/** Sends `data` to the listed friends, or to all of them. */
export async function updateFriendEmitter(
  data: object,
  friends?: readonly Person[],
): Promise<void> {
  const account = requireCurrentUser();
  // An empty list tells nobody; only a missing one stands for all friends.
  const receivers = friends ?? (await dbService.getMyAllFriends(account));
  if (account !== currentUserNumber()) return;
  for (const { userNumber } of receivers)
    emitInfo(userNumber, EUPDATEUSERINFO.FRIEND_UPDATED, data);
}

/** Takes in the messages of one friend alone; any others among them are left where they are. */
export async function startProcessingMessages(
  messages: unknown,
  friend: FriendRecord,
): Promise<void> {
  const { chats } = sortBatch(messages, currentUserNumber());
  const chat = chats.find(({ partner }) => partner === friend.userNumber);
  // Left before a batch is opened, as there would be no chat to complete it.
  if (!chat) return;
  openBatch(1);
  // The given friend comes last in the spread, so it wins over one that the sorted chat may carry.
  await processSingleChatAndFriend({ ...chat, friend });
}

/** The plain text of anything that `userNumber` encrypted for this account, or null. */
export async function checkFriend(request: Sealed & { secretKey: string }): Promise<string | null> {
  const refetch = () => getChangedFriend(request.userNumber);
  // Only the key from the request is tried at first, and no others are looked up. What remains is
  // the friend as `refetch` brings it.
  const keys = { known: [request.secretKey], findOthers: async () => [] };
  try {
    return (await decryptWithRefetch(request, keys, refetch))?.text ?? null;
  } catch (error) {
    logFailure("Fetching a friend's key", error);
    // A failed fetch looks the same to the caller as a text that can't be decrypted; only the log
    // tells them apart.
    return null;
  }
}

/**
 * The count is reset before the group is looked up, so this happens even for a group that isn't
 * stored and for which no screen opens.
 */
async function pushGroupScreen(chatId: string): Promise<void> {
  await dbService.updateConversationCountToZero(chatId);
  const group = await dbService.getConversationsbyId(chatId);
  if (!group) return;
  // Set once the group is known to exist; otherwise the chat that was current stays so.
  globalState.currentChat = chatId;

  const { data, hasOlder } = await dbService.getConversationsFirstChunk(chatId);
  // A group whose first chunk is a single join request opens empty. With a request and one text,
  // the length is 2 and both are shown.
  const isOnlyJoinRequest =
    data.length === 1 && data[0]?.type === EGroupTypes.REQUEST_TO_JOIN_GROUP;
  navigationEmit({
    type: "push",
    routeName: Screens.groupChat,
    params: {
      groupDetail: toChatDetails(group),
      messages: isOnlyJoinRequest ? [] : data,
      hasOlder,
    },
    key: `chat${chatId}`,
  });
}

/** `messagesService` offers it by the name of what the services do, which also marks the group as read. */
export { pushGroupScreen as openGroupChat };
