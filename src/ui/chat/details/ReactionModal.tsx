/*
 * Lists who reacted to a message, with a tab for each reaction and one for all. The reactors are
 * worked out once, from the database rows and the reactions passed in, and the tabs, counts and
 * list all derive from that one array. If no rows were passed, the reactors are also written to
 * the database. A person's own row is a button when the opener allows removal.
 */
import { useEffect, useState } from "react";
import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import type { PropsOfModal } from "@/core/modals";
import { notesText, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { formatReactionDateTime } from "@/services/texts/timeLabels";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { moveFocusByArrows } from "@/ui/kit/gestures/arrowKeys";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { usePerson } from "../bubbles/people/usePerson";
import { countByReaction, type Reactor, reactorsOf } from "../message/reactionRows";
import { ReactionPicture } from "../reactions/ReactionPicture";
import styles from "../reactions/reactions.module.css";

/**
 * The name needs both flags, contact and friend. Anyone else goes by the alias in a group, and by
 * the formatted number outside one.
 */
function reactorName(person: FriendProfile, isFromGroup?: boolean): string {
  if (person.isInMyContacts && person.imHisFriend) return person.userName;
  return isFromGroup ? person.userAlias : formatNumber(person.userNumber);
}

interface ItemProps {
  reactionRow: Reactor;
  isFromGroup?: boolean;
  messageFallbackTime?: string;
  /**
   * Undefined where reactions can't be removed; the person's own row is then plain, like the
   * others.
   */
  onRemove: (() => void) | undefined;
}

function RenderReactionItem({
  reactionRow,
  isFromGroup,
  messageFallbackTime,
  onRemove,
}: ItemProps) {
  const { sender, emoji } = reactionRow;
  const person = usePerson(sender);
  // Nothing is drawn while there is no profile. The return stands after usePerson, because hooks
  // must run in each rendering.
  if (!person) return null;

  const isMe = sender === currentUserNumber();
  const isRemovable = isMe && onRemove !== undefined;
  // With ||, an empty time also falls back to the message's time. If both are missing, the note
  // about the time is left out of the date formatting altogether.
  const time = reactionRow.time || messageFallbackTime;
  const notes = notesText(
    time && formatReactionDateTime(time),
    isRemovable && translateText("TAP_TO_REMOVE_REACTION"),
  );
  const content = (
    <>
      <span data-testid="friendsComponent_View_6">
        <FirstCharComponent user={person} size={45} isFromGroup={isMe || isFromGroup} />
      </span>
      <span className="grow">
        <b className="one-line">{isMe ? translateText("YOU") : reactorName(person, isFromGroup)}</b>
        <small>{notes}</small>
      </span>
      <ReactionPicture emoji={emoji} size={26} />
    </>
  );
  return (
    <li>
      {isRemovable ? (
        <button type="button" className={styles.reactor} onClick={onRemove}>
          {content}
        </button>
      ) : (
        <div className={styles.reactor}>{content}</div>
      )}
    </li>
  );
}

/**
 * A reaction is tied to its message by the conversation and the message's created, which serves as
 * messageId. The writes run side by side; if one fails, the promise rejects, but the others are
 * not called back.
 */
function storeRows({ conversationId, created }: MessageRecord, reactors: Reactor[]) {
  return Promise.all(
    reactors.map(({ sender, emoji }) =>
      dbService.addOrUpdateReaction({
        conversationId,
        messageId: created,
        sender,
        receiver: undefined,
        emoji,
        messageReactions: undefined,
        created: undefined,
        time: undefined,
        reactionFor: undefined,
      }),
    ),
  );
}

/** Who reacted to a message, as things stood when it opened. */
export function ReactionModal(props: PropsOfModal<"ReactionModal">) {
  const { message, isFromGroup, dbReactionRows = [], onRemove, callBack } = props;
  // Kept in state for two reasons: the list stays as it was at opening, and the array keeps its
  // identity, so the effect below doesn't write again with each rendering.
  const [reactors] = useState(() => reactorsOf(dbReactionRows, props.reactions));
  /** The reaction whose tab is chosen; empty for all of them. */
  const [tab, setTab] = useState("");
  // A boolean, because the default [] is a new array at each rendering and would set off the
  // effect each time if it were a dependency.
  const isUnlisted = dbReactionRows.length === 0;

  useEffect(() => {
    if (message && isUnlisted) inBackground("Listing reactions", storeRows(message, reactors));
  }, [message, isUnlisted, reactors]);

  // Closes first, then removes, so the list doesn't have to follow the change.
  function removeMine(): void {
    callBack();
    onRemove?.();
  }

  // The empty string stands for all reactions and matches the first value of tab, so the full list
  // is open at the start. With two reactions of one kind and one of another, the counts are 3 for
  // all, then 2 and 1 for the kinds.
  const tabs = [["", reactors.length] as const, ...countByReaction(reactors)];
  return (
    <>
      <h2 className="unseen">{translateText("REACTIONS")}</h2>
      <div className={styles.header}>
        <div
          role="tablist"
          className={styles.tabs}
          onKeyDown={(event) => moveFocusByArrows(event, "x")}
        >
          {tabs.map(([emoji, count]) => (
            <button
              key={emoji}
              type="button"
              role="tab"
              aria-selected={emoji === tab}
              onClick={() => setTab(emoji)}
            >
              {emoji ? <ReactionPicture emoji={emoji} size={20} /> : translateText("ALL_REACTIONS")}
              {` (${count})`}
            </button>
          ))}
        </div>
        <IconButton name="Cross-01" size={20} label={translateText("CLOSE")} onClick={callBack} />
      </div>
      <ul>
        {reactors
          .filter(({ emoji }) => !tab || emoji === tab)
          .map((reactor) => (
            <RenderReactionItem
              key={reactor.sender}
              reactionRow={reactor}
              isFromGroup={isFromGroup}
              messageFallbackTime={message?.time}
              onRemove={onRemove && removeMine}
            />
          ))}
      </ul>
    </>
  );
}
