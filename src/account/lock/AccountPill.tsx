import { AccountAvatar } from "@/ui/kit/avatar/Avatar";
import type { AvatarOwner } from "@/ui/kit/avatar/avatarRules";
import styles from "./AccountPill.module.css";

/** Whose PIN is asked for, with no more of the Quon than its last three digits. */
export function AccountPill({ user, id }: { user: AvatarOwner; id?: string }) {
  return (
    <div id={id} className={styles.pill}>
      <AccountAvatar user={user} size={40} />
      <div className="grow">
        <b className="one-line">{user.userName}</b>
        <span className="quon">
          <span aria-hidden>*** *** </span>
          {user.userNumber?.slice(-3)}
        </span>
      </div>
    </div>
  );
}
