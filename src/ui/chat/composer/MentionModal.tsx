/*
 * Offers the other members of a group to whoever has typed an "@". A pick is turned into a Member
 * and handed to callBack; the list doesn't close itself then, which is left to its owner.
 */
import { translateText } from "@/core/texts";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { GroupUserComponent } from "../bubbles/people/GroupUserComponent";
import { memberNameOf } from "../bubbles/people/names";
import { useChat } from "../session/context";
import styles from "../text/composer.module.css";
import { keepCaret } from "./ChatsendIcon";
import type { Member } from "./composition";

/** A member who couldn't be looked up goes by their number. */
function memberFrom(picked: FriendProfile | string): Member {
  // A bare number serves twice: as it is for userNumber, and formatted as the name that goes into
  // the text.
  return typeof picked === "string"
    ? { userNumber: picked, userName: formatNumber(picked) }
    : { userNumber: picked.userNumber, userName: memberNameOf(picked) };
}

interface MentionProps {
  callBack(member: Member): void;
  onClose(): void;
}

/** The members of a group that an "@" can name. */
export function MentionModal({ callBack, onClose }: MentionProps) {
  const me = useChat((state) => state.me);
  // Empty IDs are dropped along with the user's own, so the list may end up empty even in a group.
  const others = useChat(({ chat }) => chat.chatContainIDs).filter((id) => id && id !== me);
  // With nobody to show, there is no list to close, and the handler returns false. It has to stand
  // above the early return, because hooks must run in the same order at each drawing.
  useBackHandler(() => {
    if (others.length > 0) onClose();
    return others.length > 0;
  });
  if (others.length === 0) return null;
  return (
    <div className={styles.members} data-testid="mentionModal_View_1">
      <ul
        aria-label={translateText("MENTION_A_MEMBER")}
        data-testid="mentionModal_FlatList_1"
        onMouseDown={keepCaret}
      >
        {others.map((user) => (
          <li key={user}>
            <GroupUserComponent
              user={user}
              isLastIndex={user === others.at(-1)}
              callBack={(picked) => callBack(memberFrom(picked))}
            />
          </li>
        ))}
      </ul>
    </div>
  );
}
