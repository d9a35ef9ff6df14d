import { apiService } from "@/api";
import { logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { device } from "@/device";
import { signInFor } from "./companion";
import { processURLData } from "./invitations";
import { companionShareIn, keyOfLink, kindOfLink, linkCarriedBy } from "./kinds";

const launchLink = () => linkCarriedBy(device.links.getInitialURL());

/** Puts the link that opened the app aside until the PIN has been entered. */
export function readLaunchLink(): void {
  // Cleared even without a link, or the mark of a restart would swallow the next real one.
  const isRestart = prefs.BUNDLE_RESTARTED.get();
  if (isRestart) prefs.BUNDLE_RESTARTED.remove();

  const link = launchLink();
  if (!link) return;
  const kind = kindOfLink(link);
  if (kind === "business" || kind === "channel" || kind === "ignored") return;

  const share = kind === "companionShare" ? companionShareIn(link) : undefined;
  if (share && !globalState.currentUser) {
    globalState.clickedLink = link;
    signInFor({ userNumber: share.userNumber });
  } else if (!isRestart) {
    globalState[kind === "companionSignIn" ? "vemmoAuthClickedLink" : "clickedLink"] = link;
  }
}

/** Opens the sign-in screen for the business that the link names. */
export async function handleBizLink(link: string): Promise<void> {
  try {
    const reply = await apiService.getBizLinkInfo(keyOfLink(link));
    if (reply.status !== "ok") return;
    globalState.isSwitchingAccount = Boolean(globalState.currentUser);
    signInFor({ userNumber: reply.data.Quon, userName: reply.data.displayName, isBusiness: true });
  } catch (error) {
    logFailure("Resolving a business link", error);
  }
}

export async function checkBizLinkPress(deferToUnlock: boolean): Promise<void> {
  const link = launchLink();
  if (!link || kindOfLink(link) !== "business") return;
  if (deferToUnlock) globalState.clickedLink = link;
  else await handleBizLink(link);
}

/** Follows, once, the invitation through which the app was first reached. */
export async function checkIfFirstInstallAndLinkClicked(): Promise<void> {
  const key = device.links.getPlayStoreReferral();
  if (!key || prefs.firstTimeAppOpened.get()) return;
  try {
    const reply = await apiService.getShareURLData(key);
    prefs.firstTimeAppOpened.set(true);
    await processURLData(reply);
  } catch (error) {
    logFailure("Resolving the first invitation", error);
  }
}
