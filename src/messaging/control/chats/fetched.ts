/** Chats that this phone has from the server alone. */
import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { createSharedRuns } from "@/core/async/serial";
import { dbService } from "@/db";
import { type Filter, inChat, isWithout } from "@/db/messages/filter";
import { momentOfArrival } from "@/transport";
import { partnerInChat } from "@/wire/chatId";
import { readServerChat, type ServerChat } from "../../chats/serverChat";
import { processMutedConversations } from "../../chats/settings";
import { differences, updateChat } from "../../chats/updateChat";
import { getEstablishedConversation, listLocally } from "../../outbox/establish";
import { applyBlockUponSsToConversation } from "../locks/chatLocks";
import { addRequest } from "./requests";

/** A chat that isn't here yet stays away if `unless` holds. */
export async function storeChat(chat: ServerChat, account: string, unless?: Filter): Promise<void> {
  const established = await getEstablishedConversation(chat.chatId, account);
  if (established) {
    // What was set here last may have crossed with the server's answer. If both people began the
    // chat, one push id holds.
    const changes = differences(established, chat.fields, ["pushId"]);
    return dbService.updateConversationsbyId(chat.chatId, changes, account);
  }
  const stored = await dbService.getConversationsbyId(chat.chatId, account);
  // A chat that was begun again on this device lacks the locks and the mute that hold in it.
  if (stored && stored.created !== chat.fields.created) return updateChat(stored, chat, account);
  await dbService.addConversation(processMutedConversations(chat.fields), false, account, unless);
}

async function fetchAny(chatId: string, account: string): Promise<ServerChat | null> {
  const [entry] = (await apiService.getSignleConversations(chatId)).data;
  return readServerChat(entry, account);
}

/** Null for a request, which is left to the list of requests. */
export async function fetchChat(chatId: string, account: string): Promise<ServerChat | null> {
  const chat = await fetchAny(chatId, account);
  return chat?.fields.isSpam ? null : chat;
}

export async function addFetched(
  chat: ServerChat,
  account: string,
  unless?: Filter,
): Promise<void> {
  await storeChat(chat, account, unless);
  if (account !== currentUserNumber()) return;
  await applyBlockUponSsToConversation(chat.chatId, chat.partner);
}

/** For a chat that somebody wants to see. */
export async function getAndAddConversation(chatId: string): Promise<void> {
  const account = requireCurrentUser();
  const chat = await fetchChat(chatId, account);
  if (chat) await addFetched(chat, account);
}

const listing = createSharedRuns<void>();

/**
 * Lists a chat in which something has just been stored. The server announces a chat again that was
 * erased here and goes on, but thousands of messages may come ahead of that. Nor does its list have all old requests.
 */
export function listWritten(chatId: string, account: string): Promise<void> {
  return listing(`${account}:${chatId}`, async () => {
    if (await dbService.getConversationsbyId(chatId, account)) return;
    if (account !== currentUserNumber()) return;
    // The message goes with the chat, should that be erased again meanwhile.
    const unless = isWithout(inChat(account, chatId));
    // The server knows no note to self.
    if (partnerInChat(chatId, account) === account) {
      await listLocally(account, account, unless);
      return;
    }
    const moment = momentOfArrival();
    const chat = await fetchAny(chatId, account);
    const last = await dbService.getLastMessageOfConversation(chatId, account);
    if (!chat || !last) return;
    if (chat.fields.isSpam) await addRequest(chat, account, moment);
    else await addFetched(chat, account, unless);
  });
}
