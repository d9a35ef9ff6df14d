import { type ReactNode, useLayoutEffect, useRef } from "react";
import { EListners } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { Screen } from "@/ui/kit/frame/Screen";
import { keepOutOfDocument } from "@/ui/kit/layers/outOfDocument";
import { CopyTextComponent } from "../actions/CopyTextComponent";
import { MessageUpkeep } from "../bubbles/MessageUpkeep";
import { VideoNoteCamera } from "../camera/VideoNoteCamera";
import { takeDropped } from "../composer/dropped";
import { ChatFooter } from "../footer/ChatFooter";
import { ChatHeader } from "../header/ChatHeader";
import { ChatList } from "../list/ChatList";
import { EditMessagePreview } from "../overlays/EditMessagePreview";
import { SearchedMessageComponent } from "../search/SearchedMessageComponent";
import { useChat, useChatSession } from "../session/context";
import { isLockedForMe } from "../session/state";
import { useIsOfflineLocked } from "../session/useIsOfflineLocked";
import { BubbleTimerSheet } from "../timer/BubbleTimerSheet";
import { ChatWallpaperBackground } from "../wallpapers/ChatWallpaperBackground";
import styles from "./ChatLayout.module.css";

/** What a kind of chat draws in the places that the layout keeps for it. */
export interface KindParts {
  /** Who the chat is with, and the buttons beside that. */
  title: ReactNode;
  actions: ReactNode;
  aboveMessages?: ReactNode;
  whileEmpty?: ReactNode;
  belowMessages?: ReactNode;
  /** Above the field, or above what stands in its place. */
  footerNotes?: ReactNode;
  /** In the field's place while the kind's `footerFace` is "closed". */
  closedFooter: ReactNode;
  /** Locks that lie over the messages. */
  covers?: ReactNode;
}

/** What the offline lock covers: whoever prints or saves the page doesn't get it either, and no note is heard on. */
function Readable({ children }: { children: ReactNode }) {
  const isClosed = useIsOfflineLocked();
  const part = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (part.current) keepOutOfDocument(part.current, isClosed);
    if (isClosed) emitLocalEvent(EListners.audio_message_listner, "");
  }, [isClosed]);
  return (
    <div ref={part} className={styles.readable}>
      {children}
    </div>
  );
}

/** Every part reads the chat by itself, so that a change draws only the parts it concerns. */
export function ChatLayout({ parts }: { parts: KindParts }) {
  const session = useChatSession();
  const isLockedOut = useChat(isLockedForMe);
  const isSearching = useChat(({ search }) => search.isOpen);

  return (
    <Screen
      background="chat"
      className={styles.chat}
      onDrop={(event) => takeDropped(session, event)}
    >
      <ChatWallpaperBackground />
      <ChatHeader title={parts.title} actions={parts.actions} />
      <div className={styles.content}>
        <Readable>
          {parts.aboveMessages}
          {!isLockedOut && (
            <>
              <ChatList>{parts.whileEmpty}</ChatList>
              {parts.belowMessages}
              <EditMessagePreview />
              <SearchedMessageComponent />
              {!isSearching && (
                <div className={styles.footer}>
                  <ChatFooter notes={parts.footerNotes} closed={parts.closedFooter} />
                </div>
              )}
            </>
          )}
        </Readable>
        {parts.covers}
      </div>
      {/* Layers and listeners */}
      <CopyTextComponent />
      <MessageUpkeep />
      <BubbleTimerSheet />
      <VideoNoteCamera />
    </Screen>
  );
}
