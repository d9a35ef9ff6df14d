import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { mayBeNamed } from "@/core/knownAccounts";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import {
  getLastLoggedOutAccount,
  getRememberAccount,
  getRememberdAccounts,
} from "@/db/accounts/remembered";
import { takeBeginning } from "@/services/session/freshPage";

/**
 * The start page as the only screen, offering the account that signed out last, or the list of accounts in its place.
 * A page that was loaded anew goes on from there with what was chosen on the one before. Never rejects.
 */
export async function returnToStartPage(): Promise<void> {
  const { address, ...beginning } = takeBeginning();
  await showStartPage(beginning);
  if (address) inBackground("Following a link", followLink(address));
}

/** What follows links loads only once the start page is there. */
async function followLink(address: string): Promise<void> {
  const { handleOpenedLink } = await import("@/services/links/launch");
  await handleOpenedLink(address);
}

async function showStartPage(beginning: ReturnType<typeof takeBeginning>): Promise<void> {
  const { routeName, account, isPinAsked, rememberAccount } = beginning;
  const user =
    account && (await tolerate("Reading the chosen account", getRememberAccount(account)));
  if (user) {
    globalState.isSwitchingFrom = prefs.MADE_WAY.get();
    const { userNumber, userName } = user;
    const opened = isPinAsked ? { userNumber, userName, userInfo: user } : user;
    const params = { isFromSettings: true, user: opened, rememberAccount };
    return navigationEmit({ type: "reset", routeName: Screens.initSelectionPage, params });
  }

  const isListDue = !routeName && prefs.OFFERS_ACCOUNTS.get();
  if (isListDue && (await getRememberdAccounts()).some(mayBeNamed)) {
    return navigationEmit({ type: "reset", routeName: Screens.AccountSelection });
  }

  const looking = getLastLoggedOutAccount();
  const lastLoggedInUser = await tolerate("Looking for the last account", looking);
  const params = lastLoggedInUser ? { lastLoggedInUser } : {};
  navigationEmit({ type: "reset", routeName: Screens.initSelectionPage, params });
  if (routeName) navigationEmit({ type: "navigate", routeName });
}
