import { translateText } from "@/core/texts";
import { liftBlock } from "@/services/contacts/blocking";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { PersonWithButton } from "../list/PersonWithButton";

export type BlockedEntry = Pick<FriendProfile, "userAlias" | "userNumber">;

interface BlockedContactProps {
  user: BlockedEntry;
  onUnblocked?: () => void;
}

export function BlockedContact({ user, onUnblocked }: BlockedContactProps) {
  const { userAlias, userNumber } = user;
  const alias = userAlias.replaceAll(" ", "") === userNumber ? "" : userAlias;

  async function unblock(): Promise<void> {
    if (await liftBlock(user)) onUnblocked?.();
  }

  return (
    <PersonWithButton
      user={{ userNumber, userName: alias, userAlias: alias }}
      name={alias}
      aria-label={translateText("UNBLOCK_NAMED", alias || formatNumber(userNumber))}
      onClick={unblock}
    >
      {translateText("UNBLOCK")}
    </PersonWithButton>
  );
}
