/** The calls that show in a chat, and what goes with them in the lists. */
import { showMessage } from "@/core/alerts";
import { EListners } from "@/core/channels";
import { countMissedCalls } from "@/core/chats/missedCalls";
import { emitLocalEvent } from "@/core/events";
import { appStore, setCallLogs } from "@/core/store";
import { translateText } from "@/core/texts";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { getCallIds, getCallsShownIn } from "@/db/messages/callMessages";
import { socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import { commitAndSync, MOST_CALLS, timesOfCalls } from "../telling/ownDevices";

/** The call lists reload, and their badge is counted anew. */
export async function refreshCallLogs(): Promise<void> {
  emitLocalEvent(EListners.callLogsListener);
  await countMissedCalls();
}

/**
 * Takes calls out of their chat on all of the account's devices. They stay in the call list. With `all`, the other
 * devices hide whatever they have there by now.
 */
export async function hideCalls(
  chatId: string,
  ids: readonly string[],
  all = false,
): Promise<void> {
  const createds = ids.filter(Boolean);
  // Without an id the store would hide every call of the chat.
  if (createds.length === 0 && !all) return;
  const named = { createds: timesOfCalls(createds), ids: await getCallIds(chatId, createds) };
  const cleared = all && { chatId, upTo: getUniqueMessageTime() };
  const hidden = { type: "hideCallLogsInChat", ...named, ...cleared };
  await commitAndSync(() => dbService.hideCallLogsInChat(chatId, createds), hidden);
  await dbService.setLastMessageOnMessageDelete(chatId);
  await refreshCallLogs();
}

export function hideCallLogInChat(created: string, chatId: string): Promise<void> {
  return hideCalls(chatId, [created]);
}

function confirmCleared(): void {
  showMessage(translateText("CALL_LOGS_CLEAR_SUCCESS"), "success");
}

async function hideAllCalls(chatId: string): Promise<void> {
  const shown = await getCallsShownIn(chatId);
  // Another device may have calls though this one has none.
  for (let at = 0; at === 0 || at < shown.length; at += MOST_CALLS) {
    await hideCalls(chatId, shown.slice(at, at + MOST_CALLS), at === 0);
  }
}

export async function clearConversationCallhistory(
  chatId: string,
  showToast = true,
): Promise<void> {
  await hideAllCalls(chatId);
  if (showToast) confirmCleared();
}

/** Clears a chat of its calls, notices and deleted-message markers. */
export async function clearConversationClutterMessages(
  chatId: string,
  showToast = true,
): Promise<void> {
  await hideAllCalls(chatId);
  await dbService.clearClutterMessagesWithConversationId(chatId);
  await dbService.setLastMessageOnMessageDelete(chatId);
  if (showToast) confirmCleared();
}

export async function deleteCallLogByNumber(userNumber: string, upTo?: number): Promise<void> {
  await dbService.deleteCalllogsByNumber(userNumber, undefined, upTo);
  appStore.dispatch(setCallLogs(await dbService.getAllCallLogs()));
}

/**
 * The server keeps who called whom until it is told to delete that. The event waits for a line as
 * long as it takes.
 */
export function deleteTerminatedCallLogsFromServer(ids: readonly string[]): void {
  for (let at = 0; at < ids.length; at += MOST_CALLS) {
    socketService.emitSocketEvent(EScoketEvents.DELETE_CALLS, {
      ids: ids.slice(at, at + MOST_CALLS),
    });
  }
}
