/*
 * Renders the head of a contact's profile: avatar, title and, where it may be shown, the number.
 * The reader's own number takes an early branch with the note-to-self avatar and no number line.
 * Both branches take their heading from the same title function, which makes the own-number check
 * itself and so also works when called from elsewhere.
 */
import { currentUserNumber } from "@/core/account";
import { isSpecialNumber } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { nameOf } from "@/ui/chat/bubbles/people/names";
import { FirstCharComponent, NoteToSelfAvatar } from "@/ui/kit/avatar/Avatar";
import { YarvoNumberFormator } from "@/ui/kit/marks/YarvoNumberFormator";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./contact.module.css";

const AVATAR_SIZE = 104;

export function titleOf(person: FriendProfile): string {
  const isMe = person.userNumber === currentUserNumber();
  return isMe ? translateText("NOTE_TO_SELF") : nameOf(person);
}

export function Identity({ person }: { person: FriendProfile }) {
  const { userNumber, hideQuon } = person;
  if (userNumber === currentUserNumber()) {
    return (
      <header className={styles.identity}>
        <NoteToSelfAvatar size={AVATAR_SIZE} />
        <h1>{titleOf(person)}</h1>
      </header>
    );
  }
  // Despite its name, `hideQuon` is true while the number may be shown.
  const showsNumber = hideQuon || isSpecialNumber(userNumber, true);
  // `dir="auto"` lets the browser take the direction from the name's own letters, so a
  // right-to-left name reads properly in a left-to-right page.
  return (
    <header className={styles.identity}>
      <FirstCharComponent user={person} size={AVATAR_SIZE} showFullImage />
      <h1 dir="auto">{titleOf(person)}</h1>
      {showsNumber && (
        <p className={styles.number}>
          {translateText("QUON")}: <YarvoNumberFormator number={userNumber} />
        </p>
      )}
    </header>
  );
}
