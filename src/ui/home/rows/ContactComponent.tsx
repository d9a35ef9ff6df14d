/*
 * Draws a person as a row that can be pressed, for plain lists as well as for choosing people. The
 * lines under the name appear only when there is something to say, and a press hands the person
 * and the pressed element to the caller.
 */
import { useState } from "react";
import { translateText } from "@/core/texts";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { formatNumber } from "@/wire/numbers";
import { type FriendProfile, refusesFirstMessage } from "@/wire/records/friend";
import styles from "./rows.module.css";

interface ContactProps {
  item: FriendProfile;
  /** A card is being sent: people who wouldn't get it can't be picked. */
  shareThisContact?: boolean;
  /** Given only where the row is a choice. */
  isSelected?: boolean;
  onPress: (item: FriendProfile, button: Element) => void;
}

/**
 * Either a block by the friend or a refusal of first messages is enough.
 */
function refusesMe(friend: FriendProfile): boolean {
  return friend.isBlockedByFriend || refusesFirstMessage(friend);
}

export function ContactComponent({
  item,
  shareThisContact = false,
  isSelected,
  onPress,
}: ContactProps) {
  // Worked out once when the row mounts, so the row doesn't switch between enabled and disabled
  // while it is on screen. Later changes to the item aren't picked up.
  const [isNotAccepting] = useState(() => shareThisContact && refusesMe(item));
  // Despite its name, the flag is on while the number may be shown.
  const showsNumber = item.isInMyContacts && item.hideQuon;
  // A contact whose number isn't shown, outside of sharing, gives false three times and so gets no
  // subtitle at all.
  const hasLines = showsNumber || !item.isInMyContacts || isNotAccepting;
  return (
    <ListRow
      data-testid={`contactsComponent_${item.userNumber}`}
      className={styles.contact}
      disabled={isNotAccepting}
      aria-pressed={isSelected}
      leading={<FirstCharComponent user={item} size={45} />}
      title={item.userName}
      subtitle={
        hasLines && (
          <span className={styles.contactLines}>
            {showsNumber && <span className="quon">{formatNumber(item.userNumber)}</span>}
            {!item.isInMyContacts && translateText("NOT_IN_YOUR_CONTACTS")}
            {isNotAccepting && (
              <small className="one-line">{translateText("NOT_ACCEPTING_REQUEST")}</small>
            )}
          </span>
        )
      }
      onClick={({ currentTarget }) => onPress(item, currentTarget)}
    />
  );
}
