/*
 * Draws one account as a single wide button with avatar, name and number. It keeps no state and
 * shows the number as given: how much of it is masked is settled by the caller.
 */
import { translateText } from "@/core/texts";
import { AccountAvatar } from "@/ui/kit/avatar/Avatar";
import type { AvatarOwner } from "@/ui/kit/avatar/avatarRules";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./quickLogin.module.css";

interface AccountBarProps {
  user: AvatarOwner;
  /** As much of the Quon as may be shown. */
  number: string;
  onPress: () => void;
}

export function AccountBar({ user, number, onPress }: AccountBarProps) {
  // Avatar and visible name are hidden from screen readers, since the unseen text already says the
  // name. The number is set left to right, so that its groups keep their order in right-to-left
  // languages.
  return (
    <button type="button" className={styles.bar} onClick={onPress}>
      <span aria-hidden data-testid="accounts_View_3">
        <AccountAvatar user={user} size={50} />
      </span>
      <span className="unseen">{translateText("LOG_IN_AS", user.userName ?? "")}</span>
      <span className="grow" data-testid="accounts_View_4">
        <b aria-hidden className="one-line" data-testid="accounts_Text_3">
          {user.userName}
        </b>
        <span dir="ltr" className={styles.number} data-testid="accounts_Text_4">
          {number}
        </span>
      </span>
      <span className={styles.arrow} data-testid="accounts_View_5">
        <Icon name="Back-01" />
      </span>
    </button>
  );
}
