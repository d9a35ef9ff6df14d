import { currentUserNumber } from "@/core/account";
import { endOutsideDecoy } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { globalState } from "@/core/globalState";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs, secrets } from "@/core/prefs";
import { syncLoadingState } from "@/core/store";
import { dbService } from "@/db";
import { getChatsForActiveTab } from "@/messaging/chats/tabs";
import { emitUserDetail } from "@/messaging/friends/ownDetails";
import { getInAppUpdateStatus } from "@/services/server/updates";
import { endAccountSwitch } from "../../switch/endAccountSwitch";

type FirstScreen = "messages" | "syncLoading" | "twoFactorVerification";

export function resolveSyncRoute(hasConversations: boolean): FirstScreen {
  const progress = prefs.REQUIRE_FRIENDS_V8.of(currentUserNumber()).get();
  return hasConversations && !progress.syncCompletion ? Screens.syncLoading : Screens.messages;
}

/** The chat list reads its own when these are missing. */
function readFirstChats(account: string) {
  const reading = dbService
    .setUserAllConversation(account)
    .then(() => getChatsForActiveTab(globalState.activeTab));
  return tolerate("Reading the first chats", reading, null);
}

/**
 * Whether the person has first to decide about a stored backup. Its page connects and finishes the
 * sign-in afterwards: what came in before a restore would be lost to it.
 */
export async function stopsForRestore(resume: "login" | "switch"): Promise<boolean> {
  const isSameAccount = watchAccount();
  const asked = backupEngine.ask((backup) => backup.stopsForRestore());
  // Whoever has typed a decoy PIN meanwhile would be led away from where he is.
  const isOffered = await endOutsideDecoy(tolerate("Looking for a backup", asked));
  if (!isOffered || !isSameAccount()) return false;
  navigationEmit({ type: "reset", routeName: Screens.RestoreBackupScreen, params: { resume } });
  return true;
}

async function tellOfNewKey(account: string, isCodeOwed: boolean): Promise<void> {
  await emitUserDetail({ updatedBy: "loginQuon" });
  // Until the code is given, the server drops what friends are told.
  if (!isCodeOwed) await secrets.pendingKeypair.of(account).remove();
}

/** Leaves the sign-in screens for good, unless another account has signed in since. */
export async function finishLogin(account: string, routeName: FirstScreen): Promise<void> {
  if (currentUserNumber() !== account) return;
  // Told at once: what friends write before they know the new key can't be read here.
  if (globalState.emitGroupKeyChange) {
    const isCodeOwed = routeName === Screens.twoFactorVerification;
    inBackground("Telling friends of the new key", tellOfNewKey(account, isCodeOwed));
  }
  if (routeName === Screens.syncLoading) syncLoadingState.expect();
  else syncLoadingState.reset();
  const chats = routeName === Screens.twoFactorVerification ? null : await readFirstChats(account);
  if (currentUserNumber() !== account) return;

  const user = corvelService.get();
  const source = user.isTwoFactorSource ?? "";
  const phone = (source === "phone" ? user.phoneNumber : user.email) ?? "";
  navigationEmit({ type: "reset", routeName, params: { isFromLogin: true, phone, source, chats } });
  if (globalState.isSwitchingAccount) inBackground("Checking for updates", getInAppUpdateStatus());
  endAccountSwitch();
}
