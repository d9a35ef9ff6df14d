import { currentUserNumber } from "@/core/account";
import { setPinLockShown } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { socketEmitter } from "@/core/commands";
import { writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { navigationEmit, Screens } from "@/core/navigation";
import { recordFrom } from "@/wire/json";
import { controlPorts } from "../../control/ports";

/** Work that is under way gets this long to finish, the deletion of this notice included. */
const GRACE_MS = { live: 1000, batch: 5000 };

/** Signs out an account that the server has blocked. Its chats stay on the phone. */
export async function processAdminNotice(
  content: unknown,
  account: string,
  road: keyof typeof GRACE_MS,
): Promise<void> {
  if (recordFrom(content).isBlocked !== true) return;
  writeLogToFile("Processing device blocked message");
  await delay(GRACE_MS[road]);
  if (currentUserNumber() !== account) return;

  await controlPorts.deleteRememberedAccount(account);
  await controlPorts.signoutProcess({ isSilent: true });
  navigationEmit({
    type: "reset",
    routeName: Screens.accessDenied,
    params: { userNumber: account },
  });
  // The chats go before the locks do, so that they are never uncovered.
  setPinLockShown(false);
  emitLocalEvent(EListners.passCodeSecurityListner, false);
  socketEmitter({ type: "disconnectSocket" });
}
