import type { RememberedAccountRecord } from "@/db/accounts/rememberedRow";
import { TouchIDLogin } from "../login/TouchIDLogin";
import { AccountBar } from "./AccountBar";

interface LastAccountProps {
  lastUser: RememberedAccountRecord;
  onPress: () => void;
}

/** The start page's card. Its compact form, for the PIN screens, is `AccountPill`. */
export function LastAccountSubComponent({ lastUser, onPress }: LastAccountProps) {
  const masked = `*** *** ${lastUser.userNumber.slice(-3)}`;
  return (
    <div>
      <AccountBar user={lastUser} number={masked} onPress={onPress} />
      <TouchIDLogin isFromInit />
    </div>
  );
}
