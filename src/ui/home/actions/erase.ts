/** Erasing one-to-one chats. It works offline: the server's share waits in the socket's queue. */
import { apiService } from "@/api";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { alertService } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { getOtherUserNumberFromChatId, isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { addConversationDeleteMessage, removeChat } from "@/messaging/control/chats/erased";
import { withMainSpinner } from "@/services/device/spinner";
import { deleteChatOptionsActionSheet, ECHATDELETEOPTS } from "@/services/menus/erasing";
import { socketService } from "@/transport";
import { EConvoType, EScoketEvents } from "@/wire/enums";

/** The account and its partner in the chat; nobody is left to tell of a note to self. */
async function eraseHere(chatId: string): Promise<{ from: string; to: string } | undefined> {
  const from = requireCurrentUser();
  const to = getOtherUserNumberFromChatId(chatId);
  await removeChat(chatId);
  globalState.deletedChat = chatId;
  return to && from === currentUserNumber() ? { from, to } : undefined;
}

/** Here and on the account's other devices. */
export async function eraseForMe(chatId: string): Promise<void> {
  const members = await eraseHere(chatId);
  if (!members) return;
  socketService.emitSocketEvent(EScoketEvents.convoConfig, {
    type: EConvoType.DELETE_FOR_ME,
    conversation: { chatId },
    from: members.from,
    to: members.from,
  });
}

/** Without `notify` the partner gets no notice, as when the account no longer exists. */
export async function eraseForEveryone(chatId: string, { notify = true } = {}): Promise<void> {
  const members = await eraseHere(chatId);
  if (!members) return;
  const event = { type: EConvoType.DELETEFOREVEYONE, conversation: { chatId }, ...members };
  socketService.emitSocketEvent(EScoketEvents.convoConfig, event, () => {
    if (members.from !== currentUserNumber()) return;
    inBackground("Dropping a request", apiService.deleteSpam(members.to));
  });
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
