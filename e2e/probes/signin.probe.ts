/** The presses in the settings that lead to signing out and to another remembered account. */
import { openSignOutModal } from "@/account/dialogs/signOut";
import { openAccount } from "@/account/switch/openAccount";
import { navigationEmit, Screens } from "@/core/navigation";
import { dbService } from "@/db";

export { openSignOutModal };

export const showAccounts = () =>
  navigationEmit({ type: "navigate", routeName: Screens.AccountSelection });

export async function switchTo(userNumber: string): Promise<void> {
  openAccount({ ...(await dbService.getRememberAccount(userNumber)) });
}
