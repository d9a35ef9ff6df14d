/** Chats that strangers opened, which wait among the requests until they are accepted. */
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { conversationsMerged, momentOfArrival } from "@/transport";
import { type ConversationRecord, toConversation } from "@/wire/records/conversation";
import { earlierTurnsEnded } from "../../arrivals/order";
import { readServerChat, type ServerChat } from "../../chats/serverChat";
import { getFreindFromServerAndUpdateToDB } from "../../friends/lookup";
import { askAbout } from "../../outbox/establish";
import { deleteChat, dropBegunInVain, unlessGone } from "./erased";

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
    globalState.spamMessages.push(asRequest(chat));
  }
  await storeRequests([chat], account, moment);
}

/**
 * The server's list leaves out the oldest of thousands. Once that many turn out to be there still, all others are older than
 * the list, too.
 */
const OLD_ONES_ASKED = 5;

/** Deletes those of the requests that were deleted on another device. */
async function dropDeleted(
  requests: readonly ConversationRecord[],
  account: string,
): Promise<void> {
  const newestFirst = requests.toSorted(
    (one, other) => Number(other.created) - Number(one.created),
  );
  let left = OLD_ONES_ASKED;
  for (const { chatId } of newestFirst) {
    if (left === 0) return;
    const held = await askAbout(chatId, account);
    // The request is younger than the copy to which the server was put back, and its words are here alone.
    if (held === null) continue;
    // No answer counts as well, so a dead line ends this.
    if (!held?.fields.isDeleted?.[account]) {
      left -= 1;
      continue;
    }
    const stored = await dbService.getConversationsbyId(chatId, account);
    if (account !== currentUserNumber()) return;
    if (stored?.isSpam) await deleteChat(stored);
  }
}

/**
 * Deletes the stored requests that were deleted on another device, and the chats that were begun anew in vain on this one. The
 * server's list leaves these out, and also what is too much for it. Of a server that lists the requests apart, `others` are
 * the chats.
 */
export async function dropUnlisted(
  listed: readonly string[],
  account: string,
  others: readonly string[] = [],
): Promise<void> {
  const earlier = earlierTurnsEnded();
  // Read now: a request that arrives from here on is newer than the list.
  const unlisted = (await dbService.getDeleteSpamChatIds(listed)) ?? [];
  const begunInVain = await dbService.getChatsBegunInVain([...listed, ...others], account);
  await earlier;
  // A request that was accepted on another device is unlisted too, until the merge has made it a chat.
  await conversationsMerged();
  for (const chatId of begunInVain) {
    // The list may be older than what was said there since. It also leaves out the chats with closed accounts.
    const held = await askAbout(chatId, account);
    if (held?.fields.isDeleted?.[account]) await dropBegunInVain(chatId, account);
  }
  await dropDeleted(unlisted, account);
}

/** Earlier servers send all requests in a list of their own. */
export async function processSpamRequests(list: unknown): Promise<void> {
  if (!Array.isArray(list)) return;
  const account = requireCurrentUser();
  const moment = momentOfArrival();
  const chats = readChats(list, account);
  globalState.spamMessages = chats.map(asRequest);
  const listed = chats.map(({ chatId }) => chatId);
  const storing = earlierTurnsEnded().then(() => storeRequests(chats, account, moment));
  const dropping = dropUnlisted(listed, account, globalState.chatIdsFromServer);
  await Promise.all([tolerate("Storing requests", storing), dropping]);
}
