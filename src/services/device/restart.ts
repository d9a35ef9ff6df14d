import { alertService, showMessage } from "@/core/alerts";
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
import { servicePorts } from "../ports";

export function quickRestart(): void {
  socketEmitter({ type: "disconnectSocket" });
  prefs.BUNDLE_RESTARTED.set(true);
  inBackground("Restarting", device.screen.restart());
}

/** Ends a running call and starts the app anew behind its splash. */
export function restartApp(): void {
  emitLocalEvent(EListners.callListners, { action: ECallConfigEventAction.signOutDuringACall });
  servicePorts.showSplash();
  quickRestart();
}

/** The app is in no store: loading it anew is what fetches the newest release. */
export function redirectToStore(): void {
  if (isInCall()) alertService.show(translateText("CANNOT_UPDATE_DURING_CALL"));
  else restartApp();
}

/** For choices that only a new start applies. */
export function offerRestart(): void {
  alertService.show(translateText("ALERT20"), {
    buttonText: translateText("ALERT21"),
    onPress: restartApp,
  });
}

/** Takes the theme picker's answer: a theme's name, or "close". */
export function handleThemCallback(choice: string): void {
  if (choice === "close") return;
  const isNew = choice !== globalState.theme;
  if (isNew && (isInCall() || callState.get().isRequestingCall)) {
    alertService.show(translateText("CANNOT_CHANGE_THEME"));
    return;
  }
  // Another one may have been chosen before, and still wait for its restart.
  prefs.colorScheme.set(choice);
  showMessage(translateText("THEME_CHANGE_SUCCESSFULLY"), "success");
  if (isNew) offerRestart();
}
