/*
 * Draws the header's account button: portrait, name and formatted number of the given user, with a
 * count of what is unseen. The hook for the switch panel supplies both that count and the function
 * that opens the panel on a click. A missing number is formatted as empty text.
 */
import { shortCount, useSwitchPanel } from "@/account/switch/useSwitchPanel";
import { useIsConcealing } from "@/core/appLock";
import type { Corvel } from "@/core/corvel";
import { translateText } from "@/core/texts";
import { AccountAvatar } from "@/ui/kit/avatar/Avatar";
import { Icon } from "@/ui/kit/icons/Icon";
import { Badge } from "@/ui/kit/marks/Badge";
import { formatNumber } from "@/wire/numbers";
import styles from "./header.module.css";

/** Who is signed in, and the way to the other accounts. It looks the same while concealing. */
export function AccountSummary({ user }: { user: Corvel }) {
  const { unseen, open } = useSwitchPanel("SwitchModal");
  // The hook stands before the comparison because it has to run on each render; behind `unseen > 0
  // &&` it would be skipped at zero. The result is a boolean, so a count of 0 draws nothing
  // instead of a stray "0".
  const showsCount = !useIsConcealing() && unseen > 0;
  return (
    <button
      type="button"
      aria-haspopup="dialog"
      data-testid="accountSwitch"
      className={styles.account}
      onClick={open}
    >
      <span className="unseen">{translateText("SIGNED_IN_AS")}</span>
      <AccountAvatar user={user} size={40} className={styles.portrait} />
      <span className={styles.accountLines}>
        <b className="one-line">{user.userName}</b>
        <span>
          <span className="one-line">
            {translateText("QUON_LABEL")}{" "}
            <span className="quon">{formatNumber(user.userNumber ?? "")}</span>
          </span>
          <Icon name="caret-down" size={12} />
        </span>
      </span>
      {showsCount && <Badge count={shortCount(unseen)} className={styles.unseenCount} />}
    </button>
  );
}
