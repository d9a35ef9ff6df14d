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

interface Tally {
  totalChatsToProcess?: number;
  totalChatsProcessed?: number;
  _processAllMessagesSafetyTimer?: ReturnType<typeof setTimeout> | undefined;
}

type Action = Parameters<typeof appStore.dispatch>[0];

/** The store actions by which one kind of chats shows its progress. */
interface Shown {
  setProcessed(isProcessed: boolean): Action;
  setIds(chatIds: readonly string[]): Action;
  dropId(chatId: string): Action;
}

export function createBatchProgress(tally: Tally, { setProcessed, setIds, dropId }: Shown) {
  const chatsUnderWay = () => (tally.totalChatsToProcess ?? 0) - (tally.totalChatsProcessed ?? 0);

  return {
    openBatch(chatCount: number): void {
      tally.totalChatsToProcess = chatsUnderWay() + chatCount;
      tally.totalChatsProcessed = 0;
      if (chatCount === 0) return;

      appStore.dispatch(setProcessed(false));
      clearTimeout(tally._processAllMessagesSafetyTimer);
      tally._processAllMessagesSafetyTimer = setTimeout(
        () => appStore.dispatch(setProcessed(true)),
        SAFETY_MS,
      );
    },

    /** Closes the batch if all chats have ended, and says whether it did. */
    closeBatchIfDone(): boolean {
      if (chatsUnderWay() > 0) return false;
      clearTimeout(tally._processAllMessagesSafetyTimer);
      tally._processAllMessagesSafetyTimer = undefined;
      appStore.dispatch(setProcessed(true));
      appStore.dispatch(setIds([]));
      return true;
    },

    countChat(chatId: string): void {
      tally.totalChatsProcessed = (tally.totalChatsProcessed ?? 0) + 1;
      appStore.dispatch(dropId(chatId));
    },
  };
}

export const { openBatch, closeBatchIfDone, countChat } = createBatchProgress(globalState, {
  setProcessed: updateSocketProcessedState,
  setIds: updateSocketProcessedIds,
  dropId: filterSocketProcessedIds,
});
