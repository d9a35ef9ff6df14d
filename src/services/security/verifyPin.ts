import { apiService } from "@/api";
import { RefusalError } from "@/api/errors";
import { limitText } from "@/api/refusalText";
import { alertFailure } from "@/api/tellFailure";
import { requireCurrentUser } from "@/core/account";
import { isConcealing, setConcealing, whenChatsMayShow } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { stopTellingOfChange } from "@/core/changedPin";
import { socketEmitter } from "@/core/commands";
import { type Corvel, corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { globalState } from "@/core/globalState";
import { Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import type { Typed } from "@/core/typed";
import { dbService } from "@/db";
import { createHash } from "@/wire/digest";
import { recountBadges } from "../device/badge";
import { requireErased } from "../erasing/erase";
import { judgeAtServer } from "./acceptedPin";
import {
  getReversePinApplied,
  hasOpenedEmptyApp,
  noteConcealingPin,
  openEmptyApp,
  setReversePinApplied,
  verifyPinHashed,
} from "./concealment";
import { leadOn, targetFor } from "./leadOn";
import { isForServerToJudge } from "./ownPin";
import { isDecoy, meaningOf, type PinMeaning } from "./pinMeaning";
import { applyRversePin, type PinCheckResult } from "./reversePin";

/** The server may know another PIN. The decoy PIN is this phone's own, and goes on opening the decoy. */
async function meaningOfChanged(entry: Typed, user: Corvel): Promise<PinMeaning> {
  return isDecoy(await createHash(entry), user) ? "decoy" : verifyHashedPin(entry);
}

/** Asks the server about a PIN that this phone may not know, and takes it over if it is right. */
export async function verifyHashedPin(entry: Typed): Promise<Exclude<PinMeaning, "decoy">> {
  const reply = await judgeAtServer(entry);
  if (reply.status === "error") {
    if (limitText(reply.data)) throw new RefusalError(reply.data);
    return "wrong";
  }
  if (reply.data.rpin) return "reverse";
  backupEngine.tell("Renewing the backup's keys", (backup) => backup.onPinChanged());
  return "real";
}

/** Whether the app says that this is the account's PIN. Under a decoy, nobody can try out the real one. */
export async function passesAsPin(entry: Typed): Promise<boolean> {
  if (isConcealing()) return hasOpenedEmptyApp(entry);
  if (isForServerToJudge()) return (await verifyHashedPin(entry)) === "real";
  return (await createHash(entry)) === corvelService.get().pin;
}

export function tellServerOfDecoyMode(isOn: boolean): void {
  if (isOn) prefs.isDecoyModeEnabled.set(true);
  else if (prefs.isDecoyModeEnabled.get()) {
    prefs.isDecoyModeEnabled.remove();
  } else return;
  inBackground("Reporting the mode", apiService.decoyModeEnabled(isOn));
}

function reloadShownContent(): Promise<unknown> {
  return Promise.all([dbService.getAndDispatchContacts(), recountBadges()]);
}

/** Behind the lock the account is as after a restart: the next PIN leads to its chat list, or to the decoy's. */
export function stopConcealing(): void {
  if (!isConcealing()) return;
  setConcealing(false);
  globalState.isMovedForward = false;
  socketEmitter({ type: "initSocket", payload: { initSocket: true, checkForConnection: true } });
  inBackground("Loading what was concealed", reloadShownContent());
}

/**
 * Leads to where the person was, or to the chat list. The lock is the caller's, who may have read before whether the
 * last PIN was `marked`.
 */
export async function openRealApp(marked = getReversePinApplied()): Promise<void> {
  const user = corvelService.get();
  stopConcealing();

  await leadOn(user);

  await marked;
  if (globalState.reverPinAppliedPreviosuly) {
    await tolerate("Ending the reverse mode", verifyPinHashed(false));
    inBackground("Counting the unread chats", whenChatsMayShow().then(recountBadges));
  }
}

/** What else the real PIN does, once it has opened the chat list ahead of the engines. */
export async function followRealPin(): Promise<void> {
  tellServerOfDecoyMode(false);
  await openRealApp();
}

const takeForPin = (account: string) =>
  tolerate("Noting a decoy", prefs.DECOY_TAKEN_FOR_PIN.of(account).save(true));

/** Decides what a complete entry means, and opens the app accordingly. The lock is the caller's. */
export async function verifySecurityPIN(entry: Typed): Promise<PinCheckResult> {
  const user = corvelService.get();
  const isPossible = entry.length === globalState.digitPin || user.isPinUnconfirmed;
  if (!isPossible) return { code: "undecided" };
  const account = requireCurrentUser();
  const isSameAccount = watchAccount();
  const isServerAsked = isForServerToJudge();
  const marked = getReversePinApplied();
  let meaning: PinMeaning;
  try {
    meaning = await (isServerAsked ? meaningOfChanged : meaningOf)(entry, user);
  } catch (error) {
    // After the PIN for which the decoy was taken, the phone would judge by itself.
    if (isServerAsked && isSameAccount() && prefs.DECOY_TAKEN_FOR_PIN.of(account).get()) {
      return { code: "invalid_pin" };
    }
    alertFailure("Checking the PIN", error);
    return { code: "undecided" };
  }
  if (!isSameAccount()) return { code: "undecided" };

  tellServerOfDecoyMode(meaning === "decoy");
  if (meaning === "reverse" || meaning === "decoy") await noteConcealingPin(entry);
  const target = targetFor(user);
  switch (meaning) {
    case "wrong":
      return { code: "invalid_pin" };
    case "reverse":
      return applyRversePin({ target, isReported: isServerAsked });
    case "decoy":
      // A decoy doesn't wait for a code that only a PIN chosen at the lock has made due, as `isCodeOwed` has it.
      await Promise.all([
        setReversePinApplied("decoy"),
        stopTellingOfChange(),
        isServerAsked && takeForPin(account),
        openEmptyApp(user.isPinUnconfirmed ? Screens.messages : target),
      ]);
      return { code: "empty_app" };
    case "real":
      await requireErased(account);
      if (!isSameAccount()) return { code: "undecided" };
      await openRealApp(marked);
      return { code: "move_forward" };
  }
}
