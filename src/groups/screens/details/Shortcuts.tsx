/*
 * Draws the row of quick buttons on a group's page. Chat and Media are there for everybody, Add
 * only for an admin, and Search only if the caller gives `onSearch`.
 */
import { navigationEmit, Screens } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { ProfileButton } from "@/ui/kit/buttons/ProfileButton";
import { type GroupParams, openMemberPicker } from "../openers";
import styles from "./details.module.css";

interface ShortcutsProps extends GroupParams {
  isAdmin: boolean;
  /**
   * `GroupDetailModal` passes its `leave` here, so going to the chat also minds an unsaved
   * picture.
   */
  showChat: (() => void) | undefined;
  /** Given if the group's chat is open behind the page. */
  onSearch: (() => void) | undefined;
}

export function Shortcuts({ groupId, isAdmin, showChat, onSearch }: ShortcutsProps) {
  // The media screen takes any chat by `chatId`, so the group's id goes in under that name.
  function showMedia(): void {
    navigationEmit({
      type: "navigate",
      routeName: Screens.chatMedia,
      params: { chatId: groupId },
    });
  }

  return (
    <nav className={styles.actions}>
      <ProfileButton iconName="Message" text={translateText("CHAT")} onClick={showChat} />
      <ProfileButton iconName="Media" text={translateText("MEDIA")} onClick={showMedia} />
      {isAdmin && (
        <ProfileButton
          iconName="addContact"
          text={translateText("ADD")}
          onClick={() => openMemberPicker(groupId)}
        />
      )}
      {onSearch && (
        <ProfileButton iconName="search" text={translateText("SEARCH")} onClick={onSearch} />
      )}
    </nav>
  );
}
