import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";
import { device } from "@/device";

const ADVICE = {
  homeScreen: { title: "ADD_TO_HOME_SCREEN_FIRST", how: "ADD_TO_HOME_SCREEN_HOW" },
  dock: { title: "ADD_TO_DOCK_FIRST", how: "ADD_TO_DOCK_HOW" },
} as const;

/** Asked before an account is put into Safari's tab: the installed app starts with empty storage. */
export async function mayUseThisWindow(): Promise<boolean> {
  const place = device.lastingStorage.placeToInstall();
  if (!place) return true;
  const { title, how } = ADVICE[place];
  return alertService.ask({
    title: translateText(title),
    message: `${translateText("SAFARI_TAB_IS_ERASED")}\n\n${translateText(how)}`,
    cancelText: translateText("OK"),
    confirmText: translateText("USE_THE_TAB"),
    style: "destructive",
  });
}
