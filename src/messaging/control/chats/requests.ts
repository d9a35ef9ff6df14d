/** Chats that strangers opened, which wait among the requests until they are accepted. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { conversationsMerged, momentOfArrival } from "@/transport";
import { toConversation } from "@/wire/records/conversation";
import { earlierTurnsEnded } from "../../arrivals/order";
import { readServerChat, type ServerChat } from "../../chats/serverChat";
import { getFreindFromServerAndUpdateToDB } from "../../friends/lookup";
import { askAbout } from "../../outbox/establish";
import { deleteChat, unlessGone } from "./erased";

function asRequest({ fields }: ServerChat) {
  return toConversation({ ...fields, isSpam: true });
}

export function readChats(entries: readonly unknown[], account: string): ServerChat[] {
  return entries.flatMap((entry) => readServerChat(entry, account) ?? []);
}

async function introduce(stranger: string, account: string): Promise<void> {
  if (account !== currentUserNumber()) return;
  await getFreindFromServerAndUpdateToDB(stranger, true);
}

/** A chat that is stored stays as it is: the account may have accepted it already. */
export async function storeRequests(
  chats: readonly ServerChat[],
  account: string,
  moment: number,
): Promise<void> {
  for (const chat of chats) {
    if (await dbService.getConversationsbyId(chat.chatId, account)) continue;
    const unless = await unlessGone(moment, chat.chatId, account);
    if (!unless) continue;
    await dbService.addConversation(asRequest(chat), true, account, unless);
    inBackground("Looking up who sent a request", introduce(chat.partner, account));
  }
}

export async function addRequest(chat: ServerChat, account: string, moment: number): Promise<void> {
  if (!globalState.spamMessages.some(({ chatId }) => chatId === chat.chatId)) {
    globalState.spamMessages = [...globalState.spamMessages, asRequest(chat)];
  }
  await storeRequests([chat], account, moment);
}

/**
 * The server's complete list: a stored request that it leaves out is deleted. Of one that is younger than the copy to
 * which it was put back, the server knows nothing, and the words are here alone.
 */
export async function processSpamRequests(list: unknown): Promise<void> {
  if (!Array.isArray(list)) return;
  const account = requireCurrentUser();
  const moment = momentOfArrival();
  const chats = readChats(list, account);
  globalState.spamMessages = chats.map(asRequest);
  const earlier = earlierTurnsEnded();
  // Read now: a request that arrives from here on is newer than the list.
  const unlisted = await dbService.getDeleteSpamChatIds(chats.map(({ chatId }) => chatId));
  await earlier;
  await tolerate("Storing requests", storeRequests(chats, account, moment));

  // A request that was accepted on another device is unlisted too, until the merge has made it a chat.
  await conversationsMerged();
  for (const { chatId } of unlisted ?? []) {
    if (!(await askAbout(chatId, account))) continue;
    const stored = await dbService.getConversationsbyId(chatId, account);
    if (account !== currentUserNumber()) return;
    if (stored?.isSpam) await deleteChat(stored);
  }
}
