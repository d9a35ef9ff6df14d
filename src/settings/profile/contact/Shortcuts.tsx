/*
 * Draws the profile's buttons for chatting, video, audio and, if allowed, searching the chat. Both
 * call buttons use the same function, with false for video and true for audio, and are disabled
 * during a call.
 */
import { callContact } from "@/contacts/calling";
import { useIsInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { openQuickChat } from "@/services/chat/opening";
import { ProfileButton } from "@/ui/kit/buttons/ProfileButton";
import { useLeave } from "@/ui/shell/navigation/place";

import styles from "./contact.module.css";
import type { ProfileProps } from "./useContact";

export function Shortcuts({
  person,
  chatId,
  params: { isFromChat, addFriendCallback },
  canSearch,
}: ProfileProps & { canSearch: boolean }) {
  const leave = useLeave();
  const isInCall = useIsInCall();

  function search(): void {
    // The page is left before the opener is told to search. Either function may be absent, and is
    // then skipped.
    leave?.();
    addFriendCallback?.({ status: "search" });
  }
  // For a profile opened from its chat, the chat button merely goes back instead of opening that
  // chat a second time.
  return (
    <div className={styles.shortcuts}>
      <ProfileButton
        iconName="profileMessageIcon"
        text={translateText("CHAT")}
        onClick={() => (isFromChat ? leave?.() : void openQuickChat(chatId, person))}
      />
      <ProfileButton
        iconName="profileVideoIcon"
        text={translateText("VIDEO")}
        disabled={isInCall}
        onClick={() => callContact(person, false)}
      />
      <ProfileButton
        iconName="profileCallIcon"
        text={translateText("CALL2")}
        disabled={isInCall}
        onClick={() => callContact(person, true)}
      />
      {canSearch && (
        <ProfileButton
          iconName="profileSearchIcon"
          text={translateText("SEARCH")}
          onClick={search}
        />
      )}
    </div>
  );
}
