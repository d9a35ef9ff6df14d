import type { MouseEvent } from "react";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { AnimatedRadioButton } from "@/ui/kit/fields/AnimatedRadioButton";
import { ListRow } from "@/ui/kit/rows/ListRow";
import type { FriendProfile } from "@/wire/records/friend";

interface ContactChoiceProps {
  user: FriendProfile;
  isSelected: boolean;
  subtitle?: string | undefined;
  /** The contact can't be chosen, so there is no mark either. */
  disabled?: boolean;
  onClick(event: MouseEvent): void;
  "data-testid"?: string;
}

export const nameOfChoice = (user: FriendProfile) => user.userName || user.userAlias;

/** A contact who can be chosen, and whether he is. */
export function ContactChoice({ user, isSelected, subtitle, ...row }: ContactChoiceProps) {
  const name = nameOfChoice(user);
  return (
    <ListRow
      {...row}
      leading={<FirstCharComponent user={user} />}
      title={name}
      // Strangers go by their number.
      subtitle={subtitle === name ? undefined : subtitle}
      choice={!row.disabled && <AnimatedRadioButton isSelected={isSelected} />}
      aria-pressed={isSelected}
    />
  );
}
