/*
 * Puts the options of a chat behind one button. Search joins them only while nothing covers the
 * messages. The clicked button is kept in `anchor`, which is handed to the menu and goes back to
 * null when that closes.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { Menu, type MenuItem } from "@/ui/kit/layers/Menu";
import { useChat, useChatSession } from "../session/context";

/** Search, and `more` of the kind's own. */
export function ChatMenu({ more = [] }: { more?: MenuItem[] }) {
  const session = useChatSession();
  const canSearch = useChat(({ covers }) => covers === 0);
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const label = translateText("CHAT_OPTIONS");

  const search: MenuItem = {
    label: translateText("SEARCH"),
    icon: "search",
    onPress: session.openSearch,
  };
  const items = canSearch ? [search, ...more] : more;
  // With the messages covered and no `more`, nothing is left to offer, so the button goes too.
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
