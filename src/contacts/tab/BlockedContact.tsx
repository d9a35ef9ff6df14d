import { translateText } from "@/core/texts";
import { liftBlock } from "@/services/contacts/blocking";
import { FirstCharComponent } from "@/ui/kit/avatar/Avatar";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import styles from "./tab.module.css";

export type BlockedEntry = Pick<FriendProfile, "userAlias" | "userNumber">;

interface BlockedContactProps {
  user: BlockedEntry;
  onUnblocked?: () => void;
}

export function BlockedContact({ user, onUnblocked }: BlockedContactProps) {
  const { userAlias, userNumber } = user;
  const number = formatNumber(userNumber);
  const alias = userAlias.replaceAll(" ", "") === userNumber ? "" : userAlias;

  async function unblock(): Promise<void> {
    if (await liftBlock(user)) onUnblocked?.();
  }

  return (
    <div className={styles.blocked}>
      <FirstCharComponent user={{ userNumber, userName: alias, userAlias: alias }} size={45} />
      <div className="grow">
        {alias && <p className={styles.name}>{alias}</p>}
        <p className={styles.number}>{number}</p>
      </div>
      <AppButton
        variant="soft"
        compact
        aria-label={translateText("UNBLOCK_NAMED", alias || number)}
        onClick={unblock}
      >
        {translateText("UNBLOCK")}
      </AppButton>
    </div>
  );
}
