/** The ways to a new contact that sheets, empty lists and guides offer. */
import { navigationEmit, Screens } from "@/core/navigation";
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

export function openQrCamera(): void {
  navigationEmit({ type: "navigate", routeName: Screens.QrCamera });
}
