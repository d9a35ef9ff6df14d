import { logFailure } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { dbService } from "@/db";

/** The start page as the only screen, offering the account that signed out last. Never rejects. */
export async function returnToStartPage(): Promise<void> {
  const lastLoggedInUser = await dbService
    .getLastLoggedOutAccount()
    .catch((error: unknown) => logFailure("Looking for the last account", error));
  const params = lastLoggedInUser ? { lastLoggedInUser } : {};
  navigationEmit({ type: "reset", routeName: Screens.initSelectionPage, params });
}
