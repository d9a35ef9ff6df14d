import { alertService } from "@/core/alerts";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { isOwnInvitation } from "@/services/links/ownLinks";
import { shellPorts } from "@/ui/shell/ports";

const ADVICE = {
  homeScreen: { title: "ADD_TO_HOME_SCREEN_FIRST", how: "ADD_TO_HOME_SCREEN_HOW" },
  dock: { title: "ADD_TO_DOCK_FIRST", how: "ADD_TO_DOCK_HOW" },
} as const;

/**
 * Asked before an account is put into Safari's tab: the installed app starts with empty storage. Nor does
 * a link ever open there, so whoever followed an invitation takes it along on the clipboard.
 */
export async function mayUseThisWindow(): Promise<boolean> {
  const place = device.lastingStorage.placeToInstall();
  if (!place) return true;
  // The start page may be there before the engines, and they read the link that led to it.
  await tolerate("Loading the engines", shellPorts.loadEngines());
  const { title, how } = ADVICE[place];
  const ok = translateText("OK");
  const advice = [translateText("SAFARI_TAB_IS_ERASED"), translateText(how)];
  const link = globalState.clickedLink ?? "";
  const isInvited = isOwnInvitation(link);
  if (isInvited) {
    advice.push(translateText("INVITATION_IS_COPIED", ok, translateText("ENTER_YARVO_NUMBER")));
  }
  const usesTab = await alertService.ask({
    title: translateText(title),
    message: advice.join("\n\n"),
    cancelText: ok,
    confirmText: translateText("USE_THE_TAB"),
    style: "destructive",
  });
  if (isInvited && !usesTab) {
    inBackground("Copying an invitation", device.links.setClipboard(link));
  }
  return usesTab;
}
