/*
 * Shows a button that jumps to the newest message, with a dot if something newer has come since
 * the button was last hidden. While hidden it stays in the page but is inert, and keeps counting
 * the newest message as seen.
 */
import { memo, useState } from "react";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { Dot } from "@/ui/kit/marks/Badge";
import { EMsgTypes } from "@/wire/enums";
import { useChat, useChatSession } from "../session/context";
import styles from "./list.module.css";

interface ButtonProps {
  isShown: boolean;
}

export const ScrollToBottomButton = memo(function ScrollToBottomButton({ isShown }: ButtonProps) {
  const session = useChatSession();
  const newestId = useChat(({ newest }) =>
    newest?.type === EMsgTypes.keyChanged ? 0 : (newest?.id ?? 0),
  );
  const [seenId, setSeenId] = useState(newestId);
  // Setting state while rendering makes React render again at once. The condition is false by
  // then, so it can't loop. Message 13 after a seen 12 lights the dot only if the button is shown.
  if (!isShown && newestId > seenId) setSeenId(newestId);
  const hasNew = newestId > seenId;

  return (
    <IconButton
      name="caret-down"
      size={18}
      label={translateText(hasNew ? "GO_TO_NEW_MESSAGES" : "GO_TO_NEWEST_MESSAGE")}
      className={classNames(styles.toEnd, isShown && styles.shown)}
      data-testid={hasNew ? "chatList_AnimatedView_2" : "chatList_AnimatedView_1"}
      inert={!isShown}
      onClick={session.jumpToNewest}
    >
      {hasNew && <Dot className={styles.news} />}
    </IconButton>
  );
});
