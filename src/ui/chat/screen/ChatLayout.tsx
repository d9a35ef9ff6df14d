import { Screen } from "@/ui/kit/frame/Screen";
import { CopyTextComponent } from "../actions/CopyTextComponent";
import { MessageUpkeep } from "../bubbles/MessageUpkeep";
import { TypingIndicator } from "../composer/TypingIndicator";
import { ChatFooter } from "../footer/ChatFooter";
import { ChatHeader } from "../header/ChatHeader";
import { EmptyChatMessageComponent } from "../intro/EmptyChatMessageComponent";
import { ChatList } from "../list/ChatList";
import { ScreenshotLock } from "../locks/ScreenshotLock";
import { ChatServerSlot } from "../overlays/ChatServerSlot";
import { ChatWallpaperBackground } from "../overlays/ChatWallpaperBackground";
import { EditMessagePreview } from "../overlays/EditMessagePreview";
import { OfflineLockedChatView } from "../overlays/OfflineLockedChatView";
import { UnknownContactChatHeader } from "../overlays/UnknownContactChatHeader";
import { SearchedMessageComponent } from "../search/SearchedMessageComponent";
import { useChat } from "../session/context";
import { isLockedForMe } from "../session/state";
import { BubbleTimerSheet } from "../timer/BubbleTimerSheet";
import styles from "./ChatLayout.module.css";

/** Every part reads the chat by itself, so that a change draws only the parts it concerns. */
export function ChatLayout() {
  const isLockedOut = useChat(isLockedForMe);
  const isSearching = useChat(({ search }) => search.isOpen);

  return (
    <Screen background="chat" className={styles.chat}>
      <ChatWallpaperBackground />
      <ChatHeader />
      <div className={styles.content}>
        <ChatServerSlot />
        <UnknownContactChatHeader />
        {!isLockedOut && (
          <>
            <ChatList>
              <EmptyChatMessageComponent />
            </ChatList>
            <TypingIndicator />
            <EditMessagePreview />
            <SearchedMessageComponent />
            {!isSearching && (
              <div className={styles.footer}>
                <ChatFooter />
              </div>
            )}
          </>
        )}
        <OfflineLockedChatView />
        <ScreenshotLock />
      </div>
      {/* Layers and listeners */}
      <CopyTextComponent />
      <MessageUpkeep />
      <BubbleTimerSheet />
    </Screen>
  );
}
