/*
 * Carries the end of an account to others: it tells friends and withdraws chats over the socket,
 * and on a friend's device it removes what that person left. The outgoing functions read friends
 * and chats from the local database, then send one event for each in parallel, tolerating single
 * failures so that the rest still go. Each function takes the signed-in account first and passes
 * it along. Several compare it again after a wait, since somebody else may be signed in by then.
 */
import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { inBackground, tolerate } from "@/core/debugLog";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { refreshCallLogs } from "@/messaging/chats/callHistory";
import { addConversationDeleteMessage } from "@/messaging/control/chats/erasing";
import { socketService } from "@/transport";
import { partnerInChat } from "@/wire/chatId";
import { EConvoType, EScoketEvents, EUPDATEUSERINFO } from "@/wire/enums";
import type { FriendInfoUpdateEvent } from "@/wire/socket/friendInfo";

const ANSWER_WAIT_MS = 5000;

export type FriendNews = FriendInfoUpdateEvent["data"];

function emitAndWait(eventName: string, data: unknown): Promise<unknown> {
  return socketService.emitAndWait(eventName, data, { deadlineMs: ANSWER_WAIT_MS });
}

/**
 * Gives an empty list if the account was left during the read, so that callers send nothing in the
 * name of the next one.
 */
async function friendsOf(account: string): Promise<string[]> {
  const friends = await dbService.getAllFriendsNumbers(account);
  return currentUserNumber() === account ? friends.map(({ userNumber }) => userNumber) : [];
}

/** One-to-one chats, requests included. */
async function pairChatsOf(account: string): Promise<{ chatId: string; to: string }[]> {
  return (await dbService.getAllChatIdsForUser(account)).flatMap(({ chatId }) => {
    const to = partnerInChat(chatId, account);
    return to ? [{ chatId, to }] : [];
  });
}

/**
 * `news` is spread last, so a `created` that it brings replaces the fresh one.
 */
export async function tellAllFriends(type: EUPDATEUSERINFO, news: FriendNews): Promise<void> {
  const from = requireCurrentUser();
  const told = (await friendsOf(from)).map((to) => {
    // Without `created` the server wouldn't keep the news for a friend who is away.
    const data = { created: String(getUniqueMessageTime()), ...news };
    const answer = emitAndWait(EScoketEvents.UPDATE_USER_REAL_TIMEINFO, { type, from, to, data });
    return tolerate("Telling a friend", answer);
  });
  await Promise.all(told);
}

async function deleteForEveryone(chatId: string, from: string, to: string): Promise<void> {
  const type = EConvoType.DELETEFOREVEYONE;
  // Stamped before anything is sent, because the server's event and the local deletion must share
  // the same `upTo`.
  const upTo = await dbService.stampErasure(from, chatId);
  if (currentUserNumber() !== from) return;
  // Comes before the local deletion: if this rejects, the steps below are skipped and the chat
  // stays here.
  await emitAndWait(EScoketEvents.convoConfig, { type, conversation: { chatId }, from, to, upTo });
  if (currentUserNumber() !== from) return;
  inBackground("Deleting a request", apiService.deleteSpam(to));
  await addConversationDeleteMessage(chatId, to, false, upTo);
}

async function deleteChatsForEveryone(): Promise<void> {
  const me = requireCurrentUser();
  const chats = await pairChatsOf(me);
  // The chats include requests, so this set narrows them to partners who are friends.
  const friends = new Set(await friendsOf(me));
  const deleted = chats
    .filter(({ to }) => friends.has(to))
    .map(({ chatId, to }) => tolerate("Deleting a chat", deleteForEveryone(chatId, me, to)));
  await Promise.all(deleted);
}

/** On the device of whoever deletes the account. Await it: the sign-out closes the connection. */
export async function accountDeletedEmitter(
  data: FriendNews = { type: EUPDATEUSERINFO.ACCOUNT_DELETED },
): Promise<void> {
  await Promise.all([
    tellAllFriends(EUPDATEUSERINFO.ACCOUNT_DELETED, data),
    deleteChatsForEveryone(),
  ]);
}

/** Takes every one-to-one chat off the account's list on the server. The other side keeps theirs. */
export async function deleteAllChatsFromServer(): Promise<void> {
  const from = requireCurrentUser();
  const chats = await pairChatsOf(from);
  // Without a chat id, one stamp serves all the events below.
  const upTo = await dbService.stampErasure(from);
  if (currentUserNumber() !== from) return;
  const deleted = chats.map(({ chatId, to }) => {
    const event = { type: EConvoType.DELETE_FOR_ME, conversation: { chatId }, from, to, upTo };
    return tolerate("Deleting a chat", emitAndWait(EScoketEvents.convoConfig, event));
  });
  await Promise.all(deleted);
}

/** On a friend's device: forgets the account, all it sent, and the calls with it. */
export async function clearDeletedAccountData(userNumber: string): Promise<void> {
  const account = requireCurrentUser();
  await dbService.deleteFriendByNumber(userNumber, account);
  // The deleted messages are kept in hand, because `forgetMessages` needs them after their rows
  // have gone.
  const messages = await dbService.deleteMessagesBySender(userNumber, account);
  await dbService.deleteNotedFiles();
  await dbService.deleteCalllogsByNumber(userNumber, account);
  await dbService.forgetMessages(messages);

  if (currentUserNumber() === account) await refreshCallLogs();
  await dbService.getAndDispatchContacts(false, account);
}
