/*
 * Draws a small avatar for another member's message, tinted by the sender's place in the group's
 * list of ids. The outer span is drawn in any case, so the bubbles stay aligned.
 */
import { globalState } from "@/core/globalState";
import { forTheme } from "@/core/theme/themeName";
import { dbService } from "@/db";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { membersOfChat } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import styles from "./people.module.css";

interface SenderProps {
  message: MessageRecord;
  groupChatContainIds: readonly string[];
  isCheckBoxShow?: boolean;
}

/** The sender beside a message of a group. Where there is none to show, it keeps the place. */
export function GroupUserImageComponent({
  message,
  groupChatContainIds,
  isCheckBoxShow,
}: SenderProps) {
  const isShown = !isCheckBoxShow && !message.isMine && !membersOfChat(message.conversationId);
  const sender = isShown && dbService.getFriendInPreferences(message.user);
  // A sender who isn't in the list gives index -1, and so no colours; the same goes for a place
  // beyond the end of `groupColors`. Both fall back to blue.
  const colors = globalState.groupColors[groupChatContainIds.indexOf(message.user)];
  const bgColor = colors ? forTheme(globalState.theme, colors) : globalState.colors.avatarBlue;
  return (
    <span data-testid="groupUserImageComponent_AnimatedView_1" className={styles.sender}>
      {sender && <FirstCharComponent user={sender} size={24} bgColor={bgColor} isFromGroup />}
    </span>
  );
}
