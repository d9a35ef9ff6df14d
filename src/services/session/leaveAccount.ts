import { apiService } from "@/api";
import { setHeldUp } from "@/core/appLock";
import { withDeadline } from "@/core/async/deadline";
import { dropChangedPin } from "@/core/changedPin";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs, secrets, setItemsInSharedKeyChain, TOKEN_NAMES } from "@/core/prefs";
import { EChatFilterTabs } from "@/core/state/chats";
import { dbStorage } from "@/db";
import { closeSocket } from "@/transport";
import { removeOwnStoredCalls } from "../callLogs/storedCalls";
import { clearShownContent } from "../security/shownContent";

const SERVER_LOGOUT_WAIT_MS = 3000;

async function deleteTokenCopies(): Promise<void> {
  for (const name of TOKEN_NAMES) {
    await secrets[name].erase();
    await setItemsInSharedKeyChain(name, "");
  }
}

/** On this page nobody is signed in from now on. False where that has found no room: the next start finds the account. */
export function storeSignOut(): Promise<boolean> {
  const stored = dbStorage.clearCurrentUserNumber().then(() => true);
  return tolerate("Clearing the user number", stored, false);
}

interface Leaving {
  tellServer: boolean;
  /** The account's owner has logged out, and hasn't only made way for another account. */
  isOwners: boolean;
}

/**
 * Ends the session on the server and on this device, leaving nobody signed in. What the account has
 * stored stays, but for its tokens. No failure stops it. Gives whether the next start will know of it.
 */
export async function leaveAccount({ tellServer, isOwners }: Leaving): Promise<boolean> {
  closeSocket();
  if (tellServer) {
    const loggedOut = apiService.logoutUser(isOwners ? {} : { staysHeld: true });
    const logout = withDeadline(loggedOut, SERVER_LOGOUT_WAIT_MS, "The logout");
    await tolerate("Logging out on the server", logout);
  }

  removeOwnStoredCalls();
  const tokensDropped = corvelService.set({ authToken: null, x_access_token: null });
  corvelService.clear();
  const leftForGood = storeSignOut();
  // Code that had something to send during the logout may have asked for a connection again.
  closeSocket();
  dropChangedPin();
  globalState.emitGroupKeyChange = false;
  // The page that held its owner goes as well, and would hold whoever signs in next.
  setHeldUp(false);
  prefs.app_configurations.remove();
  prefs.x_access_token.remove();
  clearShownContent();
  globalState.activeTab = EChatFilterTabs.Messages;
  await Promise.all([
    tolerate("Dropping the account's tokens", tokensDropped),
    tolerate("Deleting the tokens' copies", deleteTokenCopies()),
  ]);
  await tolerate("Emptying the record", corvelService.set({ isLoggedIn: false, userNumber: null }));
  return leftForGood;
}
