/** Chats that are emptied or deleted, here or on somebody's word. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { mayShowChats } from "@/core/appLock";
import { chatDeletedChannel } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { addToast, appStore } from "@/core/store";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { createChatID } from "@/wire/chatId";
import { EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { deleteChatFromMessage } from "../../chats/housekeeping";
import { assertSignedIn } from "../../friends/store";
import { controlMessage } from "../../send/control";
import { controlEnvelope } from "../../send/envelope";
import { sendEventually } from "../../send/handOver";
import { asErasure } from "./erasures";

/** Deletes a chat with its drafts, and tells the chat if it is open. */
export function removeChat(chatId: string): Promise<void> {
  return asErasure(deleteAndTell(chatId));
}

async function deleteAndTell(chatId: string): Promise<void> {
  await corvelService.deleteSingleChat({ chatId });
  globalState.spamMessages = globalState.spamMessages.filter((chat) => chat.chatId !== chatId);
  emitLocalEvent(chatDeletedChannel(chatId));
}

/** Deletes a chat, and leaves it if it is on screen. */
export async function deleteChat(chat?: { chatId: string } | null): Promise<void> {
  if (chat) await deleteChatFromMessage(chat.chatId);
}

export function showChatErasedToast(friend: FriendProfile): void {
  if (!mayShowChats()) return;
  const isContact = friend.isInMyContacts && !friend.isBlockedByFriend;
  const toastMessage = translateText(
    "HAS_DELETED_THEIR_CHATS",
    friend.userNumber.slice(6),
    isContact ? friend.userName : friend.userAlias,
  );
  appStore.dispatch(
    addToast({ toast: { toastId: String(Date.now()), toastMessage, boldIndex: 0 } }),
  );
}

/** Empties the chat with `friend`, whichever chat the message names. The chat itself stays. */
export async function processConversationDeletedMessage(
  message: Pick<WireMessage, "sender" | "user">,
  friend: FriendProfile,
  account = requireCurrentUser(),
): Promise<void> {
  const chatId = createChatID(account, friend.userNumber);
  await dbService.deleteMessagebyChatId(chatId, account);
  await dbService.setLastMessageOnMessageDelete(chatId, account);
  await dbService.getConversationsCountbyId(chatId, account);
  const isFromFriend = (message.sender ?? message.user) !== account;
  if (isFromFriend && account === currentUserNumber()) showChatErasedToast(friend);
}

function conversationDeletedNotice(chatId: string, to: string, isTerminate: boolean) {
  const message = controlMessage({
    type: EMsgTypes.conversationDeleted,
    chatId,
    content: isTerminate ? "true" : "",
  });
  const metaData = JSON.stringify({ conversationId: chatId });
  const envelope = controlEnvelope(to, { ...message, metaData });
  return { ...envelope, isNotificationEnabled: true, remaingTodaySmsCount: null };
}

/** Has the partner empty the chat; with `isTerminate` he also drops the contact. */
export function addConversationDeleteMessage(
  chatId: string,
  to: string,
  isTerminate = false,
): Promise<unknown> {
  return sendEventually(conversationDeletedNotice(chatId, to, isTerminate));
}

/** Resolves once the server has both events. After a `DeadlineError` they still go out later. */
export async function deleteChatForEveryOne(
  { userNumber: to }: Pick<FriendProfile, "userNumber">,
  { notify = false, skip = false } = {},
): Promise<void> {
  if (skip) return;
  const from = requireCurrentUser();
  const chatId = createChatID(from, to);
  await corvelService.deleteSingleChat({ chatId });
  assertSignedIn(from);
  globalState.deletedChat = chatId;
  // The queue keeps their order, and a restart between the two loses neither.
  const event = { type: EConvoType.DELETEFOREVEYONE, conversation: { chatId }, from, to };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, event);
  await addConversationDeleteMessage(chatId, to, notify);
}
