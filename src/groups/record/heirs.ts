/** Whom the last admin has left a group to, and how he learns of it. */
import { currentUserNumber } from "@/core/account";
import { mayShowChats, subscribeToLock } from "@/core/appLock";
import { prefs } from "@/core/prefs";
import { sayUntilClosed } from "@/core/store";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";

/**
 * To be called before the group's row names the new admin: from then on nobody can tell that he has
 * inherited it.
 */
export function noteInheritance(groupId: string, groupName: string, account: string): void {
  const noted = prefs.INHERITED_GROUPS.of(account);
  noted.set({ ...noted.get(), [groupId]: groupName });
}

function forgetInheritance(groupId: string, account: string): void {
  const noted = prefs.INHERITED_GROUPS.of(account);
  const { [groupId]: _told, ...others } = noted.get();
  noted.set(others);
}

/**
 * Most who inherit a group learn of it as they come back, which is behind the lock. Until they have
 * closed the notice it comes again, also after a restart or a change of account.
 */
export function greetHeir(account = currentUserNumber()): void {
  const noted = Object.entries(prefs.INHERITED_GROUPS.of(account).get());
  if (noted.length === 0 || account !== currentUserNumber()) return;
  if (!mayShowChats()) {
    const stop = subscribeToLock(() => {
      stop();
      greetHeir(account);
    });
    return;
  }
  for (const [groupId, name] of noted) {
    const isHere = dbService.getChatDetailsInPrefrences(groupId, account) !== null;
    const forget = () => forgetInheritance(groupId, account);
    if (isHere) sayUntilClosed(translateText("NOW_ADMIN_OF_GROUP", String(name)), forget);
    else forget();
  }
}
