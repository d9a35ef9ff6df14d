/*
 * Draws a blocked person as a row whose button lifts the block. The name is worked out once for
 * both the row and the button's spoken label, where the formatted number steps in if no name is
 * left.
 */
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { liftBlock } from "@/services/contacts/blocking";
import { formatNumber } from "@/wire/numbers";
import type { FriendProfile } from "@/wire/records/friend";
import { PersonWithButton } from "../list/PersonWithButton";

export type BlockedEntry = Pick<FriendProfile, "userAlias" | "userNumber"> & {
  userName?: string;
};

interface BlockedContactProps {
  user: BlockedEntry;
  onUnblocked?: () => void;
}

/** As saved, or else as they call themselves. Empty when only the number is known. */
function nameOf({ userName = "", userAlias, userNumber }: BlockedEntry): string {
  // A name that merely repeats the number is passed over: "555 666 777" without its spaces equals
  // 555666777, so the alias is tried next.
  const isNumber = (name: string) => name.replaceAll(" ", "") === userNumber;
  return [userName, userAlias].find((name) => name && !isNumber(name)) ?? "";
}

export function BlockedContact({ user, onUnblocked }: BlockedContactProps) {
  const { userNumber } = user;
  const name = nameOf(user);
  const color = dbService.getFriendInPreferences(userNumber)?.color;

  async function unblock(): Promise<void> {
    // A block that wasn't lifted leaves the caller's search as it is.
    if (await liftBlock(user)) onUnblocked?.();
  }

  return (
    <PersonWithButton
      user={{ userNumber, userName: name, userAlias: name, color }}
      name={name}
      aria-label={translateText("UNBLOCK_NAMED", name || formatNumber(userNumber))}
      onClick={unblock}
    >
      {translateText("UNBLOCK")}
    </PersonWithButton>
  );
}
