/** Whom the last admin has left a group to, and how he learns of it. */
import { currentUserNumber } from "@/core/account";
import { mayShowChats, subscribeToLock } from "@/core/appLock";
import { prefs } from "@/core/prefs";
import { sayNews } from "@/core/store";
import { translateText } from "@/core/texts";

/** To be noted before the group's row says so: from then on nobody can tell an heir. */
export function noteInheritance(groupId: string, groupName: string, account: string): void {
  const noted = prefs.INHERITED_GROUPS.of(account);
  noted.set({ ...noted.get(), [groupId]: groupName });
}

/**
 * Most who inherit a group learn of it as they come back, which is behind the lock. Whoever closes
 * the app there is told at the next start.
 */
export function greetHeir(account = currentUserNumber()): void {
  const noted = prefs.INHERITED_GROUPS.of(account);
  const groupNames = Object.values(noted.get());
  if (groupNames.length === 0 || account !== currentUserNumber()) return;
  if (!mayShowChats()) {
    const stop = subscribeToLock(() => {
      stop();
      greetHeir(account);
    });
    return;
  }
  noted.remove();
  for (const name of groupNames) {
    sayNews(translateText("NOW_ADMIN_OF_GROUP", String(name)), { hideIcon: true });
  }
}
