/** The accounts that this phone remembers, and the ways from the signed-in one to another. */

import { currentUserNumber } from "@/core/account";
import { isConcealing } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { mayBeNamed } from "@/core/knownAccounts";
import { navigationEmit, Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { appStore, removeAllToast, updateCallLogsCount } from "@/core/store";
import { dbService } from "@/db";
import type { RememberedAccountRecord } from "@/db/accounts/rememberedRow";
import { isSureToLeave } from "../dialogs/askToLeave";
import { isHeldByCall } from "../dialogs/heldByCall";
import { openAccount } from "./openAccount";
import { closePanels } from "./panels";

export type ListedAccount = Partial<RememberedAccountRecord> &
  Pick<RememberedAccountRecord, "userNumber" | "userName">;

export function signedInAccount(): ListedAccount {
  const { userName, imageUrl, thumbLocalUrl } = corvelService.get();
  return {
    userNumber: currentUserNumber(),
    userName: userName ?? "",
    imageUrl: imageUrl ?? "",
    thumbLocalUrl: thumbLocalUrl ?? "",
  };
}

/**
 * Whoever has typed its decoy PIN may have made an account of his own since. A number beside this one would tell him that it
 * isn't empty.
 */
const wasShownEmpty = ({ userNumber }: ListedAccount) => prefs.SHOWN_EMPTY.of(userNumber).get();

/** The signed-in account first, then the others by name. Never rejects. */
export async function listAccounts(): Promise<ListedAccount[]> {
  const remembered = (await dbService.getRememberdAccounts()).filter(mayBeNamed);
  const own = signedInAccount();
  const others = remembered.filter(({ userNumber }) => userNumber !== own.userNumber);
  return [
    own,
    ...others.map((other) => (wasShownEmpty(other) ? { ...other, unreadCount: 0 } : other)),
  ];
}

/**
 * Unread messages of the other accounts that nobody has been shown yet. The signed-in one's entry still
 * has the count from before it signed in.
 */
export async function countUnseen(): Promise<number> {
  const accounts = (await dbService.getLastFiveRememberdAccount()).filter(mayBeNamed);
  return accounts
    .filter(({ userNumber, isCountSeen }) => !isCountSeen && userNumber !== currentUserNumber())
    .filter((account) => !wasShownEmpty(account))
    .reduce((sum, { unreadCount }) => sum + unreadCount, 0);
}

function beginSwitch(): void {
  globalState.isSwitchingAccount = true;
  appStore.dispatch(removeAllToast());
  appStore.dispatch(updateCallLogsCount({ count: 0 }));
}

/** The present account stays signed in until the server has accepted the other. */
export async function switchTo(account: ListedAccount): Promise<void> {
  if (isHeldByCall("CANNOT_SWITCH_ACCOUNT")) return;
  closePanels();
  const leaving = currentUserNumber();
  if (account.userNumber === leaving || !(await isSureToLeave())) return;
  beginSwitch();
  globalState.isSwitchingFrom = leaving;
  openAccount(account);
}

export async function addAccount(): Promise<void> {
  if (isHeldByCall("CANNOT_SWITCH_ACCOUNT")) return;
  closePanels();
  if (!(await isSureToLeave())) return;
  beginSwitch();
  navigationEmit({ type: "navigate", routeName: Screens.initSelectionPage });
}

export interface SwitchPanelProps {
  onAccSelect(account: ListedAccount): void;
  addNewAccount(): void;
  onClose(how: "CLOSE"): void;
  settingNavigation(): void;
}

export async function markCountsSeen(): Promise<void> {
  if (isConcealing()) return;
  await dbService.updateRememberAccountCountSeen();
  emitLocalEvent(EListners.rememberedAccountCountListner);
}
