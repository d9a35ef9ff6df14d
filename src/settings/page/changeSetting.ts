import { isRefused } from "@/api/errors";
import { failWhileConcealing } from "@/api/requests/userForms";
import { sendUntilDecided } from "@/api/undecided";
import { alertService, showMessage } from "@/core/alerts";
import { isConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { logFailure } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";
import { isDiskFull } from "@/device/errors";
import { withMainSpinner } from "@/services/device/spinner";
import { changeAndTellFriends } from "@/services/session/announce";
import { changeOwnSettings, followIfUndecided } from "@/services/session/serverCopy";
import { attempt } from "@/ui/kit/attempt";

export interface SettingChange {
  /** Asks the server, and rejects when it refuses. Names the value itself, so that it can be repeated. */
  send(): Promise<unknown>;
  /** Stores and announces what the server has accepted. */
  apply(): unknown;
  /** Says that it worked. */
  confirms?: boolean;
  /** Leaves the screen free while the server is asked. */
  isQuiet?: boolean;
  /** For a setting that friends' phones keep too: says in the server's log why they are told. */
  toldAs?: string;
  /** What a refusal is told with, in place of the usual alert. */
  refusal?: TextKey;
}

/** In the empty app that a decoy PIN opens, every failure is that of a dead line. */
export function tellNotSaved(error?: unknown): void {
  if (isDiskFull(error) && !isConcealing()) {
    alertService.show(translateText("SETTINGS_NOT_SAVED"));
    return;
  }
  alertService.show(translateText("TOO_MANY_REQUEST_ALERT_DESCRIPTION"), {
    title: translateText("TOO_MANY_REQUEST_ALERT"),
  });
}

/** For a change that is stored on this phone first, and fails only if the phone can't store it. */
export function attemptHere(what: string, work: () => Promise<unknown>): Promise<void> {
  return attempt(what, work, (_, error) => tellNotSaved(error));
}

/**
 * Changes a setting that the server keeps. Resolves with whether the change holds, and has said so if
 * it doesn't. While the app conceals, the real account is out of reach, as without a connection.
 */
export async function changeSetting(change: SettingChange): Promise<boolean> {
  const { send, apply, confirms, isQuiet, toldAs, refusal } = change;
  const isSameAccount = watchAccount();
  const save = () =>
    changeOwnSettings(async () => {
      await sendUntilDecided(send);
      if (isSameAccount()) await apply();
      return isSameAccount();
    });
  const saveAndTell = () => (toldAs ? changeAndTellFriends(save, toldAs) : save());
  try {
    failWhileConcealing();
    if (!(await (isQuiet ? saveAndTell() : withMainSpinner(saveAndTell)))) return false;
    if (confirms) showMessage(translateText("PRIVACY_UPDATED"), "success");
    return true;
  } catch (error) {
    logFailure("Changing a setting", error);
    if (!isSameAccount()) return false;
    if (refusal && isRefused(error)) alertService.show(translateText(refusal));
    else tellNotSaved(error);
    // Where friends are to be told, the code that tells them asks the server itself.
    if (!toldAs) followIfUndecided(error);
    return false;
  }
}
