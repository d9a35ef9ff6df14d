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
import { device } from "@/device";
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
  if (isInCall() || !(await isSending())) return true;
  return plainAlerts.ask({
    title: "Yarvo",
    message: translateText("UNSENT_GOES_LATER"),
    confirmText: translateText("ALERT21"),
  });
}

/** The app is in no store: it fetches the newest release itself, and starts it. */
export async function redirectToStore(): Promise<void> {
  async function fetching(): Promise<true> {
    const fetched = device.screen.fetchRelease();
    await withDeadline(fetched, RELEASE_LIMIT_MS, "Fetching the newest release");
    return true;
  }
  try {
    if (!isInCall() && !(await untilCancelled(fetching))) return;
  } catch (error) {
    return alertFailure("Updating", error);
  }
  if (!(await isSureToRestart())) return;
  // A call may have come meanwhile.
  if (isInCall()) plainAlerts.show(translateText("CANNOT_UPDATE_DURING_CALL"));
  else restartApp();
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
    if (await isSending()) words.push(translateText("UNSENT_GOES_LATER"));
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
