/** The ways to a new contact that sheets, empty lists and guides offer. */
import { alertService } from "@/core/alerts";
import { navigationEmit, Screens } from "@/core/navigation";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import type { AddParams } from "./SearchByYarvoNumber";

export function openAddByNumber(params?: AddParams): void {
  navigationEmit({ type: "navigate", routeName: Screens.searchByYarvoNumber, params });
}

export function openNumberPad(): void {
  navigationEmit({ type: "navigate", routeName: Screens.searchedContactComponent });
}

export function openOwnQrCode(): void {
  navigationEmit({
    type: "navigate",
    routeName: Screens.QrCode,
    params: { isFromHomeScreen: true },
  });
}

/** Most phones open one camera at a time, and a call may have it. */
export function openQrCamera(): void {
  if (isInCall()) alertService.show(translateText("CANT_OPEN_OPEN_CAMERA_DURING_CALL"));
  else navigationEmit({ type: "navigate", routeName: Screens.QrCamera });
}
