import { useEffect, useEffectEvent, useState } from "react";
import { createReplyGuard } from "@/core/async/lateReplies";
import { onAnyChatChange, onChatChange } from "@/core/chats/chatChanges";
import { inBackground } from "@/core/debugLog";
import type { ChatDetails } from "@/wire/records/conversation";
import type { FriendProfile } from "@/wire/records/friend";
import { homeDeeds } from "../homeDeeds";
import { cachedPartner } from "../partner";
import { cachedRowState, type RowState } from "./rowState";

/** A group's line names people, and in a flood of messages those reads add up. */
const GROUP_PACE = { pauseMs: 150 };

/** The cached partner, else the one that the database or the server knows. */
export function usePartner(chatId: string): FriendProfile | null {
  const [fetched, setFetched] = useState<FriendProfile | null>(null);
  useEffect(() => {
    if (cachedPartner(chatId)) return;
    homeDeeds.tell("Looking up a chat's partner", async (deeds) =>
      setFetched(await deeds.loadPartner(chatId)),
    );
  }, [chatId]);
  return cachedPartner(chatId) ?? fetched;
}

/** Follows the chat's changes by itself, however often the list hands it a new record. */
export function useRowState(chat: ChatDetails): RowState {
  const { chatId, isGroup } = chat;
  const [state, setState] = useState(() => cachedRowState(chat));
  const load = useEffectEvent(() => homeDeeds.ask((deeds) => deeds.loadRowState(chat)));

  useEffect(() => {
    const guard = createReplyGuard();
    async function read(): Promise<void> {
      const isWanted = guard.begin();
      const loaded = await load();
      if (loaded && isWanted()) setState(loaded);
    }
    inBackground("Reading a chat's row", read());
    const stops = [onChatChange(chatId, read, isGroup ? GROUP_PACE : {})];
    // A group's line names people, each of whom may be renamed.
    if (isGroup) stops.push(onAnyChatChange(read, { ...GROUP_PACE, parts: ["partner"] }));
    return () => {
      for (const stop of stops) stop();
      guard.cancel();
    };
  }, [chatId, isGroup]);

  return state;
}
