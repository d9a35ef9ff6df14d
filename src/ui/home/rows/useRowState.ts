import { useEffect, useState } from "react";
import { chatChannel } from "@/core/channels";
import { inBackground } from "@/core/debugLog";
import { createReplyGuard } from "@/core/lateReplies";
import { useLocalEvent } from "@/ui/kit/useLocalEvent";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { cachedPartner } from "./partner";
import { cachedRowState, loadPartner, loadRowState, type RowState } from "./rowState";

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
  useLocalEvent(chatChannel(chat.chatId), () => setEvents((count) => count + 1));

  // biome-ignore lint/correctness/useExhaustiveDependencies: every event of the chat is a reason to read again
  useEffect(() => {
    const isWanted = guard.begin();
    const shown = loadRowState(chat).then((loaded) => isWanted() && setState(loaded));
    inBackground("Reading a chat's row", shown);
    return guard.cancel;
  }, [chat, events, guard]);

  return state;
}
