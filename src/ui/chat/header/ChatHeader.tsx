import { useEffect } from "react";
import { showMessage } from "@/core/alerts";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { useIsConnecting } from "@/core/state/socket";
import { useAppSelector } from "@/core/store";
import { translateText } from "@/core/texts";
import { updateChatUnreadChatCount } from "@/messaging/chats/updates";
import { canCallUser, validateCallAllowed } from "@/services/chat/callCheck";
import { NoteToSelfAvatar } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { Badge } from "@/ui/kit/marks/Badge";
import { ActivityIndicator } from "@/ui/kit/marks/Progress";
import { useChat, useChatSession } from "../session/context";
import type { ChatState } from "../session/state";
import { ChatMenu } from "./ChatMenu";
import styles from "./header.module.css";
import { PartnerTitle } from "./PartnerTitle";
import { SearchFace } from "./SearchFace";

const LARGEST_BADGE = 9;

function BackControl({ showsUnread }: { showsUnread: boolean }) {
  const session = useChatSession();
  const unread = useAppSelector((state) => state.unreadChatCount);
  return (
    <IconButton
      name="Back-01"
      label={translateText("BACK")}
      className={styles.back}
      onClick={() => session.goBack()}
    >
      {showsUnread && unread > 0 && (
        <Badge
          count={unread > LARGEST_BADGE ? `${LARGEST_BADGE}+` : unread}
          className={styles.badge}
        />
      )}
    </IconButton>
  );
}

function Title() {
  const isEditing = useChat(({ editing }) => editing !== null);
  const isNoteToSelf = useChat((state) => state.isNoteToSelf);
  const isConnecting = useIsConnecting();

  if (isEditing) return <span className={styles.editing}>{translateText("EDIT_MESSAGE")}</span>;
  if (isConnecting) {
    return (
      <span role="status" className={styles.title}>
        <ActivityIndicator size={18} />
        <span className={styles.name} data-testid="chatHeader_Text_1">
          {translateText("CONNECTING")}…
        </span>
      </span>
    );
  }
  if (!isNoteToSelf) return <PartnerTitle />;
  return (
    <span className={styles.title}>
      <NoteToSelfAvatar size={40} />
      <span className={styles.name} data-testid="chatHeader_Text_2">
        {translateText("NOTE_TO_SELF")}
      </span>
    </span>
  );
}

function isCallable({ isNoteToSelf, otherUser }: ChatState): boolean {
  return !isNoteToSelf && !isSpecialNumber(otherUser.userNumber) && canCallUser(otherUser);
}

function CallButtons() {
  const session = useChatSession();
  const canCall = useChat(isCallable);
  const isConnecting = useIsConnecting();
  const isBusy = useAppSelector((state) => state.isCallButtonsDisabled);
  if (!canCall || isConnecting) return null;

  function call(): void {
    if (!validateCallAllowed(session.get().otherUser)) return;
    showMessage(translateText("NOT_AVAILABLE_YET"), "neutral");
  }
  const button = { variant: "accent", disabled: isBusy, onClick: call } as const;
  return (
    <div className={styles.calls} data-testid="chatHeader_View_6">
      <IconButton name="VideoCall" label={translateText("VIDEO_CALL")} {...button} />
      <IconButton name="Call" label={translateText("AUDIO_CALL")} {...button} />
    </div>
  );
}

function Actions() {
  const session = useChatSession();
  const isEditing = useChat(({ editing }) => editing !== null);
  const isSelecting = useChat(({ selection }) => selection !== null);
  if (isEditing) return null;
  if (!isSelecting) {
    return (
      <>
        <CallButtons />
        <ChatMenu />
      </>
    );
  }
  return (
    <TextButton data-testid="chatHeader_View_5" onClick={() => session.endSelection()}>
      {translateText("CANCEL")}
    </TextButton>
  );
}

export function ChatHeader() {
  const isSearching = useChat(({ search }) => search.isOpen);
  useEffect(() => inBackground("Counting unread chats", updateChatUnreadChatCount()), []);

  return (
    <header className={styles.header} data-testid="chatHeader_HStack_1">
      <BackControl showsUnread={!isSearching} />
      {isSearching ? (
        <SearchFace />
      ) : (
        <>
          <h1 className="grow">
            <Title />
          </h1>
          <Actions />
        </>
      )}
    </header>
  );
}
