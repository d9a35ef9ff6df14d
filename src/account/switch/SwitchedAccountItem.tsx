/*
 * Draws one account as a button that chooses it, inside a row that can be swiped to remove it.
 * Whether the account is the signed-in one decides how much of its number is shown, whether it has
 * a tick and whether it can be swiped away. The compact form differs in size and in the text
 * around the number.
 */
import { currentUserNumber } from "@/core/account";
import { translateText } from "@/core/texts";
import { AccountAvatar } from "@/ui/kit/avatar/Avatar";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import { Badge } from "@/ui/kit/marks/Badge";
import { type SwipeAction, SwipeRow } from "@/ui/kit/rows/SwipeRow";
import { formatNumber, maskedNumber } from "@/wire/numbers";
import { askToRemoveAccount } from "../dialogs/removeAccount";
import type { ListedAccount } from "./accounts";
import styles from "./switch.module.css";
import { shortCount } from "./useSwitchPanel";

interface AccountItemProps {
  item: ListedAccount;
  onAccSelect: (account: ListedAccount) => void;
  /** The compact form, which can't be removed. */
  fromHomeScreen?: boolean;
  /**
   * Called only after a removal has gone through the question, so that the owner of the list can
   * drop the entry.
   */
  onRemoved?: () => void;
}

export function SwitchedAccountItem(props: AccountItemProps) {
  const { item, fromHomeScreen } = props;
  // The count is optional in a `ListedAccount`, and the signed-in account's entry is built without
  // one, so a missing count is taken as 0 and shows no badge.
  const { userNumber, userName, unreadCount = 0 } = item;
  const isSignedIn = userNumber === currentUserNumber();
  // Masked, since anybody can make an account here and look at the list.
  const number = isSignedIn ? formatNumber(userNumber) : maskedNumber(userNumber);

  const remove: SwipeAction = {
    label: translateText("DELETE"),
    icon: "Delete-01",
    color: "var(--swipe-terminate)",
    // `onRemoved` is left out if the person declines, and the row stays.
    async onPress() {
      if (await askToRemoveAccount(userNumber)) props.onRemoved?.();
    },
  };

  // The swipe is off for the signed-in account and in the compact form; the remove action is
  // passed in either way.
  return (
    <SwipeRow label={userName} actions={[remove]} disabled={isSignedIn || fromHomeScreen}>
      <button
        type="button"
        aria-current={isSignedIn}
        className={classNames(styles.row, fromHomeScreen && styles.compact)}
        onClick={() => props.onAccSelect(item)}
      >
        <AccountAvatar user={item} size={fromHomeScreen ? 37 : 44} />
        <span className="grow">
          <b className="one-line">{userName}</b>
          <small className="quon">
            {fromHomeScreen ? translateText("QUON_LINE", number) : number}
          </small>
        </span>
        {unreadCount > 0 && <Badge count={shortCount(unreadCount)} />}
        {isSignedIn && <Icon name="checkmark-circle" size={24} className={styles.tick} />}
      </button>
    </SwipeRow>
  );
}
