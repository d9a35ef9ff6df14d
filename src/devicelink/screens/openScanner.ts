/*
 * Opens the scanner screen, or shows an alert that says why it can't. Being caught up is checked
 * before a running call, so a phone that is both behind and in a call gets the CANNOT_SCAN_DEVICE
 * text.
 */
import { alertService } from "@/core/alerts";
import { navigationEmit, Screens } from "@/core/navigation";
import { isInCall } from "@/core/state/calls";
import { isSocketConnected } from "@/core/state/socket";
import { appStore } from "@/core/store";
import { translateText } from "@/core/texts";

/** A phone that hasn't caught up would hand on an account that lacks the latest. */
function hasCaughtUp(): boolean {
  const { isSocketProcessed, isSocketGroupProcessed } = appStore.getState();
  return isSocketConnected() && isSocketProcessed.isProcessed && isSocketGroupProcessed.isProcessed;
}

export function openScanner(): void {
  if (!hasCaughtUp()) alertService.show(translateText("CANNOT_SCAN_DEVICE"));
  else if (isInCall()) alertService.show(translateText("CANT_OPEN_OPEN_CAMERA_DURING_CALL"));
  else navigationEmit({ type: "push", routeName: Screens.ScanForLinkDevice });
}
