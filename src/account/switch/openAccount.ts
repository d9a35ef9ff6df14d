import { navigationEmit, Screens } from "@/core/navigation";
import type { RememberedAccountRecord } from "@/db/accounts/rememberedRow";
import { isHeldByCall } from "../dialogs/heldByCall";

export type AccountToOpen = Partial<RememberedAccountRecord> & {
  /** The whole record, where the account comes from the last-account block. */
  userInfo?: RememberedAccountRecord;
};

/** Starts the quick login. An account that comes without its password is asked for its PIN first. */
export function openAccount(user: AccountToOpen, rememberAccount?: boolean): void {
  if (isHeldByCall("CANNOT_SWITCH_ACCOUNT")) return;
  navigationEmit({
    type: "reset",
    routeName: Screens.initSelectionPage,
    params: { user, isFromSettings: true, rememberAccount },
  });
}
