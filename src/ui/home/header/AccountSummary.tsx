import type { Corvel } from "@/core/corvel";
import { translateText } from "@/core/texts";
import { UserImageComponent } from "@/ui/kit/avatar/Avatar";
import { formatNumber } from "@/wire/numbers";
import styles from "./header.module.css";

export function AccountSummary({ user }: { user: Corvel }) {
  return (
    <div className={styles.account}>
      <UserImageComponent user={user} size={40} />
      <div className={styles.accountLines}>
        <b className="one-line">{user.userName}</b>
        <span className="one-line">
          {translateText("QUON_LABEL")}{" "}
          <span className="quon">{formatNumber(user.userNumber ?? "")}</span>
        </span>
      </div>
    </div>
  );
}
