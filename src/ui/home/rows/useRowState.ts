import { useEffect, useRef, useState } from "react";
import { createReplyGuard } from "@/core/async/lateReplies";
import { chatChannel } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import { useIsFocused } from "@/ui/shell/navigation/place";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { cachedPartner } from "./partner";
import { cachedRowState, loadPartner, loadRowState, type RowState } from "./rowState";

/** Under an open chat a row waits for a pause: each message raises several events. */
const COVERED_PAUSE_MS = 500;

/** The cached partner, else the one that the database or the server knows. */
export function usePartner(chatId: string): FriendProfile | null {
  const [fetched, setFetched] = useState<FriendProfile | null>(null);
  useEffect(() => {
    if (!cachedPartner(chatId)) void loadPartner(chatId).then(setFetched);
  }, [chatId]);
  return cachedPartner(chatId) ?? fetched;
}

/** Follows the chat's events by itself, and reads again whenever the list hands it a new record. */
export function useRowState(chat: ChatDetails): RowState {
  const [state, setState] = useState(() => cachedRowState(chat));
  const [events, setEvents] = useState(0);
  const [guard] = useState(createReplyGuard);
  const isFocused = useIsFocused();
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  useLocalEvent(chatChannel(chat.chatId), () => {
    const follow = () => setEvents((count) => count + 1);
    clearTimeout(pause.current);
    if (isFocused) follow();
    else pause.current = setTimeout(follow, COVERED_PAUSE_MS);
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: every event of the chat is a reason to read again
  useEffect(() => {
    const isWanted = guard.begin();
    const shown = loadRowState(chat).then((loaded) => isWanted() && setState(loaded));
    inBackground("Reading a chat's row", shown);
    return guard.cancel;
  }, [chat, events, guard]);

  return state;
}
