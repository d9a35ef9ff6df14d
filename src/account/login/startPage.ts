import { tolerate } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { getLastLoggedOutAccount } from "@/db/accounts/remembered";

/** The start page as the only screen, offering the account that signed out last. Never rejects. */
export async function returnToStartPage(): Promise<void> {
  const looking = getLastLoggedOutAccount();
  const lastLoggedInUser = await tolerate("Looking for the last account", looking);
  const params = lastLoggedInUser ? { lastLoggedInUser } : {};
  navigationEmit({ type: "reset", routeName: Screens.initSelectionPage, params });
}
