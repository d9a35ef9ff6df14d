/*
 * Chooses what stands in place of an empty chat list. `EmptyChatList` looks the filter up in a
 * table of small components, two of which offer a button that leads on to creating a group or
 * adding contacts. A filter without an entry shows nothing, and neither does any filter while the
 * keyboard is open.
 */
import type { ComponentType } from "react";
import { EChatFilterTabs } from "@/core/state/chats";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { EmptyState } from "@/ui/kit/frame/EmptyState";
import { useKeyboardOpen } from "@/ui/shell/keyboard";
import { showAddFriendOptions, showCreateGroup } from "../actions/entries";

export function EmptyGroupChats() {
  return (
    <EmptyState picture="groups" text={translateText("NO_GROUPS_CREATED")}>
      <AppButton compact onClick={showCreateGroup}>
        {translateText("NEW_GROUP")}
      </AppButton>
    </EmptyState>
  );
}

export function EmptyUnreadChats() {
  return <EmptyState picture="unread" text={translateText("NO_UNREAD_CHATS")} />;
}

/**
 * Belongs to the Requests filter, despite the word in its name.
 */
export function EmptySpamChats() {
  return (
    <EmptyState picture="requests" text={translateText("NO_PENDING_REQUESTS")}>
      <AppButton compact iconName="Plus-01" onClick={showAddFriendOptions}>
        {translateText("ADD_CONTACTS")}
      </AppButton>
    </EmptyState>
  );
}

export function EmptyFavoriteChats() {
  return <EmptyState picture="favourites" text={translateText("NO_CONTACT_AS_FAVORITE")} />;
}

/** The list of all messages has none: the card under the list invites to add somebody. */
const EMPTY_STATES: Partial<Record<EChatFilterTabs, ComponentType>> = {
  [EChatFilterTabs.Groups]: EmptyGroupChats,
  [EChatFilterTabs.Unread]: EmptyUnreadChats,
  [EChatFilterTabs.Requests]: EmptySpamChats,
  [EChatFilterTabs.Favorites]: EmptyFavoriteChats,
};

export function EmptyChatList({ tab }: { tab: EChatFilterTabs }) {
  const isKeyboardOpen = useKeyboardOpen();
  // `undefined` for the Messages filter. The capital letter matters, since JSX would take a
  // lowercase name for an HTML element.
  const Empty = EMPTY_STATES[tab];
  // The keyboard state comes from a hook, so the picture returns by itself when the keyboard
  // closes.
  return Empty && !isKeyboardOpen ? <Empty /> : null;
}
