/*
 * Draws one row of a share picker: an avatar, one or two lines of text and a selection mark. A
 * person's lines come from `linesOf`, while a group or the note to self gets just its name. The
 * row keeps no state: whoever renders it passes in the selection and receives the target through
 * `onPress`, unless a group refuses the message first.
 */
import type { ReactNode } from "react";
import { alertService } from "@/core/alerts";
import { ifTechSupport } from "@/core/helpers/people";
import { translateText } from "@/core/texts";
import { displayName } from "@/ui/home/partner";
import { FirstCharComponent, GroupAvatar, NoteToSelfAvatar } from "@/ui/kit/avatar/Avatar";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { ListRow } from "@/ui/kit/rows/ListRow";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "../share.module.css";
import { refusalOfGroup } from "./refusal";
import { nameOfTarget, type Target } from "./target";

const AVATAR_SIZE = 45;

export function TargetAvatar({ target, size }: { target: Target; size: number }) {
  if (target.kind === "person") return <FirstCharComponent user={target.friend} size={size} />;
  if (target.kind === "group") return <GroupAvatar group={target.group} size={size} />;
  return <NoteToSelfAvatar size={size} />;
}

/** Lays the selection mark over the end of a row. */
export function Marked({ isSelected, children }: { isSelected: boolean; children: ReactNode }) {
  return (
    <div className={styles.marked}>
      {children}
      <AnimatedRadioButton isSelected={isSelected} className={styles.mark} />
    </div>
  );
}

/** The second line tells two people of one name apart. */
function linesOf(friend: FriendProfile): { title: ReactNode; subtitle?: ReactNode } {
  const { userNumber, userAlias, isInMyContacts, hideQuon: showsNumber } = friend;
  const name = displayName(friend, userNumber);
  if (ifTechSupport(userNumber)) return { title: userAlias };
  // False when the alias is empty or equals the shown name, so one name isn't printed twice.
  const ownName = userAlias !== name && userAlias;
  if (isInMyContacts) {
    const number = <span className="quon">{formatNumber(userNumber)}</span>;
    // A contact saved as "Ann" with the alias "annie" gets the number below her name if it may be
    // shown, else "annie".
    return { title: name, subtitle: showsNumber ? number : ownName };
  }
  const subtitle = translateText("NOT_IN_YOUR_CONTACTS");
  // Without a number to show, the alias alone stands as the title, since `displayName` was given
  // that number to work with.
  if (!showsNumber) return { title: <i>{userAlias}</i>, subtitle };
  const title = (
    <>
      {name} {ownName && <i>({ownName})</i>}
    </>
  );
  return { title, subtitle };
}

interface RowProps {
  target: Target;
  isItemSelected: boolean;
  onPress(target: Target): void;
}

export function ShareMediaComponent({ target, isItemSelected, onPress }: RowProps) {
  function press(): void {
    // False for anyone but a group and null for a group that may be written to; both let the press
    // through. A refused group shows its reason and never reaches `onPress`.
    const refusal = target.kind === "group" && refusalOfGroup(target.group);
    if (refusal) alertService.show(refusal);
    else onPress(target);
  }

  return (
    <Marked isSelected={isItemSelected}>
      <ListRow
        {...(target.kind === "person" ? linesOf(target.friend) : { title: nameOfTarget(target) })}
        leading={<TargetAvatar target={target} size={AVATAR_SIZE} />}
        aria-pressed={isItemSelected}
        data-testid={`shareMediaComponent_${target.chatId}`}
        onClick={press}
      />
    </Marked>
  );
}
