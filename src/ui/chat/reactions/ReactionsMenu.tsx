/*
 * Offers a button for each reaction key, with the one that the user has already given shown as
 * pressed. A press closes the menu and hands the key to onReaction, which adds, moves or takes
 * back the reaction. The arrow keys move the focus along the row.
 */
import { currentUserNumber } from "@/core/account";
import { checkFeatureAccess } from "@/core/corvel/featureAccess";
import { translateText } from "@/core/texts";
import { reactionOf } from "@/messaging/chats/reactions";
import { classNames } from "@/ui/kit/classNames";
import { moveFocusByArrows } from "@/ui/kit/gestures/arrowKeys";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { REACTION_KEYS, type ReactionKey } from "@/wire/records/reactions";
import { useChatSession, useTakesChange } from "../session/context";
import { ReactionPicture, reactionName } from "./ReactionPicture";
import { onReaction } from "./react";
import styles from "./reactions.module.css";

/** They enter one after the other. */
const TURNS: Record<ReactionKey, number> = {
  like: 0,
  heart: 1,
  smile: 2,
  laugh: 3,
  sad: 4,
  dislike: 5,
  question: 6,
};

interface MenuProps {
  message: MessageRecord;
  closeContextMenu(): void;
  className?: string;
}

export function ReactionsMenu({ message, closeContextMenu, className }: MenuProps) {
  const session = useChatSession();
  const isOpen = useTakesChange(EMsgTypes.reaction, message);
  // Comes after the hooks, since React needs the same hooks in the same order on each render, also
  // when nothing is drawn.
  if (!isOpen || !checkFeatureAccess("Reaction")) return null;
  // Undefined if the user hasn't reacted yet, and then no button is pressed.
  const chosen = reactionOf(message.reactions, currentUserNumber());

  return (
    <div
      role="toolbar"
      aria-label={translateText("REACTIONS")}
      className={classNames(styles.menu, className)}
      onKeyDown={(event) => moveFocusByArrows(event, "x")}
    >
      {REACTION_KEYS.map((key) => (
        <button
          key={key}
          type="button"
          title={reactionName(key)}
          aria-pressed={key === chosen}
          style={{ "--turn": TURNS[key] }}
          onClick={() => {
            closeContextMenu();
            // Not awaited: onReaction tells of a failure itself and never rejects, so it can go on
            // after the menu has closed.
            void onReaction(session, message, key);
          }}
        >
          <ReactionPicture emoji={key} size={key === "question" ? 22 : 30} />
        </button>
      ))}
    </div>
  );
}
