import { useState } from "react";
import { isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Menu, type MenuItem } from "@/ui/kit/layers/Menu";
import { openOfflineLock } from "../locks/openOfflineLock";
import { useChat, useChatSession } from "../session/context";
import { type ChatState, hasBegun } from "../session/state";

/** A chat that hasn't begun has nowhere to keep the lock. */
function isLockable(state: ChatState): boolean {
  return hasBegun(state) && !state.isNoteToSelf && !isSpecialNumber(state.otherUser.userNumber);
}

export function ChatMenu() {
  const session = useChatSession();
  const canSearch = useChat(({ covers }) => covers === 0);
  const canLock = useChat(isLockable);
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const label = translateText("CHAT_OPTIONS");

  const items: MenuItem[] = [];
  if (canSearch) {
    items.push({ label: translateText("SEARCH"), icon: "search", onPress: session.openSearch });
  }
  if (canLock) {
    const onPress = () => openOfflineLock(session.get().otherUser);
    items.push({ label: translateText("OFFLINE_LOCK"), icon: "OfflineLock", onPress });
  }
  if (items.length === 0) return null;

  return (
    <>
      <IconButton
        name="more-vertical"
        variant="accent"
        label={label}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      />
      <Menu anchor={anchor} label={label} items={items} onClose={() => setAnchor(null)} />
    </>
  );
}
