/** Nothing in the app calls these. They are part of what this room offers. */

import { globalState } from "@/core/globalState";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import type { MessageRecord } from "@/wire/records/message";
import { useAuthor } from "./bubbles/people/author";
import styles from "./bubbles/people/people.module.css";
import { useChat } from "./session/context";
import { isInGroup } from "./session/peer";

interface SenderProps {
  message: MessageRecord;
  isCheckBoxShow?: boolean;
}

/** The sender beside a message of a group. Where there is none to show, it keeps the place. */
export function GroupUserImageComponent({ message, isCheckBoxShow }: SenderProps) {
  const { profile, color } = useAuthor(message);
  const isShown = useChat(isInGroup) && !isCheckBoxShow && profile;
  return (
    <span data-testid="groupUserImageComponent_AnimatedView_1" className={styles.sender}>
      {isShown && (
        <FirstCharComponent
          user={profile}
          size={24}
          bgColor={color ?? globalState.colors.avatarBlue}
          isFromGroup
        />
      )}
    </span>
  );
}
