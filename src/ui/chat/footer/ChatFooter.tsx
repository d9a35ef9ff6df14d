import type { ReactNode } from "react";
import { currentUserNumber } from "@/core/account";
import { useIsConcealing } from "@/core/appLock";
import { useStore } from "@/core/createStore";
import { translateText } from "@/core/texts";
import { accountWithoutRoom } from "@/messaging/receive/chatIntake";
import { classNames } from "@/ui/kit/classNames";
import { InputBar } from "../composer/InputBar";
import { useComposer } from "../composer/useComposer";
import { useChat, useChatSession } from "../session/context";
import type { FooterFace } from "../session/types";
import { hasWallpaper } from "../wallpapers/look";
import { ChatDeleteFooter } from "./ChatDeleteFooter";
import { ContactPreview } from "./ContactPreview";
import styles from "./footer.module.css";
import { EditedMessage, ReplyingMessage } from "./ReplyingMessage";
import { SupportTemplates } from "./SupportTemplates";

interface FooterProps {
  notes: ReactNode;
  /** Stands in the field's place while nothing may be written. */
  closed: ReactNode;
}

/** Else a chat in which nothing arrives any more would look as if nobody wrote. */
function NoRoomNote() {
  const isConcealing = useIsConcealing();
  const isFull = useStore(accountWithoutRoom, (account) => account === currentUserNumber());
  return (
    <div role="status">
      {isFull && !isConcealing && (
        <p className={styles.note}>{translateText("NO_ROOM_FOR_MESSAGES")}</p>
      )}
    </div>
  );
}

/** The footer holds the composer, so that the text outlasts whatever stands in the field's place. */
export function ChatFooter({ notes, closed }: FooterProps) {
  const { kind } = useChatSession();
  const composer = useComposer();
  const face = useChat(kind.footerFace);
  const isEditing = useChat(({ editing }) => editing !== null);
  const isOnWallpaper = useChat(hasWallpaper);
  // Editing covers the messages, but not the field in which it is done.
  const isCovered = useChat(({ covers, editing }) => covers > (editing ? 1 : 0));
  const faces: Record<FooterFace, ReactNode> = {
    composer: <InputBar composer={composer} />,
    contactCard: <ContactPreview />,
    selection: <ChatDeleteFooter />,
    closed,
  };

  return (
    <footer
      className={classNames(styles.footer, isOnWallpaper && styles.onWallpaper)}
      data-theme={isOnWallpaper ? "dark" : undefined}
      inert={isCovered}
    >
      {face === "composer" && !isEditing && <SupportTemplates composer={composer} />}
      <NoRoomNote />
      {notes}
      {isEditing ? <EditedMessage /> : <ReplyingMessage />}
      {faces[face]}
    </footer>
  );
}
