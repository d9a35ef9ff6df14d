import { alertFailure } from "@/api/tellFailure";
import { plainAlerts, showMessage } from "@/core/alerts";
import { withDeadline } from "@/core/async/deadline";
import { EListners } from "@/core/channels";
import { socketEmitter } from "@/core/commands";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { callState, isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { isDiskFull } from "@/device/errors";
import { ECallConfigEventAction } from "@/wire/enums";
import { untilCancelled } from "../device/spinner";
import { servicePorts } from "../ports";
import { noteNextLock } from "../security/nextLock";
import { isSending } from "./sending";

/** On a slower line the browser goes on fetching, and the next try finds more of it. */
const RELEASE_LIMIT_MS = 60_000;

export function quickRestart(): void {
  socketEmitter({ type: "disconnectSocket" });
  prefs.BUNDLE_RESTARTED.set(true);
  noteNextLock();
  inBackground("Restarting", device.screen.restart());
}

/** Ends a running call and starts the app anew behind its splash. */
export function restartApp(): void {
  emitLocalEvent(EListners.callListners, { action: ECallConfigEventAction.signOutDuringACall });
  servicePorts.showSplash();
  quickRestart();
}

/** After a restart, a file that was going up begins anew. */
async function isSureToRestart(): Promise<boolean> {
  if (isInCall() || !(await isSending("restart"))) return true;
  return plainAlerts.ask({
    title: "Yarvo",
    message: translateText("UNSENT_GOES_LATER"),
    confirmText: translateText("ALERT21"),
  });
}

/** On a full phone the copies of the database make way for it, one after the other. */
async function fetchRelease(): Promise<void> {
  try {
    await device.screen.fetchRelease();
  } catch (error) {
    if (!isDiskFull(error) || !(await dbService.giveUpCopy())) throw error;
    await fetchRelease();
  }
}

/**
 * The app is in no store: it fetches the newest release itself, and starts it. False if the phone has no room for that,
 * of which the person has been told.
 */
export async function redirectToStore(): Promise<boolean> {
  async function fetching(): Promise<true> {
    await withDeadline(fetchRelease(), RELEASE_LIMIT_MS, "Fetching the newest release");
    return true;
  }
  try {
    if (!isInCall() && !(await untilCancelled(fetching))) return true;
  } catch (error) {
    alertFailure("Updating", error);
    return !isDiskFull(error);
  }
  if (!(await isSureToRestart())) return true;
  // A call may have come meanwhile.
  if (isInCall()) plainAlerts.show(translateText("CANNOT_UPDATE_DURING_CALL"));
  else restartApp();
  return true;
}

type Refusal = "CANNOT_CHANGE_LANGUAGE" | "CANNOT_CHANGE_THEME";

/**
 * For changes that only a new start applies. A start would end a call, so during one this tells the
 * person and gives true.
 */
export function isRefusedInCall(refusal: Refusal): boolean {
  if (!isInCall() && !callState.get().isRequestingCall) return false;
  plainAlerts.show(translateText(refusal));
  return true;
}

/** Offers a restart for a choice that has been stored. A call may come before the person accepts. */
export function offerRestart(refusal: Refusal): void {
  async function offer(): Promise<void> {
    const words = [translateText("ALERT20")];
    if (await isSending("restart")) words.push(translateText("UNSENT_GOES_LATER"));
    plainAlerts.show(words.join("\n\n"), {
      buttonText: translateText("ALERT21"),
      onPress() {
        if (!isRefusedInCall(refusal)) restartApp();
      },
    });
  }
  inBackground("Offering a restart", offer());
}

/** Takes the theme picker's answer: a theme's name, or "close". */
export function handleThemCallback(choice: string): void {
  if (choice === "close") return;
  const isNew = choice !== globalState.theme;
  if (isNew && isRefusedInCall("CANNOT_CHANGE_THEME")) return;
  // Stored also if it is in force: another theme may have been chosen before, and still wait for its restart.
  prefs.colorScheme.set(choice);
  showMessage(translateText("THEME_CHANGE_SUCCESSFULLY"), "success");
  if (isNew) offerRestart("CANNOT_CHANGE_THEME");
}
