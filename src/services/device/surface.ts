import { showMessage } from "@/core/alerts";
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

export function showCustomToast(text: string): void {
  showMessage(text, "neutral");
}

export function getUniqueDeviceNumber(): string {
  return device.info.uniqueId;
}
