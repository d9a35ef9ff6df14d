/** Erasing one-to-one chats. It works offline: the server's share waits in the socket's queue. */
import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { getOtherUserNumberFromChatId, isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { addConversationDeleteMessage, removeChat } from "@/messaging/control/chats/erased";
import { withMainSpinner } from "@/services/device/spinner";
import { deleteChatOptionsActionSheet, ECHATDELETEOPTS } from "@/services/menus/erasing";
import { conversationsMerged, socketService } from "@/transport";
import { EConvoType, EScoketEvents } from "@/wire/enums";

interface Members {
  from: string;
  to: string;
}

/** The account and its partner in the chat; nobody is left to tell of a note to self. */
async function eraseHere(chatId: string): Promise<Members | undefined> {
  const from = requireCurrentUser();
  const to = getOtherUserNumberFromChatId(chatId);
  await removeChat(chatId);
  globalState.deletedChat = chatId;
  return to && from === currentUserNumber() ? { from, to } : undefined;
}

/** A reconnect lists the server's chats before the queued erasure reaches it, and so brings one back. */
async function dropIfRelisted(chatId: string, account: string): Promise<void> {
  await conversationsMerged();
  const chat = await dbService.getConversationsbyId(chatId, account);
  if (!chat || (await dbService.getLastMessageOfConversation(chatId, account))) return;
  if (account === currentUserNumber()) await removeChat(chatId);
}

function tellServer(type: EConvoType, chatId: string, { from, to }: Members): void {
  const event = { type, conversation: { chatId }, from, to };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, event, () => {
    if (from !== currentUserNumber()) return;
    inBackground("Keeping a chat erased", dropIfRelisted(chatId, from));
    if (to !== from) inBackground("Dropping a request", apiService.deleteSpam(to));
  });
}

/** Here and on the account's other devices. */
export async function eraseForMe(chatId: string): Promise<void> {
  const members = await eraseHere(chatId);
  if (members) tellServer(EConvoType.DELETE_FOR_ME, chatId, { ...members, to: members.from });
}

/** Without `notify` the partner gets no notice, as when the account no longer exists. */
export async function eraseForEveryone(chatId: string, { notify = true } = {}): Promise<void> {
  const members = await eraseHere(chatId);
  if (!members) return;
  tellServer(EConvoType.DELETEFOREVEYONE, chatId, members);
  // Queued at once behind the erasure, so that a restart between the two loses neither.
  if (notify)
    inBackground("Telling of an erasure", addConversationDeleteMessage(chatId, members.to));
}

function hasReader(chatId: string): boolean {
  const partner = getOtherUserNumberFromChatId(chatId);
  return partner !== undefined && !isSpecialNumber(partner);
}

/** Asks for whom, has that confirmed and erases. False when the person thought better of it. */
export async function askToEraseChats(chatIds: readonly string[]): Promise<boolean> {
  const choice = await deleteChatOptionsActionSheet(!chatIds.every(hasReader));
  if (choice === ECHATDELETEOPTS.CANCEL) return false;

  const isForMe = choice === ECHATDELETEOPTS.ERASE_FOR_ME;
  const isConfirmed = await alertService.ask({
    message: translateText(isForMe ? "DELETE_CHAT_TEXT_ME" : "DELETE_CHAT_TEXT_EVERYONE"),
    confirmText: translateText("CONFIRM"),
    style: "destructive",
  });
  if (!isConfirmed) return false;

  const erase = isForMe ? eraseForMe : eraseForEveryone;
  await withMainSpinner(async () => {
    const failures: unknown[] = [];
    for (const chatId of chatIds) await erase(chatId).catch((error) => failures.push(error));
    if (failures.length > 0) throw failures[0];
  });
  return true;
}
