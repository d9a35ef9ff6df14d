/*
 * Draws one picture for each kind of reaction a message has, and the number of people once more
 * than one reacted. Pictures, number and spoken label are all worked out from the message's own
 * map, which the opened list receives too.
 */
import { translateText } from "@/core/texts";
import { showMessageReactionModal } from "@/services/menus/reactions";
import { EMsgTypes } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { countByReaction, reactorsInMap } from "../message/reactionRows";
import { useChatSession, useTakesChange } from "../session/context";
import { isInGroup } from "../session/peer";
import { ReactionPicture, reactionName } from "./ReactionPicture";
import { removeReaction } from "./react";
import styles from "./reactions.module.css";

/** The chip on a bubble's lower edge. It opens the list of who reacted. */
export function ReactionOnMessage({ message }: { message: MessageRecord }) {
  const session = useChatSession();
  // Decides only whether the list gets a way to remove a reaction; the chip opens it either way.
  const mayRemove = useTakesChange(EMsgTypes.reaction, message);
  const { reactions } = message;
  const reactors = reactorsInMap(reactions);
  const counts = countByReaction(reactors);
  // Two hearts and one like are read as their names with 2 and 1, while the chip shows two
  // pictures and the total 3.
  const spoken = counts.map(([emoji, count]) => `${reactionName(emoji)} ${count}`).join(", ");

  return (
    <button
      type="button"
      aria-label={`${translateText("REACTIONS")}: ${spoken}`}
      data-testid="reactionOnMessage"
      className={styles.chip}
      onClick={() =>
        showMessageReactionModal(true, {
          reactions,
          message,
          isFromGroup: isInGroup(session.get()),
          onRemove: mayRemove ? () => void removeReaction(session, message) : undefined,
        })
      }
    >
      {counts.map(([emoji]) => (
        <ReactionPicture key={emoji} emoji={emoji} size={19} />
      ))}
      {reactors.length > 1 && <b>{reactors.length}</b>}
    </button>
  );
}
