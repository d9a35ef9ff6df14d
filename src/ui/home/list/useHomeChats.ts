import { useCallback, useRef, useState } from "react";
import { shallowEqual } from "react-redux";
import { isAppLocked, isConcealing, isUnderDecoy, onceUncovered } from "@/core/appLock";
import { createReplyGuard } from "@/core/async/lateReplies";
import { onAnyChatChange } from "@/core/chats/chatChanges";
import { socketEmitter } from "@/core/commands";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import type { EChatFilterTabs } from "@/core/state/chats";
import {
  appStore,
  removeSelectedConversation,
  updateSocketGroupProcessedState,
  updateSocketProcessedState,
} from "@/core/store";
import { getChatsForActiveTab } from "@/messaging/chats/tabs";
import { oncePainted } from "@/ui/kit/oncePainted";
import { useQuietFocusEffect } from "@/ui/shell/navigation/place";
import { drawCalmly } from "@/ui/shell/views/useDrawnCalmly";
import type { ConversationRecord } from "@/wire/records/conversation";

const RESORT_PAUSE_MS = 500;
/** Nobody sees rows move behind a lock, and none shall once it has gone. */
const UNSEEN_PAUSE_MS = 50;

type Chats = readonly ConversationRecord[];

/** The chats and the filter they were read for change together. */
export interface ChatList {
  tab: EChatFilterTabs;
  /** `null` before the first read. */
  chats: Chats | null;
  /** Another one than before where the list catches up with what has changed behind a chat, a tab or a lock. */
  unseenChange: number;
}

/** Nothing may come in, and the header must look as if all was well. A decoy sees to its line itself. */
function playEmpty(): [] {
  appStore.dispatch(updateSocketProcessedState(true));
  appStore.dispatch(updateSocketGroupProcessedState(true));
  if (isUnderDecoy()) return [];
  socketEmitter({ type: "disconnectSocket" });
  socketEmitter({ type: "updateSocket", payload: { isConnected: true } });
  return [];
}

async function readChats(tab: EChatFilterTabs): Promise<ConversationRecord[]> {
  if (isConcealing()) return playEmpty();
  const chats = await getChatsForActiveTab(tab);
  return isConcealing() ? playEmpty() : chats;
}

/** The store changes its records in place. A row reads again when it is handed a new one, so what was `drawn` stays. */
const copied = (chats: Chats, drawn?: Chats | null) =>
  chats.map((chat, index) => {
    const before = drawn?.[index];
    return before && shallowEqual(chat, before) ? before : { ...chat };
  });

const isSameList = (chats: Chats, others: Chats | null) =>
  chats.length === others?.length &&
  chats.every((chat, index) => shallowEqual(chat, others[index]));

const hasSameRows = (list: ChatList, drawn: ChatList) =>
  list.tab === drawn.tab &&
  list.chats?.length === drawn.chats?.length &&
  list.chats?.every(({ chatId }, index) => chatId === drawn.chats?.[index]?.chatId);

/** Nobody could take back the choice of a chat that has gone from the list, and it would still count. */
export function unselectGone(chats: Chats): void {
  const { selectionArray } = appStore.getState().conversationSelection;
  const listed = new Set(chats.map(({ chatId }) => chatId));
  for (const chatId of Object.keys(selectionArray)) {
    if (!listed.has(chatId)) appStore.dispatch(removeSelectedConversation(chatId));
  }
}

/** The chats of the active filter. Changes are followed while in front, and caught up on return. */
export function useHomeChats(first: Chats | null | undefined) {
  const [list, setList] = useState<ChatList>(() => ({
    tab: globalState.activeTab,
    chats: first ? copied(first) : null,
    unseenChange: 0,
  }));
  const [guard] = useState(createReplyGuard);
  const callOffDrawing = useRef(() => {});
  const drawn = useRef(list);
  const unseenChange = useRef(0);
  /** Until the list is first read: right after it was drawn, or much later if another tab was in front. */
  const handedOver = useRef(list.chats);

  const reload = useCallback(() => {
    const tab = globalState.activeTab;
    const isWanted = guard.begin();
    const drawnNow = handedOver.current;
    handedOver.current = null;
    async function show(): Promise<void> {
      const chats = await readChats(tab);
      if (!isWanted()) return;
      // To draw every row anew would put off the first frame.
      if (isSameList(chats, drawnNow)) return;
      if (drawnNow || isAppLocked()) unseenChange.current++;
      const next = { tab, chats: copied(chats, drawnNow), unseenChange: unseenChange.current };
      function draw(): void {
        if (!isWanted()) return;
        drawn.current = next;
        setList(next);
      }
      // Each row follows its own chat, so whoever comes back to the same ones needn't wait until all are drawn anew.
      const mayWait = !isAppLocked() && hasSameRows(next, drawn.current);
      // Behind a lock each list is kept until that goes, which may take days.
      callOffDrawing.current();
      callOffDrawing.current = mayWait ? oncePainted(draw) : drawCalmly(draw);
      unselectGone(chats);
    }
    inBackground("Reading the chat list", show());
  }, [guard]);

  useQuietFocusEffect(() => {
    reload();
    const stopUnseen = onAnyChatChange(reload, { delayMs: UNSEEN_PAUSE_MS });
    let stop = stopUnseen;
    const callOff = onceUncovered(() => {
      stopUnseen();
      stop = onAnyChatChange(reload, { delayMs: RESORT_PAUSE_MS });
    });
    return () => {
      callOff();
      stop();
      unseenChange.current++;
    };
  });

  return { list, reload };
}
