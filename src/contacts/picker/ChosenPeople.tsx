import { useState } from "react";
import { translateText } from "@/core/texts";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { Icon } from "@/ui/kit/icons/Icon";
import { catchSecondTap } from "@/ui/kit/layers/secondTap";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./picker.module.css";

/** People in the order of choosing. A second press on one takes him out. */
export function useChosenPeople() {
  const [people, setPeople] = useState<readonly FriendProfile[]>([]);
  const numbers = people.map(({ userNumber }) => userNumber);

  function toggle(user: FriendProfile): void {
    const others = people.filter(({ userNumber }) => userNumber !== user.userNumber);
    setPeople(others.length < people.length ? others : [...people, user]);
  }
  return { people, numbers, toggle, clear: () => setPeople([]) };
}

/** Once it has gone, the next chip is in its place, or somebody on the list. */
function Chip({ user, onRemove }: { user: FriendProfile; onRemove(): void }) {
  const name = user.userName || user.userAlias;
  return (
    <button
      type="button"
      className={styles.chip}
      aria-label={translateText("REMOVE_NAMED", name)}
      onClick={() => {
        onRemove();
        catchSecondTap();
      }}
    >
      <FirstCharComponent user={user} size={45} />
      <Icon name="close-circle" size={20} className={styles.cross} />
      <span className="one-line">{name}</span>
    </button>
  );
}

interface StripProps {
  people: readonly FriendProfile[];
  onRemove(user: FriendProfile): void;
}

/** Those chosen so far, at the foot of a picker. */
export function ChosenPeople({ people, onRemove }: StripProps) {
  if (people.length === 0) return null;
  return (
    <div className={styles.chosen} data-testid="chosenPeople">
      {people.map((user) => (
        <Chip key={user.userNumber} user={user} onRemove={() => onRemove(user)} />
      ))}
    </div>
  );
}
