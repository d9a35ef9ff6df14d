/** What the screens show of a batch. One that arrives during another joins it. */
import { globalState } from "@/core/globalState";
import {
  appStore,
  filterSocketProcessedIds,
  updateSocketProcessedIds,
  updateSocketProcessedState,
} from "@/core/store";

/** "Decrypting" goes after this long, whatever a chat is still waiting for. */
const SAFETY_MS = 30_000;

function chatsUnderWay(): number {
  return (globalState.totalChatsToProcess ?? 0) - (globalState.totalChatsProcessed ?? 0);
}

export function openBatch(chatCount: number): void {
  globalState.totalChatsToProcess = chatsUnderWay() + chatCount;
  globalState.totalChatsProcessed = 0;
  if (chatCount === 0) return;

  appStore.dispatch(updateSocketProcessedState(false));
  clearTimeout(globalState._processAllMessagesSafetyTimer);
  globalState._processAllMessagesSafetyTimer = setTimeout(
    () => appStore.dispatch(updateSocketProcessedState(true)),
    SAFETY_MS,
  );
}

/** Says whether it did. */
export function closeBatchIfDone(): boolean {
  if (chatsUnderWay() > 0) return false;
  clearTimeout(globalState._processAllMessagesSafetyTimer);
  globalState._processAllMessagesSafetyTimer = undefined;
  appStore.dispatch(updateSocketProcessedState(true));
  appStore.dispatch(updateSocketProcessedIds([]));
  return true;
}

export function countChat(chatId: string): void {
  globalState.totalChatsProcessed = (globalState.totalChatsProcessed ?? 0) + 1;
  appStore.dispatch(filterSocketProcessedIds(chatId));
}
