/*
 * Builds the bar at the top of a chat from a back button, a spoken connection status, the title
 * and the actions. The kind of chat hands in `title` and `actions`; the chat state decides what is
 * seen of them. An open search wins over editing, and editing over a selection. The parts read
 * that state themselves, except for `isSearching`, which is read once and handed down.
 */
import { type ReactNode, useEffect } from "react";
import { inBackground } from "@/core/debugLog";
import { useConnectionWait } from "@/core/state/waits";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { updateChatUnreadChatCount } from "@/messaging/chats/updates";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { classNames } from "@/ui/kit/classNames";
import { Badge } from "@/ui/kit/marks/Badge";
import { onceSlidIn } from "@/ui/shell/navigation/slide";
import { useChat, useChatSession } from "../session/context";
import styles from "./header.module.css";
import { SearchFace } from "./SearchFace";

const LARGEST_BADGE = 9;

function BackControl({ isSearching }: { isSearching: boolean }) {
  const session = useChatSession();
  // Otherwise 0 stands in for the count, which drops both the badge and the number in the label.
  // With 9 unread chats the badge shows 9, with 12 it shows `9+`, while the label still says 12.
  const hasCount = session.leadsToChats && !isSearching;
  const unread = useAppSelector((state) => (hasCount ? state.unreadChatCount : 0));
  return (
    <IconButton
      name="Back-01"
      label={unread > 0 ? translateText("BACK_WITH_UNREAD_CHATS", unread) : translateText("BACK")}
      className={classNames(styles.back, isSearching && styles.searching)}
      onClick={() => session.goBack()}
    >
      {unread > 0 && (
        <Badge
          count={unread > LARGEST_BADGE ? `${LARGEST_BADGE}+` : unread}
          className={styles.badge}
        />
      )}
    </IconButton>
  );
}

/** Also there while something else takes its place: it would come back without what it has asked the server. */
function Title({ isSearching, children }: { isSearching: boolean; children: ReactNode }) {
  // False during a search, even if a message is being edited. Once the search closes, the heading
  // for editing is back, and not the title.
  const isEditing = useChat(({ editing }) => editing !== null) && !isSearching;
  return (
    <>
      {isEditing && (
        <h1 className={classNames("grow", styles.editing)}>{translateText("EDIT_MESSAGE")}</h1>
      )}
      <h1 className="grow" hidden={isSearching || isEditing}>
        {children}
      </h1>
    </>
  );
}

/** Always there: screen readers only announce changes to a region that they know already. */
function ConnectionAnnouncer() {
  // The key of a text, or undefined when there is nothing to wait for; the paragraph then stays,
  // but empty.
  const connecting = useConnectionWait();
  return (
    <p role="status" className="unseen">
      {connecting && `${translateText(connecting)}…`}
    </p>
  );
}

/**
 * Editing is asked first, so it leaves no actions even if a selection is there too. A selection
 * swaps the actions for the one button that ends it.
 */
function Actions({ children }: { children: ReactNode }) {
  const session = useChatSession();
  const isEditing = useChat(({ editing }) => editing !== null);
  const isSelecting = useChat(({ selection }) => selection !== null);
  if (isEditing) return null;
  if (!isSelecting) return children;
  return (
    <TextButton data-testid="chatHeader_View_5" onClick={() => session.endSelection()}>
      {translateText("CANCEL")}
    </TextButton>
  );
}

export function ChatHeader({ title, actions }: { title: ReactNode; actions: ReactNode }) {
  const isSearching = useChat(({ search }) => search.isOpen);
  // The empty list makes this run once per mount. What `onceSlidIn` returns is passed on to React
  // as the cleanup, so the arrow must keep returning it.
  useEffect(
    () => onceSlidIn(() => inBackground("Counting unread chats", updateChatUnreadChatCount())),
    [],
  );

  return (
    <header className={styles.header} data-testid="chatHeader_HStack_1">
      <BackControl isSearching={isSearching} />
      <ConnectionAnnouncer />
      <Title isSearching={isSearching}>{title}</Title>
      {isSearching ? <SearchFace /> : <Actions>{actions}</Actions>}
    </header>
  );
}
