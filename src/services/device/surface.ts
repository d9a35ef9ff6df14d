import { globalState } from "@/core/globalState";
import { device } from "@/device";
import { servicePorts } from "../ports";

/** Colours the system's bars; without a colour, as the theme has them. */
export function setNavigationBarColorForAndroid(color?: string): void {
  device.screen.setThemeColor(color || globalState.currrentNavigationColor);
}

export function hideYarvoSplash(): void {
  servicePorts.hideSplash();
}
